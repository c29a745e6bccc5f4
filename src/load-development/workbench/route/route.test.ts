import { expect, test } from 'vitest';
import { memorySecureStore } from '../../../testing/test-platform';
import { createReadyPlan, createRun } from '../../model/testing/plan-fixture';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import { resolveLoadDevelopmentRouteForSnapshot } from './resolve-route';
import { type LoadDevelopmentView, parseLoadDevelopmentRouteState, runRoute } from './route';
import { createLoadDevelopmentRouteSaveQueue, saveLoadDevelopmentRouteState } from './route-storage';

test.each([
  ['{}', null],
  ['[]', null],
  ['{"view":"nowhere"}', null],
  ['{"view":"run","runId":""}', null],
  ['{"view":"plan","planId":null}', null],
  [`{"view":"plan","planId":"${'x'.repeat(161)}"}`, null],
  ['{"planId":"p","more":1,"view":"plan"}', { view: 'plan', planId: 'p' }],
])('reads the stored place %s', (text, route) => {
  expect(parseLoadDevelopmentRouteState(text)).toEqual(route);
});

const ready = createReadyPlan();
const run = createRun(ready);
const { profile, plan, revision } = ready;
const records = {
  profiles: [profile],
  plans: [plan],

  revisions: [revision],
  runs: [run],
};
const analysis = { id: 'analysis', revisionId: revision.id, stepId: run.stepId, createdAt: '2026-01-01' };

test.each<[LoadDevelopmentView, object, LoadDevelopmentView, (keyof ReturnType<typeof runRoute>)[]]>([
  ['run', {}, 'run', ['runId', 'stepId']],
  ['run', { runs: [] }, 'plan', []],
  ['exports', { runs: [] }, 'plan', []],
  ['offline_targets', { runs: [] }, 'offline_targets', ['stepId']],
  ['audit', {}, 'analysis', ['stepId']],
  ['audit', { analyses: [analysis] }, 'audit', ['stepId', 'runId']],
  ['next_decision', {}, 'analysis', ['stepId', 'runId']],
  ['plan', { plans: [] }, 'workspace', []],
  ['plan', { profiles: [] }, 'scope', []],
])('%s leads to %3$s with %2$j', (view, gone, resolvedView, members) => {
  const snapshot = { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT, ...records, ...gone };
  const resolved = resolveLoadDevelopmentRouteForSnapshot({ ...runRoute(run), view }, snapshot);
  expect(resolved.view).toBe(resolvedView);
  const ids = (['runId', 'stepId'] as const).filter((name) => resolved[name]);
  expect(ids.sort()).toEqual(members.sort());
});

test('places are stored one after the other, and one that fails holds up none', async () => {
  const store = memorySecureStore();
  const queue = createLoadDevelopmentRouteSaveQueue((route) =>
    saveLoadDevelopmentRouteState(' anna ', route, store),
  );
  const first = queue.save({ view: 'plan', planId: ' ' });
  const second = queue.save({ planId: 'plan-1', view: 'plan' });
  await expect(first).rejects.toThrow('Load Development route state is invalid and was not saved.');
  await second;
  expect([...store.entries]).toEqual([['tallowvane.ld.route.anna', '{"view":"plan","planId":"plan-1"}']]);
});
