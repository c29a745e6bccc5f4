import { isSound } from '../kinds/record-members';
import { confirmedLoads } from '../model/accepted-load/same-rounds';
import { velocityAt } from '../model/analysis/told-velocities';
import type { AcceptedLoad, DevelopmentAnalysis } from '../model/records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

interface MeasuredLoad {
  load: AcceptedLoad;
  fps: number;
  /** Its shots were fired after that. */
  since: string;
}

type Results = Pick<
  LoadDevelopmentSnapshot,
  'acceptedLoads' | 'analyses' | 'dispositions' | 'revisions' | 'runs'
> &
  Pick<Plans, 'powders'>;

/** The loads of which an analysis has shots: those that were chosen there, and those that it confirms. */
function loadsIn({ revisionId, stepId }: DevelopmentAnalysis, results: Results) {
  const revision = results.revisions.find(({ id }) => id === revisionId);
  const step = revision && isSound(revision) && revision.steps.find(({ id }) => id === stepId);
  if (!revision || !step) return [];
  const chosen = results.acceptedLoads.flatMap((load) => {
    const { revisionId: origin, testPointId } = load.provenance;
    const isHere = origin === revisionId && step.testPoints.some(({ id }) => id === testPointId);
    return isHere && testPointId ? { load, testPointId } : [];
  });
  return [...chosen, ...confirmedLoads(revision, step, results)];
}

/** The velocity that was measured last of the rounds of each load. */
export function measuredLoads(results: Results): MeasuredLoad[] {
  if (results.acceptedLoads.length === 0) return [];
  const latest = new Map<AcceptedLoad, { analysis: DevelopmentAnalysis; testPointId: string }>();
  for (const analysis of results.analyses) {
    const isMeasured = ({ testPointId }: { testPointId: string }) =>
      analysis.pointAnalyses.some(
        (point) => point.testPointId === testPointId && point.curatedVelocity.mean !== null,
      );
    for (const { load, testPointId } of loadsIn(analysis, results).filter(isMeasured)) {
      latest.set(load, { analysis, testPointId });
    }
  }
  return [...latest].flatMap(([load, { analysis, testPointId }]) => {
    const { fps } = velocityAt(testPointId, analysis, results);
    const [since = ''] = results.runs
      .flatMap(({ id, createdAt }) => (analysis.selectedRunIds.includes(id) ? createdAt : []))
      .sort();
    return fps === null ? [] : { load, fps, since };
  });
}
