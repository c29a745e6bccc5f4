import { expect, test } from 'vitest';
import { memorySecureStore } from '../../../testing/test-platform';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { standingSelection } from '../../model/analysis/decisions';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { createRun, ladder } from '../../model/testing/plan-fixture';
import { judgedBy } from '../../model/testing/shot-step';
import { ACCOUNT } from '../../store/testing/account';
import { openPlannedStore } from '../../store/testing/open-store';
import { requirePlace } from '../place';
import { runRoute } from '../route/route';
import { createWorkbench } from '../workbench';

const step = judgedBy(ladder(['41', '41.5', '42']), {
  strategy: 'group_precision_threshold',
  maximumAverageGroupSizeMm: 20,
  minimumGroupSamplesPerPoint: 1,
  minimumCompatibleRuns: 1,
  requireExactRepeat: false,
});

test('what was rejected is not proposed again and makes no load; any other point that was shot can be chosen', async () => {
  const { database, repository, ...plan } = await openPlannedStore({ step });
  const run = createRun(plan);
  const sizes = [14, 11, 8];
  const results = run.results.map((result, i) => ({ ...result, groupSizeMm: sizes[i]! }));
  await repository.saveRun({ ...run, results });
  const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() });
  await workbench.open();
  workbench.goTo(runRoute(run));
  const { do: does } = workbench;
  const place = () => requirePlace('analysis', workbench.place());
  const centre = () => place().analysis.candidates.map(({ centreTestPointId }) => centreTestPointId);
  const pointIds = run.results.map(({ testPointId }) => testPointId);

  await does.generateAnalysis([run.id]);
  expect(centre()).toEqual([pointIds[2]]);
  const { analysis: first, profile, revision } = place();
  const candidateId = first.candidates[0]!.id;
  expect(await does.selectCandidate(candidateId)).toBe(true);
  const decision = standingSelection(first, place().snapshot.decisions)!;
  const load = resolveAcceptedLoad({ profile, revision, analysis: first, decision, name: 'Hot' });

  expect(await does.recordDecision(first, candidateId, 'rejected', 'Heavy bolt lift')).toBe(true);
  expect(await does.saveAcceptedLoad(load)).toBe(false);
  expect(workbench.getState().problem).toContain('You have decided otherwise on this candidate since.');
  expect(centre()).toEqual([pointIds[1]]);
  await does.generateAnalysis([run.id]);
  expect(centre()).toEqual([pointIds[1]]);

  expect(await does.choosePoint(pointIds[0]!)).toBe(true);
  expect(centre()).toEqual([pointIds[1], pointIds[0]]);
  const { analysis, snapshot } = place();
  const chosen = standingSelection(analysis, snapshot.decisions)!;
  const cool = resolveAcceptedLoad({ profile, revision, analysis, decision: chosen, name: 'Cool' });
  expect(cool.recipe.powderCharge.enteredText).toBe('41');
  const weighed = (heldGrains: number | null) =>
    does.saveRun((stored) => {
      const [held, ...others] = stored.results;
      return updateDevelopmentRun(stored, { results: [{ ...held!, heldGrains }, ...others] });
    });
  workbench.goTo(runRoute(run));
  await weighed(41.4);
  expect(await does.saveAcceptedLoad(cool)).toBe(false);
  expect(workbench.getState().problem).toContain(
    'Nothing was shot with 41 gr here: these rounds held 41.4 gr.',
  );
  await weighed(null);
  expect(await does.saveAcceptedLoad(cool)).toBe(true);
});
