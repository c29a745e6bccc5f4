/** What the calculator can solve. */
export const MIN_CALIBRATION_RANGE_M = 1;
export const MAX_CALIBRATION_RANGE_M = 4000;

/** Distances are kept to a thousandth of a millimetre. */
export function isSameDistance(a: unknown, b: unknown): boolean {
  return typeof a === 'number' && typeof b === 'number' && Math.abs(a - b) <= 0.000001;
}

export function countDistances(distancesM: readonly number[]): number {
  return new Set(distancesM.map((distanceM) => distanceM.toFixed(6))).size;
}
