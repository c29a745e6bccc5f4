import { expect, test } from 'vitest';
import { createRun } from '../model/testing/plan-fixture';
import { requirePlace } from '../workbench/place';
import { runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { withLotsAtHand } from './loaded-lots';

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
