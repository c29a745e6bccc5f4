import type { CalibrationLedger, CalibrationRangeDay } from '../ledger/ledger-types';
import { CALCULATOR_NAMES, type CalculatorKey } from '../profiles/calculator-values';
import { isSameValue } from '../profiles/calibrated-values';

/** What a shot must share with its plan to be fitted. */
const FITTED_WITH: readonly CalculatorKey[] = ['muzzleVelocityFps', 'bcG7', 'zeroDistanceM', 'sightHeightMm'];

/** The names of the values that keep a shot calculated with them from being fitted with its Range Day. */
export function changedSincePlan(
  { profileVersions }: CalibrationLedger,
  { profileVersionId }: CalibrationRangeDay,
  values: Partial<Record<CalculatorKey, unknown>>,
): string[] {
  const planned = profileVersions.find(({ id }) => id === profileVersionId)?.values;
  if (!planned) return [];
  return FITTED_WITH.filter((key) => !isSameValue(values[key], planned[key])).map(
    (key) => CALCULATOR_NAMES[key],
  );
}
