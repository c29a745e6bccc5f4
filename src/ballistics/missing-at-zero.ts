import { clickRadians, RADIANS_PER_MOA } from './angles';
import { dialText } from './dial-text';
import type { BallisticSolution } from './firing-solution-types';
import { type DialledShot, elevationInWindOf, elevationsRad, type SolvedElevation } from './slope-wind';

/** Whole clicks; up and right are positive. */
export type MissingClicks = Readonly<Record<'elevation' | 'wind', number>>;

/** Of a group, less is as likely the shooter's. */
export const LEAST_MISS_MOA = 0.5;

/** Near enough to miss alike. */
export const isNearlyAt = (distanceM: number, otherM: number): boolean =>
  Math.abs(distanceM - otherM) <= 0.05 * otherM;

export type SolvedShot = SolvedElevation & Pick<BallisticSolution, 'distanceM' | 'windageRadSigned'>;

/**
 * What a load that was shot at the zero needs there beyond its solution's clicks, and so at every distance; 0 is a hit. Null
 * farther away, where a miss also tells of the load's flight, and on a slope, where it may be the wind's.
 */
export function missingAtZero(
  shot: DialledShot<SolvedShot>,
  centredRad: Readonly<Record<'elevation' | 'wind', number>>,
): MissingClicks | null {
  const { calculation } = shot.snapshot;
  const { distanceM, windageRadSigned, inputs } = calculation;
  if (!isNearlyAt(distanceM, inputs.zeroDistanceM)) return null;
  const missing = (missingRad: number, explainedRad = 0) => {
    const isHit = Math.abs(missingRad) <= Math.max(LEAST_MISS_MOA * RADIANS_PER_MOA, explainedRad);
    return isHit ? 0 : Math.round(missingRad / clickRadians(inputs));
  };
  const elevation = missing(centredRad.elevation - elevationInWindOf(shot));
  const [onSlope, inLevelWind] = elevationsRad(calculation);
  if (elevation !== 0 && Math.abs(inLevelWind - onSlope) > LEAST_MISS_MOA * RADIANS_PER_MOA) return null;
  return {
    elevation,
    // There may have been no wind at all, or twice as much.
    wind: missing(centredRad.wind - windageRadSigned, Math.abs(windageRadSigned)),
  };
}

/**
 * How the scope is zeroed with a load that misses there; empty where it hits. Clicks that stay on the scale at the zero are
 * missing in every solution. Those that would have centred the shot may stand beside them, with its wind in them.
 */
export function howToZero(
  { elevation, wind }: MissingClicks,
  { windClicks, windDirection }: Pick<BallisticSolution, 'windClicks' | 'windDirection'>,
): string {
  if (!elevation && !wind) return '';
  const ofWind = windClicks ? ` The ${windClicks} ${windDirection} for that shot’s wind are left out.` : '';
  return `To zero the scope with this load, turn it to ${dialText(elevation, wind)} and set the turrets’ scales to 0 there.${ofWind}`;
}
