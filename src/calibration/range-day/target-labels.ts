import type { DocumentSettings } from '../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { distanceBeside } from '../../shared/units';
import {
  hasControlCharacter,
  LONGEST_LABEL,
  type PrintableTargetContext,
} from '../../targets/calibration/printable-target';

export const plannedDistanceLabel = (
  distanceM: number,
  distanceUnit: DocumentSettings['distanceUnit'] = 'm',
): string => `${distanceM} m${distanceBeside(distanceM, { distanceUnit })}`;

export function targetLabels(
  rifle: Pick<RifleProfile, 'name'> | undefined,
  load: Pick<LoadProfile, 'name'> | undefined,
  distanceLabel: string,
): PrintableTargetContext {
  return fittingLabels({
    profileLabel: rifle?.name,
    loadLabel: load?.name,
    distanceLabel,
  });
}

/** The labels as far as they fit on the sheet: a long name must not keep a day from starting. */
export function fittingLabels(labels: PrintableTargetContext): PrintableTargetContext {
  return Object.fromEntries(Object.entries(labels).map(([name, text]) => [name, fitting(text)]));
}

function fitting(text = ''): string {
  const printable = [...text].map((character) => (hasControlCharacter(character) ? ' ' : character)).join('');
  const label = printable.replace(/\s+/g, ' ').trim();
  const isHalved = /[\uD800-\uDBFF]$/; // an emoji that the cut would leave half of
  return label.slice(0, LONGEST_LABEL).replace(isHalved, '').trim();
}
