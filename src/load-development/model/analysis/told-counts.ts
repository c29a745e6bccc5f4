import { counted } from '../../../shared/words';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { isMeasured } from './numeric-summary';
import { groupSizeOf, type PointEvidence } from './point-analysis';
import { holdsResult } from './run-evidence';

// An analysis counts each run that had the test point, and only impacts whose place was measured. People read what the figures rest on.

type Counts = Pick<DevelopmentPointAnalysis, 'runCount' | 'excludedImpactCount'>;

/** A group that was left out takes all of its impacts along, also where only its size is known. */
export function toldCounts(analysed: Counts, evidence: readonly PointEvidence[]): Counts {
  // Runs that no longer say this stay as they were analysed.
  if (evidence.length !== analysed.runCount) return analysed;
  const leftOut = evidence.filter((each) => !each.isGroupIncluded && groupSizeOf(each) !== null);
  const unplaced = leftOut.map(({ result: { shots, actualShotsFired } }) => {
    const placed = shots.filter(({ impactYmm }) => isMeasured(impactYmm)).length;
    return Math.max(shots.length, actualShotsFired) - placed;
  });
  return {
    runCount: evidence.filter(({ result }) => holdsResult(result)).length,
    excludedImpactCount: unplaced.reduce((sum, impacts) => sum + impacts, analysed.excludedImpactCount),
  };
}

/** "1 of 2 groups", where one was left out. */
export function groupsCounted({
  groupCount,
  curatedGroupSizeMm: { n },
}: Pick<DevelopmentPointAnalysis, 'groupCount' | 'curatedGroupSizeMm'>): string {
  const all = counted(groupCount, 'group');
  return n < groupCount ? `${n} of ${all}` : all;
}
