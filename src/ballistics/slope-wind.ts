import { numberOr } from '../shared/stored-values';
import { wholeClicks } from './angles';
import { missedBesideLiftRad, type ShotInWind } from './crosswind-lift';
import type { BallisticSolution } from './firing-solution-types';

/** Flatter than this, earlier releases took a level wind for one that follows the ground. */
const STEEP_DEG = 10;

export type SolvedElevation = Pick<
  BallisticSolution,
  'elevationRadSigned' | 'levelWindRad' | 'inputs' | 'contributions' | 'calibrationAdjustment'
>;

/** A shot with the elevation that its turret was set to. */
export interface DialledShot<Calculation extends SolvedElevation = SolvedElevation> {
  snapshot: { calculation: Calculation; isWindLevel?: boolean };
  actualInitialDial: { elevationClicks: number };
}

/**
 * What a solution asks for, up being positive: first in a wind that follows the slope, as most do, then in a level one, which
 * blows only across a valley and meets the line of fire partly from above or below.
 */
export function elevationsRad({
  elevationRadSigned,
  levelWindRad,
  inputs,
  contributions,
}: SolvedElevation): readonly [onSlope: number, inLevelWind: number] {
  if (levelWindRad !== undefined) return [elevationRadSigned, elevationRadSigned + levelWindRad];
  // Earlier releases solved for a level wind only.
  const isSteep = Math.abs(inputs.environment.shotAngleDeg) >= STEEP_DEG;
  const windRad = isSteep ? numberOr(contributions?.wind?.elevationRad, 0) : 0;
  return [elevationRadSigned - windRad, elevationRadSigned];
}

/** The clicks for a level wind, up being positive. Null where it asks for the same, to a click, and where they were observed. */
export function levelWindClicks(solution: SolvedElevation): number | null {
  if (solution.calibrationAdjustment) return null;
  const [onSlope, inLevelWind] = elevationsRad(solution).map((rad) => wholeClicks(rad, solution.inputs)) as [
    number,
    number,
  ];
  return Math.abs(inLevelWind - onSlope) > 1 ? inLevelWind : null;
}

/** How much more a level wind asks for than one that follows the slope; 0 where that makes no other clicks. */
export function moreInLevelWindRad(solution: SolvedElevation): number {
  const [onSlope, inLevelWind] = elevationsRad(solution);
  return levelWindClicks(solution) === null ? 0 : inLevelWind - onSlope;
}

/** Whoever dialled the clicks for a level wind has seen that it blew so. */
export const wasWindLevel = ({ snapshot, actualInitialDial }: DialledShot): boolean =>
  snapshot.isWindLevel ?? levelWindClicks(snapshot.calculation) === actualInitialDial.elevationClicks;

/** What a solution asks for in the wind of a shot. */
export function elevationInWindOf(
  shot: DialledShot,
  solution: SolvedElevation = shot.snapshot.calculation,
): number {
  const [onSlope, inLevelWind] = elevationsRad(solution);
  return wasWindLevel(shot) ? inLevelWind : onSlope;
}

/**
 * The same by where the shot went: whoever dials for a wind along the slope may not have seen that it blew level, and what that does is no
 * miss. `lackedRad`: how much more than was dialled would have centred it.
 */
export function elevationInWindSeen(shot: DialledShot, lackedRad: number, solution: SolvedElevation): number {
  const asked = elevationInWindOf(shot, solution);
  const moreRad = wasWindLevel(shot) ? 0 : moreInLevelWindRad(solution);
  return asked + Math.min(Math.max(lackedRad, Math.min(0, moreRad)), Math.max(0, moreRad));
}

/** How much of what a shot lacked is put down to a level wind that way. Any part of it may have been the load's all the same. */
export const ofLevelWindSeen = (shot: DialledShot, lackedRad: number): number =>
  elevationInWindSeen(shot, lackedRad, shot.snapshot.calculation) - elevationInWindOf(shot);

/** A shot without the clicks that were dialled for a miss at the zero: only so those for a level wind are known again. */
export function withoutZeroMiss<Shot extends DialledShot>(shot: Shot, missingRad: number): Shot {
  const { snapshot, actualInitialDial: dial } = shot;
  const { calculation } = snapshot;
  const elevationClicks = levelWindClicks(calculation);
  const [, inLevelWind] = elevationsRad(calculation);
  return elevationClicks !== null &&
    wholeClicks(inLevelWind + missingRad, calculation.inputs) === dial.elevationClicks
    ? { ...shot, actualInitialDial: { ...dial, elevationClicks } }
    : shot;
}

/** How far from its solution a shot was that needed this elevation; 0 where the wind may have done that, level or not, or from a side. */
export function missedInAnyWind(shot: DialledShot & ShotInWind, centredRad: number): number {
  const askedRad = elevationsRad(shot.snapshot.calculation);
  const nearestRad = Math.min(Math.max(centredRad, Math.min(...askedRad)), Math.max(...askedRad));
  return missedBesideLiftRad(shot, centredRad - nearestRad);
}
