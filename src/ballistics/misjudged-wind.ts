import { METRES_PER_FOOT } from '../shared/units';
import type { BallisticSolution } from './firing-solution-types';

/** Nobody notices 2 m/s, be it a gust. */
const UNFELT_KMH = 7.2;

export type InWind = Pick<BallisticSolution, 'distanceM' | 'flightTimeMs' | 'inputs' | 'windageRadSigned'>;

/** How far a wind that nobody noticed may have sent a group sideways. */
export const unnoticedWindRad = (solution: InWind): number => UNFELT_KMH * radPerKmh(solution);

/**
 * How far a group may have gone sideways because its wind was another one than was entered. Whoever feels one misjudges it by a third to a
 * half, and seldom by all of it.
 */
export const misjudgedWindRad = (solution: InWind, wasCalm = false): number =>
  Math.hypot(unnoticedWindRad(solution), wasCalm ? 0 : solution.windageRadSigned);

/** Wind moves a bullet for as long as the air delays it. */
function radPerKmh({ flightTimeMs, distanceM, inputs }: InWind): number {
  const inVacuumS = distanceM / (inputs.muzzleVelocityFps * METRES_PER_FOOT);
  return (flightTimeMs / 1000 - inVacuumS) / distanceM / 3.6;
}
