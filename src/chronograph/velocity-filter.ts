import { median } from '../shared/numbers';

export interface FilteredVelocities {
  accepted: number[];
  rejected: number[];
}

const SLOWEST_FPS = 300;
const FASTEST_FPS = 5000;
/** Fewer say nothing about what is unusual. */
const MINIMUM_COMPARED = 4;
const SMALLEST_DEVIATION = 0.01;
const LARGEST_SCORE = 3.5;

export const isPlausibleVelocity = (fps: number): boolean => fps >= SLOWEST_FPS && fps <= FASTEST_FPS;

/** Sets aside what can't be a muzzle velocity, and what lies too far from the others. */
export function robustVelocityFilter(valuesFps: readonly number[]): FilteredVelocities {
  const plausible = valuesFps.filter(isPlausibleVelocity);
  if (plausible.length < MINIMUM_COMPARED) {
    return { accepted: plausible, rejected: valuesFps.filter((value) => !plausible.includes(value)) };
  }
  const accepted = withoutStrays(plausible);
  return { accepted, rejected: plausible.filter((value) => !accepted.includes(value)) };
}

/** Leaves out what lies too far from the median, measured by the median distance from it. */
export function withoutStrays(values: readonly number[]): number[] {
  const middle = median(values);
  const deviation = median(values.map((value) => Math.abs(value - middle)));
  if (values.length < MINIMUM_COMPARED || deviation < SMALLEST_DEVIATION) return [...values];
  return values.filter((value) => (0.6745 * Math.abs(value - middle)) / deviation <= LARGEST_SCORE);
}
