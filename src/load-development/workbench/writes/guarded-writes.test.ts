import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { withSqliteCode } from '../../../platform/sqlite-code';
import {
  type LoadDevelopmentCommitIdentity,
  LoadDevelopmentCommitOutcomeUnknownError,
} from '../../store/plan-commits/commit-identity';
import { createGuardedWrites, NO_WRITE } from './guarded-writes';
import { withLoadDevelopmentTimeout } from './time-limit';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
});

function open() {
  const state = createStore(() => NO_WRITE);
  const refresh = vi.fn(async () => {});
  return { state, refresh, ...createGuardedWrites({ state, refresh }) };
}

const fails = (error: Error) => async () => {
  throw error;
};

test('a failed save names its cause, and the next success takes that away', async () => {
  const { state, runGuardedWrite, refresh } = open();
  const full = new Error('Load Development operation 7 was not stored.', {
    cause: withSqliteCode(new Error('database or disk is full')),
  });
  expect(await runGuardedWrite('Create plan', fails(full))).toBe(false);
  expect(state.getState()).toEqual({
    busy: '',
    readback: null,
    problem:
      'Load Development operation 7 was not stored. This phone’s storage is full. Free some space, then try again.',
  });
  expect(refresh).not.toHaveBeenCalled();
  expect(await runGuardedWrite('Create plan', async () => {})).toBe(true);
  expect(state.getState()).toEqual(NO_WRITE);
});

test.each([
  new DOMException('Over the quota.', 'QuotaExceededError'),
  new Error('write failed: ENOSPC (No space left on device)'),
])('a full storage is told in one way, also by %s', async (error) => {
  const { state, runGuardedWrite } = open();
  await runGuardedWrite('Restore portable archive', fails(error));
  expect(state.getState().problem).toMatch(/^This phone’s storage is full/);
});

test('a slow save says so, and a second one is refused aloud', async () => {
  vi.useFakeTimers();
  const { state, runGuardedWrite } = open();
  const slow = runGuardedWrite('Save run', () => new Promise((done) => setTimeout(done, 30_000)));
  expect(state.getState().busy).toBe('Save run');
  expect(await runGuardedWrite('Save template', async () => {})).toBe(false);
  expect(state.getState().problem).toMatch(/^Another Load Development action is still saving/);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(state.getState()).toMatchObject({
    busy: 'Save run — still saving',
    problem: 'Save run is still saving. Completion is pending; do not retry this action.',
  });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await slow).toBe(true);
  expect(state.getState()).toEqual(NO_WRITE);
});

const identity = { operationId: '7' } as LoadDevelopmentCommitIdentity;

test.each([
  ['saved, but not shown', async () => {}, true, /^Create plan was saved on this device\. Do not repeat/],
  [
    'of unknown outcome',
    fails(new LoadDevelopmentCommitOutcomeUnknownError(identity)),
    false,
    /unknown local/,
  ],
])('a save %s is only read again, until that succeeds', async (_name, work, isSaved, message) => {
  const { state, runGuardedWrite, reloadSavedRecords, refresh } = open();
  refresh.mockRejectedValue(new Error('disk I/O error'));
  expect(await runGuardedWrite('Create plan', work)).toBe(isSaved);
  expect(state.getState().readback).toEqual({
    isOutcomeUnknown: !isSaved,
    message: expect.stringMatching(message),
  });
  await reloadSavedRecords();
  expect(state.getState().readback?.message).toMatch(
    /^Reading the previous action still failed: disk I\/O error\. Its save/,
  );
  refresh.mockResolvedValue();
  await reloadSavedRecords();
  expect(state.getState()).toEqual(NO_WRITE);
});

test('a save that a slow phone reads back late locks the screen until then, and no longer', async () => {
  vi.useFakeTimers();
  const { state, refresh, runGuardedWrite } = open();
  const reading = () => new Promise<void>((done) => setTimeout(done, 30_000));
  refresh.mockImplementation(() => withLoadDevelopmentTimeout(reading(), { operationName: 'Reading' }));
  const saved = runGuardedWrite('Save run', async () => {});
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await saved).toBe(true);
  expect(state.getState().readback?.message).toMatch(/^Save run was saved on this device/);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(state.getState()).toEqual(NO_WRITE);
});
