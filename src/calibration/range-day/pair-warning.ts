import type { LocalData } from '../../document/local-data';
import { activeLoad, activeRifle } from '../../records/active-pair';
import { baselineCalibrationProfileVersion, type CalculatorValues } from '../baseline-profile';
import type { CalibrationRangeDay } from '../ledger-types';
import { listed } from '../words';
import { calibrationRangeDayStatus } from './lifecycle';

/** What a shot must share with its plan to be fitted, as the shooter calls it. */
const FITTED_WITH: readonly [key: keyof CalculatorValues, name: string][] = [
  ['muzzleVelocityFps', 'muzzle velocity'],
  ['bcG7', 'G7 BC'],
  ['zeroDistanceM', 'zero distance'],
  ['sightHeightMm', 'sight height'],
];

/** Why a shot fired now would not count for the Range Day; null when it would. */
export function pairWarning(document: LocalData, day: CalibrationRangeDay): string | null {
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  if (rifle?.id !== day.rifleId || load?.id !== day.loadId) {
    const nameIn = (records: readonly { id: string; name: string }[], id: string) =>
      records.find((record) => record.id === id)?.name ?? 'a deleted record';
    const planned = `${nameIn(document.rifles, day.rifleId)} / ${nameIn(document.loads, day.loadId)}`;
    return `This Range Day was planned for ${planned}. Make that rifle and load active before you shoot its targets.`;
  }
  const isFitAhead =
    calibrationRangeDayStatus(day) === 'active' &&
    day.rows.some(({ evidenceRole }) => evidenceRole === 'calibration_fit');
  if (!isFitAhead) return null;
  const { calibration } = document;
  const plannedValues = calibration.profileVersions.find(({ id }) => id === day.profileVersionId)?.values;
  if (!plannedValues) return null;
  const { values } = baselineCalibrationProfileVersion(calibration, rifle, load);
  const changed = FITTED_WITH.filter(([key]) => values[key] !== plannedValues[key]).map(([, name]) => name);
  if (changed.length === 0) return null;
  return `Changed since this plan was frozen: ${listed(changed)}. Shots calculated now can't be fitted together with the earlier ones. Put the old value back, or end this day and plan a new one.`;
}
