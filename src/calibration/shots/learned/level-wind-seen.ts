import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import { leastMissRad } from '../../../ballistics/group-centre';
import { elevationsRad, moreInLevelWindRad, wasWindLevel } from '../../../ballistics/slope-wind';
import type { ShotResult } from '../../ledger/shot-results';
import { LARGE_MISS_MOA } from './told-miss';

/**
 * What a level wind asked for on a slope, where a result shows that it blew so: its shooter had dialled for one along the slope, and missed
 * by just the difference. Undefined for any other. `missingRad`: what the load misses at the zero.
 */
export function levelWindSeenRad({ shot, observation }: ShotResult, missingRad = 0): number | undefined {
  const { calculation } = shot.snapshot;
  const moreRad = moreInLevelWindRad(calculation);
  // A smaller difference may as well be the load's.
  if (wasWindLevel(shot) || Math.abs(moreRad) < LARGE_MISS_MOA * RADIANS_PER_MOA) return undefined;
  const centredRad = (observation.observedCorrection?.elevation.radians ?? Number.NaN) - missingRad;
  const [, inLevelWind] = elevationsRad(calculation);
  const isThere = Math.abs(centredRad - inLevelWind) < leastMissRad(observation.group, shot.target.distanceM);
  return isThere ? inLevelWind + missingRad : undefined;
}
