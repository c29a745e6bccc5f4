import type { LoadProfile, VelocityOfShots } from '../../../records/record-types';
import { isThisOf } from '../../../records/rifle/barrel';
import { takenVelocityOf } from '../../../records/velocity/retold-velocities';
import type { KnownOfRounds } from '../analysis/counted-together';
import { ofOneBarrel } from '../analysis/one-barrel';
import { velocityAt } from '../analysis/told-velocities';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';

/** Nobody takes over what a former barrel has shown. */
export function isOfFormerBarrel(
  { selectedRunIds }: Pick<DevelopmentAnalysis, 'selectedRunIds'>,
  snapshot: Pick<LoadDevelopmentSnapshot, 'runs'> & KnownOfRounds,
): boolean {
  const analysed = snapshot.runs.filter(({ id }) => selectedRunIds.includes(id));
  return isThisOf(ofOneBarrel(analysed, snapshot).barrels) === false;
}

/**
 * What the shots behind a load's velocity say by now, where that is something else; null where none of them counts. Undefined for a
 * velocity that never was theirs.
 */
export function velocitySince(
  load: Pick<LoadProfile, 'muzzleVelocityFps' | 'velocityOfShots'>,
  snapshot: Pick<LoadDevelopmentSnapshot, 'analyses' | 'runs' | 'dispositions'> & KnownOfRounds,
): VelocityOfShots | null | undefined {
  const taken = takenVelocityOf(load);
  // Another phone's may not have come here yet.
  const source = taken && snapshot.analyses.find(({ id }) => id === taken.analysisId);
  if (!source || isOfFormerBarrel(source, snapshot)) return undefined;
  const { measured, otherBarrel } = velocityAt(taken.testPointId ?? null, source, snapshot);
  const now = measured ?? otherBarrel ?? null;
  return now?.fps === taken.fps ? undefined : now;
}
