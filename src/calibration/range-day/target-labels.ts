import type { DocumentSettings, LocalData } from '../../document/local-data';
import { activeLoad, activeRifle } from '../../records/active-pair';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { distanceBeside } from '../../shared/units';
import {
  hasControlCharacter,
  LONGEST_LABEL,
  type PrintableTargetContext,
} from '../../targets/calibration/printable-target';
import { lastShotAtSheet } from '../ledger/ledger-lookup';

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

/** What a sheet says of itself: whose shot it holds, else what it is planned for, else what is shot now. */
export function labelsOfSheet(document: LocalData, targetId: string): PrintableTargetContext {
  const { calibration, environment, settings } = document;
  const distance = (metres: number) => `${Math.round(metres)} m${distanceBeside(metres, settings)}`;
  const shot = lastShotAtSheet(calibration, targetId);
  if (shot) {
    const { rifle, load } = shot.snapshot;
    return targetLabels(rifle, load, distance(shot.target.distanceM));
  }
  const rows = calibration.rangeDays.flatMap((day) => day.rows);
  const planned = rows.find((row) => row.targetId === targetId)?.printableTarget?.context;
  if (planned) return planned;
  return targetLabels(activeRifle(document), activeLoad(document), distance(environment.targetDistanceM));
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
