import { countedRuns } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRun } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { withoutResults } from './one-barrel';
import { type KnownOfLots, otherLotOf } from './one-lot';
import { holdsResult } from './run-evidence';

/**
 * The runs that an analysis counts, with what it counts of them. Its owner may have selected more: one that was shot with another barrel,
 * or taken back, isn’t among them.
 */
export function runsCountedIn(
  {
    selectedRunIds,
    otherBarrelResultIds,
  }: Pick<DevelopmentAnalysis, 'selectedRunIds' | 'otherBarrelResultIds'>,
  runs: readonly DevelopmentRun[],
  dispositions: readonly DevelopmentDisposition[],
): DevelopmentRun[] {
  const ofOtherBarrel = new Set(otherBarrelResultIds);
  const selected = runs.filter(({ id }) => selectedRunIds.includes(id));
  return countedRuns(selected, dispositions)
    .map((run) => withoutResults(run, ofOtherBarrel))
    .filter(({ results }) => results.some(holdsResult));
}

/** The lot of the rounds that an analysis has of a test point, where it is another one than the plan names; empty otherwise. */
export function otherLotIn(
  analysis: Parameters<typeof runsCountedIn>[0],
  testPointId: string,
  known: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'> & KnownOfLots,
): string {
  const { runs, dispositions } = known;
  const isShot = ({ results }: DevelopmentRun) =>
    results.some((result) => result.testPointId === testPointId && holdsResult(result));
  // Whoever chooses a point of which nothing counts beside the others still has its rounds.
  const run = [
    ...runsCountedIn(analysis, runs, dispositions),
    ...runs.filter(({ id }) => analysis.selectedRunIds.includes(id)),
  ].find(isShot);
  return run ? otherLotOf(run, testPointId, known) : '';
}
