/*
 * Follows two overlapping runs through a cancel: beginning and cancelling both outdate whatever
 * began before, and a later run counts again.
 */
import { expect, test } from 'vitest';
import { latestRun } from './latest-run';

test('only the latest run counts, and none after a cancel', () => {
  const runs = latestRun();
  const first = runs.begin();
  const second = runs.begin();
  expect([first.isLatest(), second.isLatest()]).toEqual([false, true]);
  runs.cancel();
  expect(second.isLatest()).toBe(false);
  expect(runs.begin().isLatest()).toBe(true);
});
