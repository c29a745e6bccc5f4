import { numberOr } from '../shared/stored-values';
import { clickRadians } from './angles';
import type { BallisticSolution } from './firing-solution-types';

/** Flatter than this, a level wind and one along the ground are the same. */
const STEEP_DEG = 10;

/**
 * A level wind meets a steep line of fire partly from above or below. On a slope it mostly follows the ground, and then hardly moves
 * the elevation: the clicks lack this part.
 */
export const levelWindRad = ({ inputs, contributions }: BallisticSolution): number =>
  Math.abs(inputs.environment.shotAngleDeg) >= STEEP_DEG ? numberOr(contributions?.wind?.elevationRad, 0) : 0;

/**
 * The elevation for a wind that follows the slope, up being positive. It is the one to dial: a level wind blows only across a
 * valley. Null where both ask for the same, to a click, and where the clicks were observed.
 */
export function slopeElevation(solution: BallisticSolution): { rad: number; clicks: number } | null {
  if (solution.calibrationAdjustment) return null;
  const { elevationRadSigned, inputs } = solution;
  const click = clickRadians(inputs);
  const rad = elevationRadSigned - levelWindRad(solution);
  const clicks = Math.round(rad / click);
  return Math.abs(Math.round(elevationRadSigned / click) - clicks) > 1 ? { rad, clicks } : null;
}
