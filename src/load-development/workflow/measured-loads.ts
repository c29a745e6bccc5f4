/*
 * Finds for each accepted load the velocity that its rounds last gave, for use outside the plan.
 * Analyses are first gathered under the loads whose rounds they measured, then gone through from
 * the last one back until a velocity of the present barrel turns up. Loads without a usable
 * velocity are left out of the result.
 */
import type { DevelopedVelocity } from '../../records/velocity/retold-velocities';
import { isSound } from '../kinds/record-members';
import { confirmedLoads } from '../model/accepted-load/same-rounds';
import type { KnownOfRounds } from '../model/analysis/counted-together';
import { velocityAt } from '../model/analysis/told-velocities';
import type { AcceptedLoad, DevelopmentAnalysis } from '../model/records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

interface MeasuredLoad extends DevelopedVelocity {
  load: AcceptedLoad;
  /** Its shots were fired after that. */
  since: string;
}

type Results = Pick<
  LoadDevelopmentSnapshot,
  'acceptedLoads' | 'analyses' | 'dispositions' | 'revisions' | 'runs'
> &
  Pick<Plans, 'powders'> &
  KnownOfRounds;

/** The loads of which an analysis has shots: those that were chosen there, and those that it confirms. */
function loadsIn({ revisionId, stepId }: DevelopmentAnalysis, results: Results) {
  const revision = results.revisions.find(({ id }) => id === revisionId);
  const step = revision && isSound(revision) && revision.steps.find(({ id }) => id === stepId);
  if (!revision || !step) return [];
  const chosen = results.acceptedLoads.flatMap((load) => {
    const { revisionId: origin, testPointId } = load.provenance;
    // A load belongs here if it was chosen from this very revision and from a test point of the
    // analysed step.
    const isHere = origin === revisionId && step.testPoints.some(({ id }) => id === testPointId);
    return isHere && testPointId ? { load, testPointId } : [];
  });
  return [...chosen, ...confirmedLoads(revision, step, results)];
}

/** The velocity that was measured last of the rounds of each load; with the barrel of now, where that was. */
export function measuredLoads(results: Results): MeasuredLoad[] {
  if (results.acceptedLoads.length === 0) return [];
  // The earliest of the selected runs, as times written alike sort as text; empty where none of
  // them is found.
  const sinceOf = ({ selectedRunIds }: DevelopmentAnalysis): string =>
    results.runs.flatMap(({ id, createdAt }) => (selectedRunIds.includes(id) ? createdAt : [])).sort()[0] ??
    '';
  const measured = new Map<AcceptedLoad, { analysis: DevelopmentAnalysis; testPointId: string }[]>();
  for (const analysis of results.analyses) {
    // A point without a mean is passed over, so an analysis without usable shots doesn't hide an
    // earlier one that has them.
    const isMeasured = ({ testPointId }: { testPointId: string }) =>
      analysis.pointAnalyses.some(
        (point) => point.testPointId === testPointId && point.curatedVelocity.mean !== null,
      );
    for (const { load, testPointId } of loadsIn(analysis, results).filter(isMeasured)) {
      // Put in front, so the analysis that stands last in the results is looked at first.
      measured.set(load, [{ analysis, testPointId }, ...(measured.get(load) ?? [])]);
    }
  }
  return [...measured].flatMap(([load, latestFirst]) => {
    let last: MeasuredLoad | undefined;
    for (const { analysis, testPointId } of latestFirst) {
      const { measured, otherBarrel } = velocityAt(testPointId, analysis, results);
      const developed = measured ? { ...measured, isOfThisBarrel: true } : otherBarrel;
      // The first velocity found is kept, and only one of this barrel replaces it. With the former
      // barrel in the latest two analyses and this one in the third, the first is taken, the
      // second passed over, and the third takes its place and ends the search.
      if (!last || developed?.isOfThisBarrel)
        last = developed && { load, since: sinceOf(analysis), ...developed };
      // Where the latest analysis gives no velocity at all, the search ends too, and the load is
      // dropped.
      if (!last || last.isOfThisBarrel) break;
    }
    return last ?? [];
  });
}
