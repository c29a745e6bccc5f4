import { isThisOf } from '../../../records/barrel';
import { roundDevelopmentMetric } from '../analysis/numeric-summary';
import { type KnownOfBarrels, ofOneBarrel } from '../analysis/one-barrel';
import { pointByNow } from '../analysis/run-analysis';
import type { AcceptedLoad, DevelopmentAnalysis, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { newest } from '../values/newest';

const meanOf = (point: DevelopmentPointAnalysis | undefined): number | null =>
  roundDevelopmentMetric(point?.curatedVelocity.mean, 1);

/** Nobody takes over what a former barrel has shown. */
export function isOfFormerBarrel(
  { selectedRunIds }: Pick<DevelopmentAnalysis, 'selectedRunIds'>,
  snapshot: Pick<LoadDevelopmentSnapshot, 'runs'> & KnownOfBarrels,
): boolean {
  const analysed = snapshot.runs.filter(({ id }) => selectedRunIds.includes(id));
  return isThisOf(ofOneBarrel(analysed, snapshot).barrels) === false;
}

/**
 * What the shots behind a load's velocity say by now, where that is something else; null where none of them counts. Undefined for a
 * velocity that never was theirs.
 */
export function velocitySince(
  { provenance: { revisionId, testPointId } }: AcceptedLoad,
  fps: number,
  snapshot: Pick<LoadDevelopmentSnapshot, 'analyses' | 'runs' | 'dispositions'> & KnownOfBarrels,
): number | null | undefined {
  const isOfPoint = (each: DevelopmentPointAnalysis) => each.testPointId === testPointId;
  const source = newest(
    snapshot.analyses.filter(
      (analysis) =>
        analysis.revisionId === revisionId &&
        meanOf(analysis.pointAnalyses.find(isOfPoint)) === roundDevelopmentMetric(fps, 1),
    ),
  );
  if (!source || isOfFormerBarrel(source, snapshot)) return undefined;
  const now = meanOf(pointByNow(source, testPointId, snapshot));
  return now === roundDevelopmentMetric(fps, 1) ? undefined : now;
}
