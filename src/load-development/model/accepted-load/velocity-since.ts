import { roundDevelopmentMetric } from '../analysis/numeric-summary';
import { pointAnalysis } from '../analysis/point-analysis';
import { countedRuns } from '../analysis/run-analysis';
import { effectiveDevelopmentDispositions } from '../evidence/dispositions';
import type { AcceptedLoad, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { newest } from '../values/newest';

const meanOf = (point: DevelopmentPointAnalysis | undefined): number | null =>
  roundDevelopmentMetric(point?.curatedVelocity.mean, 1);

/**
 * What the shots behind a load's velocity say by now, where that is something else; null where none of them counts. Undefined for a
 * velocity that never was theirs.
 */
export function velocitySince(
  { provenance: { revisionId, testPointId, testPointSnapshot: point } }: AcceptedLoad,
  fps: number,
  { analyses, runs, dispositions }: Pick<LoadDevelopmentSnapshot, 'analyses' | 'runs' | 'dispositions'>,
): number | null | undefined {
  const isOfPoint = (each: DevelopmentPointAnalysis) => each.testPointId === testPointId;
  const source = newest(
    analyses.filter(
      (analysis) =>
        analysis.revisionId === revisionId &&
        meanOf(analysis.pointAnalyses.find(isOfPoint)) === roundDevelopmentMetric(fps, 1),
    ),
  );
  if (!source || !point) return undefined;
  const analysed = runs.filter(({ id }) => source.selectedRunIds.includes(id));
  if (analysed.length < source.selectedRunIds.length) return undefined;
  const effective = effectiveDevelopmentDispositions(dispositions);
  const now = meanOf(pointAnalysis(point, countedRuns(analysed, dispositions), effective));
  return now === roundDevelopmentMetric(fps, 1) ? undefined : now;
}
