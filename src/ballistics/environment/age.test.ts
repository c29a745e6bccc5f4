/*
 * Checks the wording of ages and the staleness flag against one fixed moment, so that no result
 * depends on when the tests run.
 */
import { expect, test } from 'vitest';
import { freshnessStatus } from './age';

const NOW = Date.parse('2026-05-01T08:00:00.000Z');
const SECOND = 1000;
const MINUTE = 60 * SECOND;

test.each([
  [4 * SECOND, 'fresh · just now'],
  [59 * SECOND, 'fresh · 59 s ago'],
  [61 * SECOND, 'fresh · 1 min ago'],
  [59 * MINUTE, 'fresh · 59 min ago'],
  [125 * MINUTE, 'stale · 2 h ago'],
  [-3 * MINUTE, 'fresh · just now'],
  [-10 * MINUTE, 'timestamp is in the future'],
  [Number.NaN, 'time unavailable'],
])('an age of %i ms reads "%s"', (ageMs, label) => {
  // A negative age is a time ahead of NOW: 3 minutes are within the 5 that two clocks may differ
  // by, 10 are not.
  expect(freshnessStatus(NOW - ageMs, 120 * MINUTE, NOW).label).toBe(label);
});

test('reads stored times', () => {
  expect(freshnessStatus('2026-05-01T07:00:00.000Z', 120 * MINUTE, NOW).ageMs).toBe(60 * MINUTE);
  expect(freshnessStatus('yesterday', 120 * MINUTE, NOW)).toMatchObject({ ageMs: null, isStale: true });
});
