import { numberOr } from '../shared/stored-values';
import type { BallisticSolution } from './firing-solution-types';

/** Flatter than this, a level wind and one along the ground are the same. */
const STEEP_DEG = 10;

/**
 * A level wind meets a steep line of fire partly from above or below. On a slope it mostly follows the ground, and then hardly moves
 * the elevation: the clicks lack this part.
 */
export const levelWindRad = ({ inputs, contributions }: BallisticSolution): number =>
  Math.abs(inputs.environment.shotAngleDeg) >= STEEP_DEG ? numberOr(contributions?.wind?.elevationRad, 0) : 0;
