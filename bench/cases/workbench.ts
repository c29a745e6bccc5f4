/*
 * Times how the workbench finds the place of one run among years of records, and how it derives
 * the workflow stages from that place. A small shot ladder supplies the real records, which are
 * put behind many copies with other ids. The route to the run is resolved against that snapshot,
 * the place is built from the result, and the stages come from the place. The snapshot is built
 * once, while the module loads, so its cost is in no timing.
 */
import { runDevelopmentAnalysis } from '../../src/load-development/model/analysis/run-analysis';
import { ladder } from '../../src/load-development/model/testing/plan-fixture';
import { shootStep, velocities } from '../../src/load-development/model/testing/shot-step';
import { rawObservations } from '../../src/load-development/store/saves/save-run';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../src/load-development/store/tables/snapshots';
import { isAnalysisStale, type Place, placeAt } from '../../src/load-development/workbench/place';
import { resolveLoadDevelopmentRouteForSnapshot } from '../../src/load-development/workbench/route/resolve-route';
import { runRoute } from '../../src/load-development/workbench/route/route';
import { mobileWorkflowFacts } from '../../src/load-development/workflow/facts';
import { deriveMobileWorkflowState } from '../../src/load-development/workflow/stages';
import type { BenchCase } from '../harness';

const tenShots = velocities(...Array.from({ length: 10 }, (_, i) => 2700 + i));
/**
 * `fill` stores references: 6 × 3 = 18 positions share the one `tenShots`, so changing it in one
 * position would change it in the others.
 */
const shot = shootStep(ladder(['41', '41.5', '42']), Array(6).fill([tenShots, tenShots, tenShots]));
const run = shot.runs[0]!;

/** The record, after so many others like it. */
const lastOf = <Item extends { id: string }>(count: number, ...items: Item[]): Item[] => [
  ...Array.from({ length: count - items.length }, (_, i) => ({ ...items[0]!, id: `earlier-${i}` })),
  ...items,
];

/** Somebody who has developed loads for years, and works on the last of them. */
const snapshot = {
  ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
  profiles: lastOf(5, shot.profile),
  plans: lastOf(50, shot.plan),
  revisions: lastOf(500, shot.revision),
  safetyAcknowledgements: lastOf(5, shot.acknowledgement),
  runs: lastOf(300, ...shot.runs),
  evidence: lastOf(20_000, rawObservations(run)[0]!),
  analyses: lastOf(100, runDevelopmentAnalysis(shot)),
};

/**
 * The same snapshot must serve both calls, as the route is resolved against the records that the
 * place is then read from.
 */
const goToRun = (records = snapshot) =>
  placeAt(resolveLoadDevelopmentRouteForSnapshot(runRoute(run), records), records);

function stagesOf(place: Place) {
  return deriveMobileWorkflowState(
    mobileWorkflowFacts({
      ...place,
      verifiedAccountId: shot.profile.accountId,
      safetyAcknowledgement: place.acknowledgement,
      isAnalysisStale: isAnalysisStale(place),
    }),
  );
}

/** As after the app's start: nobody has compared the analysis with its runs yet. */
const readAgain = () => ({ ...snapshot, analyses: snapshot.analyses.map((analysis) => ({ ...analysis })) });

export const cases: BenchCase[] = [
  { name: 'workbench: another place among 300 runs and 20,000 pieces of evidence', run: () => goToRun() },
  {
    name: 'workbench: the same and its stages, for the first time',
    // The fresh analysis objects are made inside the timed call, because a copy made beforehand
    // would be new for the first repetition alone. Copying the 100 analyses is therefore part of
    // the time.
    run: () => stagesOf(goToRun(readAgain())),
  },
];
