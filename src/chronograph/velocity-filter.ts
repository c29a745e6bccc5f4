import { median } from '../shared/numbers';

export interface FilteredVelocities {
  accepted: number[];
  rejected: number[];
}

const SLOWEST_FPS = 300;
const FASTEST_FPS = 5000;
/** Of two that differ, nobody knows which one is wrong. */
const MINIMUM_COMPARED = 3;
const LARGEST_SCORE = 3.5;
/** A load's own rounds lie within this part of their median, however even most of them are. */
const LOAD_SPREAD = 0.03;

export const isPlausibleVelocity = (fps: number): boolean => fps >= SLOWEST_FPS && fps <= FASTEST_FPS;

/** Sets aside what can't be a muzzle velocity, and what lies so far from the others that it was misread. */
export function robustVelocityFilter(valuesFps: readonly number[]): FilteredVelocities {
  const plausible = valuesFps.filter(isPlausibleVelocity);
  const accepted = withoutStrays(plausible);
  const compared = plausible.length > MINIMUM_COMPARED ? plausible : valuesFps;
  return { accepted, rejected: compared.filter((value) => !accepted.includes(value)) };
}

/** Leaves out what lies too far from the median, measured by the median distance from it. */
export function withoutStrays(values: readonly number[]): number[] {
  if (values.length < MINIMUM_COMPARED) return [...values];
  const middle = median(values);
  const deviation = median(values.map((value) => Math.abs(value - middle)));
  const reach = Math.max(LOAD_SPREAD * middle, (LARGEST_SCORE * deviation) / 0.6745);
  return values.filter((value) => Math.abs(value - middle) <= reach);
}
