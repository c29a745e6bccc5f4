import { METRES_PER_FOOT } from '../shared/units';
import type { BallisticSolution } from './firing-solution-types';

/** Nobody feels less, and calls it calm. */
const UNFELT_KMH = 4;
/** Of a wind that is felt, so much is soon judged too little. */
const USUAL_ERROR_KMH = 10;

export type InWind = Pick<BallisticSolution, 'distanceM' | 'flightTimeMs' | 'inputs' | 'windageRadSigned'>;

/** How far a group may have gone sideways because its wind was another one than was entered: none at all, or twice as much. */
export function misjudgedWindRad(solution: InWind, wasCalm = false): number {
  const speedKmh = wasCalm ? 0 : solution.inputs.environment.windSpeedKmh;
  const errorKmh = Math.min(USUAL_ERROR_KMH, UNFELT_KMH + 2 * speedKmh);
  return Math.max(wasCalm ? 0 : Math.abs(solution.windageRadSigned), errorKmh * radPerKmh(solution));
}

/** A gust, or a wind that blows otherwise on the way, is misjudged by so many times as much before the scope is the likelier cause. */
const WORST_ERROR = 2;

/** The same of a wind that was felt, at worst. */
export const worstWindRad = (solution: InWind): number => WORST_ERROR * misjudgedWindRad(solution);

/** Wind moves a bullet for as long as the air delays it. */
function radPerKmh({ flightTimeMs, distanceM, inputs }: InWind): number {
  const inVacuumS = distanceM / (inputs.muzzleVelocityFps * METRES_PER_FOOT);
  return (flightTimeMs / 1000 - inVacuumS) / distanceM / 3.6;
}
