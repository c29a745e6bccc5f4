import { afterEach, expect, test, vi } from 'vitest';
import { effectiveDevelopmentDispositions } from '../../model/evidence/dispositions';
import { newest } from '../../model/values/newest';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from '../../sync/testing/owner-pair';
import { isAnalysisStale, requirePlace } from '../place';
import { analysisRoute } from '../route/route';

afterEach(() => void vi.useRealTimers());

test('two phones that create the batches of one run before they have met create the same ones', async () => {
  const { here, there, settle } = await openOwnerPair();
  for (const phone of [here, there]) {
    phone.openRun();
    await phone.does.createBatches();
  }
  const [first, second] = there.records().developmentBatches;
  await here.does.confirmBatch(first!.id, 6, 'One spare');
  await there.does.confirmBatch(first!.id, 5, 'Counted again');
  await there.does.confirmBatch(second!.id, 5, '');
  expect(await settle()).toEqual(UNNOTICED);
  const { developmentBatches, batchAllocations } = here.records();
  expect(batchAllocations).toHaveLength(3);
  expect(
    developmentBatches.map(({ confirmations }) => confirmations.map((each) => each.actualRoundsLoaded)),
  ).toEqual([[6, 5], [5], []]);
  for (const phone of [here, there]) {
    expect(phone.records().developmentBatches.map((batch) => batch.actualRoundsLoaded)).toEqual([5, 5, null]);
  }
});

function openStep(phone: OwnerPhone) {
  const { revision, run } = phone.openRun();
  phone.workbench.goTo(analysisRoute(revision, run.stepId));
  return phone.workbench.place();
}

const analyse = (phone: OwnerPhone) => {
  const { snapshot } = openStep(phone);
  return phone.does.generateAnalysis(snapshot.runs.map(({ id }) => id));
};

const decide = (phone: OwnerPhone, note: string) => {
  const { analysis } = requirePlace('analysis', openStep(phone));
  return phone.does.recordDecision(analysis, null, 'no_candidate_selected', note);
};

const judgeFirstShot = (phone: OwnerPhone, decision: 'include' | 'exclude') => {
  const targetId = phone.openRun().run.results[0]!.shots[0]!.id;
  const choice = { targetType: 'shot_velocity', targetId, decision, reason: 'other', note: '' } as const;
  return phone.does.recordDisposition(choice);
};

test('what a phone whose clock is behind does last counts all the same', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
  const { here, there, settle } = await openOwnerPair();
  await here.type({}, { 0: '2700 2705 2710' });
  await judgeFirstShot(here, 'exclude');
  await analyse(here);
  await decide(here, 'Shoot again');
  expect(await settle()).toEqual(UNNOTICED);
  vi.setSystemTime(Date.now() - 600_000);

  const last = there.openPlan().plan.updatedAt;
  await there.does.changePlanStatus('paused');
  await there.does.commitRevision({ title: 'Find the charge again' }, 'Another title');
  expect(there.openPlan().plan.updatedAt > last).toBe(true);
  await decide(there, 'Good enough');
  expect(newest(there.records().decisions)!.note).toBe('Good enough');
  await judgeFirstShot(there, 'include');
  const [choice] = effectiveDevelopmentDispositions(there.records().dispositions).values();
  expect(choice!.decision).toBe('include');
  await analyse(there);
  expect(isAnalysisStale(openStep(there))).toBe(false);
});
