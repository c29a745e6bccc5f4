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

/** "2 runs · 2 groups · excluded velocity 5 · excluded impact 5 · excluded group 1" */
export function countsText(
  point: Counts &
    Pick<DevelopmentPointAnalysis, 'groupCount' | 'excludedVelocityCount' | 'curatedGroupSizeMm'>,
): string {
  const { runCount, groupCount, excludedVelocityCount, excludedImpactCount, curatedGroupSizeMm } = point;
  const leftOut = groupCount - curatedGroupSizeMm.n;
  return [
    counted(runCount, 'run'),
    counted(groupCount, 'group'),
    `excluded velocity ${excludedVelocityCount}`,
    `excluded impact ${excludedImpactCount}`,
    ...(leftOut > 0 ? [`excluded group ${leftOut}`] : []),
  ].join(' · ');
}
