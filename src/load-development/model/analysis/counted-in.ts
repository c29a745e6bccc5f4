import { countedRuns } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRun } from '../records/run-types';
import { withoutResults } from './one-barrel';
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
