import type { CalculatorKey } from '../calculator-values';
import { isSameValue } from '../calibrated-values';
import type { CalibrationLedger, CalibrationRangeDay } from '../ledger-types';

/** What a shot must share with its plan to be fitted, as the shooter calls it. */
const FITTED_WITH: readonly [key: CalculatorKey, name: string][] = [
  ['muzzleVelocityFps', 'muzzle velocity'],
  ['bcG7', 'G7 BC'],
  ['zeroDistanceM', 'zero distance'],
  ['sightHeightMm', 'sight height'],
];

/** The names of the values that keep a shot calculated with them from being fitted with its Range Day. */
export function changedSincePlan(
  { profileVersions }: CalibrationLedger,
  { profileVersionId }: CalibrationRangeDay,
  values: Partial<Record<CalculatorKey, unknown>>,
): string[] {
  const planned = profileVersions.find(({ id }) => id === profileVersionId)?.values;
  if (!planned) return [];
  return FITTED_WITH.filter(([key]) => !isSameValue(values[key], planned[key])).map(([, name]) => name);
}
