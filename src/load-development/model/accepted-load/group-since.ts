/*
 * Tells when the mean group size that a load was chosen by has changed. It reads the figure kept
 * in the load's own analysis, takes the one that pointByNow gives for the present snapshot, and
 * returns both only where they differ and no later decision has settled the matter.
 */
import type { RetoldGroup } from '../../../records/velocity/retold-groups';
import type { KnownOfRounds } from '../analysis/counted-together';
import { roundDevelopmentMetric } from '../analysis/numeric-summary';
import { pointByNow } from '../analysis/run-analysis';
import type { AcceptedLoad, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { isOfFormerBarrel } from './velocity-since';

/**
 * Then and now go through the same rounding, so a difference too small to survive it is no change.
 */
const meanOf = (point: DevelopmentPointAnalysis | undefined): number | null =>
  roundDevelopmentMetric(point?.curatedGroupSizeMm.mean, 1);

/** The group that a load was chosen by, where it says something else by now; undefined once its owner has decided by the new one. */
export function groupSince(
  { provenance: { analysisRunId, testPointId } }: AcceptedLoad,
  snapshot: Pick<LoadDevelopmentSnapshot, 'analyses' | 'decisions' | 'runs' | 'dispositions'> & KnownOfRounds,
): RetoldGroup | undefined {
  const source = snapshot.analyses.find(({ id }) => id === analysisRunId);
  const point = source?.pointAnalyses.find((each) => each.testPointId === testPointId);
  const thenMm = meanOf(point);
  if (!source || !point || thenMm === null) return undefined;
  const nowMm = meanOf(pointByNow(source, testPointId, snapshot));
  // nowMm may be null here: that differs from thenMm and is told as well.
  if (nowMm === thenMm || isOfFormerBarrel(source, snapshot)) return undefined;
  const later = snapshot.analyses.filter(
    ({ revisionId, stepId, createdAt }) =>
      revisionId === source.revisionId && stepId === source.stepId && createdAt > source.createdAt,
  );
  // A decision on any later analysis of the same step is enough, even if that isn't the latest
  // one.
  const isDecidedAnew = snapshot.decisions.some((decision) =>
    later.some(({ id }) => id === decision.analysisRunId),
  );
  return isDecidedAnew ? undefined : { thenMm, nowMm, groups: point.curatedGroupSizeMm.n };
}
