import { expect, test } from 'vitest';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createRun, ladder } from '../model/testing/plan-fixture';
import { shootStep, velocities } from '../model/testing/shot-step';
import { requirePlace } from '../workbench/place';
import { runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { entriesWithLot, withLotsAtHand } from './loaded-lots';

test('once another tin was opened, the next boxes are filled from that, also those of a repeat, until somebody says otherwise', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState, repository, refresh } = await phone.start();
  const boxes = () => requirePlace('run', place()).snapshot.developmentBatches;
  const lots = () => withLotsAtHand(getState().snapshot).map(({ powderLot = '' }) => powderLot);
  await does.createBatches();
  const [first, second, third] = boxes();
  await does.confirmBatch(first!.id, 5, '', '');
  await does.confirmBatch(second!.id, 5, '', ' Lot B ');
  expect(lots().sort()).toEqual(['', 'Lot B', 'Lot B']);
  // Whoever only counts anew says nothing of the lot.
  await does.confirmBatch(second!.id, 4, '');
  await does.confirmBatch(third!.id, 5, '', '');
  expect(lots().sort()).toEqual(['', '', 'Lot B']);
  await does.confirmBatch(third!.id, 5, '', 'B');

  const { run } = requirePlace('run', place());
  const plan = requirePlace('plan', place()) as Parameters<typeof createRun>[0];
  const repeat = createRun(plan, { existingRuns: [run], repeatOfRunId: run.id });
  await repository().saveRun(repeat);
  await refresh();
  goTo(runRoute(repeat));
  await does.createBatches();
  expect(lots().filter((lot) => lot === 'B')).toHaveLength(4);
});

test('a load that takes a velocity over is called by the lot that was measured', () => {
  const shot = shootStep(ladder(['41.5']), [[velocities(2700, 2702)]]);
  const developmentBatches = createDevelopmentReloadBatches({
    revision: shot.revision,
    run: shot.runs[0]!,
  }).map((batch) => confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5, powderLot: 'B' }));
  const records = { runs: shot.runs, revisions: [shot.revision], dispositions: [], developmentBatches };
  const analysis = runDevelopmentAnalysis({ ...shot, ...records });
  const measured = { fps: 2701, analysisId: analysis.id, testPointId: 'point-1' };
  const powderOf = (powder: string) =>
    entriesWithLot({ powder }, measured, { ...records, analyses: [analysis] }).powder;
  expect(powderOf('Kestrel N 150 lot A')).toBe('Kestrel N 150 lot B');
  // Nobody wants a lot there who never named one.
  expect([powderOf('Kestrel N 150 (lot b)'), powderOf('Kestrel N 150')]).toEqual([undefined, undefined]);
});
