import type { LoadProfile, RifleProfile } from '../../records/record-types';
import {
  hasControlCharacter,
  LONGEST_LABEL,
  type PrintableTargetContext,
} from '../../targets/calibration/printable-target';

export function targetLabels(
  rifle: Pick<RifleProfile, 'name'> | undefined,
  load: Pick<LoadProfile, 'name'> | undefined,
  distanceM: number,
): PrintableTargetContext {
  return fittingLabels({
    profileLabel: rifle?.name,
    loadLabel: load?.name,
    distanceLabel: `${distanceM} m`,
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
