import { METRES_PER_FOOT } from '../shared/units';
import { isWindUnmeasured, type Unmeasured } from './environment/provenance';
import type { BallisticSolution } from './firing-solution-types';

/** Nobody notices 3 m/s, also if it blows all day. */
const UNFELT_KMH = 10.8;
/** Hardly anybody shoots across a stronger wind than 10 m/s. */
const STRONGEST_KMH = 36;

export type InWind = Pick<BallisticSolution, 'distanceM' | 'flightTimeMs' | 'inputs' | 'windageRadSigned'>;

/** What is known of a shot’s wind: what was entered, only that its shooter felt none, or nothing. */
export type KnownWind = 'entered' | 'calm' | 'unknown';

export function knownWind(unmeasured: Unmeasured | undefined, wasCalm = false): KnownWind {
  if (!unmeasured || !isWindUnmeasured(unmeasured)) return 'entered';
  return wasCalm ? 'calm' : 'unknown';
}

/** How far a wind that nobody noticed may have sent a group sideways. */
export const unnoticedWindRad = (solution: InWind): number => UNFELT_KMH * radPerKmh(solution);

/**
 * How far a group may have gone sideways because its wind was another one than was entered. Whoever feels one misjudges it by a third to a
 * half, and seldom by all of it.
 */
export function misjudgedWindRad(solution: InWind, known: KnownWind = 'entered'): number {
  if (known === 'unknown') return STRONGEST_KMH * radPerKmh(solution);
  return Math.hypot(unnoticedWindRad(solution), known === 'calm' ? 0 : solution.windageRadSigned);
}

/** The crosswind that asks for such an angle, both being positive from and to the right. */
export const crosswindKmh = (solution: InWind, angleRad: number): number => angleRad / radPerKmh(solution);

/** Wind moves a bullet for as long as the air delays it. */
function radPerKmh({ flightTimeMs, distanceM, inputs }: InWind): number {
  const inVacuumS = distanceM / (inputs.muzzleVelocityFps * METRES_PER_FOOT);
  return (flightTimeMs / 1000 - inVacuumS) / distanceM / 3.6;
}
