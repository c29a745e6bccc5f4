/*
 * Checks that a powder lot named at a box stays with that box and reaches the load that takes over
 * its measured velocity. The first test goes through a workbench on a phone: boxes are made, one
 * is confirmed with a lot, and the drafts are read back for the run and then for its repeat. The
 * second calls the model directly, from shots and confirmed boxes through the analysis to the form
 * entries.
 */
import { expect, test } from 'vitest';
import { memoryForms } from '../../testing/memory-forms';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import {
  batchesOfRun,
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
} from '../model/runs/reload-batches';
import { createRun, ladder } from '../model/testing/plan-fixture';
import { shootStep, velocities } from '../model/testing/shot-step';
import { batchText } from '../run-editor/batch-draft';
import { createRunEditors } from '../workbench/desks/run-editors';
import { requirePlace } from '../workbench/place';
import { runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { entriesWithLot } from './loaded-lots';

test('what is said of the powder at one box is that box’s alone, also in a repeat', async () => {
  const workbench = await (await phoneWithRun()).start();
  const { do: does, goTo, place, repository, refresh } = workbench;
  const editors = createRunEditors(workbench, memoryForms());
  // Follows first on each call, because the same helper reads the first run and, after `goTo`, its
  // repeat.
  const lots = () => {
    editors.follow();
    const { batches, batchDraft } = editors.getState().editor!.getState().content;
    return batches.map(({ id }) => batchText(batchDraft, id, 'powderLot'));
  };
  await does.createBatches();
  const { run, snapshot } = requirePlace('run', place());
  const [, second] = batchesOfRun(snapshot.developmentBatches, run);
  await does.confirmBatch(second!.id, 5, '', ' Lot B ');
  // Whoever only counts anew says nothing of the lot.
  await does.confirmBatch(second!.id, 4, '');
  // The lot is trimmed and outlives the second confirmation, which changes 5 rounds to 4 and
  // leaves the lot argument out.
  expect(lots()).toEqual(['', 'Lot B', '']);

  const plan = requirePlace('plan', place()) as Parameters<typeof createRun>[0];
  const repeat = createRun(plan, { existingRuns: [run], repeatOfRunId: run.id });
  await repository().saveRun(repeat);
  await refresh();
  goTo(runRoute(repeat));
  await does.createBatches();
  expect(lots()).toEqual(['', '', '']);
});

test('a load that takes a velocity over is called by the lot that was measured', () => {
  const shot = shootStep(ladder(['41.5']), [[velocities(2700, 2702)]]);
  const developmentBatches = createDevelopmentReloadBatches({
    revision: shot.revision,
    run: shot.runs[0]!,
  }).map((batch) => confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5, powderLot: 'B' }));
  const records = { runs: shot.runs, revisions: [shot.revision], dispositions: [], developmentBatches };
  const analysis = runDevelopmentAnalysis({ ...shot, ...records });
  // 2701 is the mean of 2700 and 2702; the analysis id is what leads `entriesWithLot` to the
  // measured lot.
  const measured = { fps: 2701, analysisId: analysis.id, testPointId: 'point-1' };
  const powderOf = (powder: string) =>
    entriesWithLot({ powder }, measured, { ...records, analyses: [analysis] }).powder;
  // A is known and differs from B, so the name is rewritten; “(lot b)” counts as the same lot, so
  // no `powder` entry is returned.
  expect(powderOf('Kestrel N 150 lot A')).toBe('Kestrel N 150 lot B');
  // Nobody wants a lot there who never named one.
  expect([powderOf('Kestrel N 150 (lot b)'), powderOf('Kestrel N 150')]).toEqual([undefined, undefined]);
});
