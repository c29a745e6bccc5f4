/*
 * Plays one story through the workbench: boxes are loaded for a run, the plan gets another top
 * charge, and a new run takes over one of the two full boxes. Each step needs the records that the
 * one before has left, so the order of the calls matters.
 */
import { expect, test } from 'vitest';
import type { DevelopmentStep } from '../model/records/plan-types';
import { codeOnBox } from '../model/runs/taken-over';
import { charge, createRun } from '../model/testing/plan-fixture';
import { requirePlace } from '../workbench/place';
import { planRoute, runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { boxesAside, boxesBefore, isTakenOver } from './boxes-before';

const asLoaded = (...rounds: number[]) => rounds.map((each) => expect.objectContaining({ left: each }));

test('rounds that were loaded before the plan was changed are told there, and count once in the run that takes them over', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState, repository, refresh } = await phone.start();
  const boxesOf = (runId: string) =>
    getState()
      .snapshot.developmentBatches.filter((box) => box.runId === runId)
      .sort((a, b) => Number(a.plannedValue) - Number(b.plannedValue));
  // Adds up the boxes of both runs, so rounds that counted in the old box and the new one would
  // show as 15 instead of 10.
  const rounds = () =>
    getState().snapshot.developmentBatches.reduce((sum, box) => sum + (box.actualRoundsLoaded ?? 0), 0);
  await does.createBatches();
  const [first, , last] = boxesOf(phone.run.id);
  for (const box of [first!, last!]) await does.confirmBatch(box.id, 5, 'Seated by hand', 'Lot B');

  const { revision } = requirePlace('plan', place());
  const [step] = revision.steps as [DevelopmentStep];
  const testPoints = step.testPoints.map((point, i) =>
    i === 2 ? { ...point, value: 41.8, quantity: charge('41.8') } : point,
  );
  goTo(planRoute(revision));
  await does.commitRevision({ steps: [{ ...step, testPoints }] }, 'Less at the top');
  const changed = requirePlace('plan', place()).revision;
  // The snapshot is read anew at each call, while the revision stays the changed one.
  const at = () => ({ revision: changed, step: changed.steps[0]!, snapshot: getState().snapshot });
  expect(boxesAside(at())).toEqual(asLoaded(5, 5));
  // The first box matches a point whose charge was left alone; the last one finds none, as the
  // third point now asks for 41.8 gr.
  expect(boxesBefore(at()).map(({ pointId }) => pointId)).toEqual([testPoints[0]!.id, undefined]);
  for (const { held } of boxesBefore(at())) expect(held).toMatch(/ gr .* · NOTED: “Seated by hand”$/);

  const run = createRun(requirePlace('plan', place()) as Parameters<typeof createRun>[0]);
  await repository().saveRun(run);
  await refresh();
  goTo(runRoute(run));
  await does.createBatches();
  const [box] = boxesOf(run.id);
  const taken = { batchId: box!.id, rounds: 5, notes: 'Counted', formerId: first!.id };
  await does.confirmBatches([taken]);
  // Pressed on another phone, too, it takes nothing more.
  await does.confirmBatches([{ ...taken, batchId: boxesOf(run.id)[1]!.id }]);
  expect(rounds()).toBe(10);
  expect(boxesOf(run.id).map(({ powderLot }) => powderLot)).toEqual(['Lot B', undefined, undefined]);
  expect(boxesOf(run.id)[0]).toMatchObject({ notes: 'Seated by hand\nCounted' });
  expect(boxesBefore(at())).toEqual(asLoaded(5));
  const all = getState().snapshot.developmentBatches;
  const codes = [...boxesOf(run.id), ...boxesOf(phone.run.id)].map((each) => codeOnBox(each, all));
  expect(codes[0]).toBe(first!.batchCode);
  // Six boxes have five codes, because the new box goes by the code of the one it took its rounds
  // from.
  expect(new Set(codes).size).toBe(5);
  goTo(runRoute(phone.run));
  expect(boxesOf(phone.run.id)[0]).toMatchObject({ actualRoundsLoaded: 0, status: 'planned' });
  const isOver = () => isTakenOver(phone.run, getState().snapshot);
  // The last box still holds 5 rounds, and isTakenOver wants each box of the run empty and at
  // least one of them taken from.
  expect(isOver()).toBe(false);
  await does.confirmBatch(last!.id, 0, 'Taken apart');
  expect(isOver()).toBe(true);
});
