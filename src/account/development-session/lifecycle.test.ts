/*
 * Drives the lifecycle with a hand-moved clock and an exchange that fails each time, then compares
 * the moments at which it was tried.
 */
import { expect, test } from 'vitest';
import { manualTimers } from '../../testing/manual-timers';
import type { CanonicalSession } from './canonical-session';
import { createSessionLifecycle } from './lifecycle';

/**
 * Lets the failed exchange's promise callbacks run first; without it, time would pass before the
 * next timer is set.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/** When the exchange was tried, while time passes in these steps. */
async function tries(failure: unknown, stepsMs: number[]) {
  const { timers, nowMs, pass } = manualTimers(0);
  const triedAtMs: number[] = [];
  const lifecycle = createSessionLifecycle({
    timers,
    async exchange(): Promise<CanonicalSession> {
      triedAtMs.push(nowMs());
      throw failure;
    },
    onSuccess: () => {},
    onFailure: () => {},
  });
  lifecycle.start();
  // The first exchange is still in flight, so this adds no second 0 to the list.
  lifecycle.retryNow();
  for (const ms of stepsMs) {
    await settled();
    pass(ms);
  }
  lifecycle.dispose();
  lifecycle.retryNow();
  return triedAtMs;
}

test.each([
  ['later and later, three times', new Error('down'), [0, 1000, 3000, 7000]],
  ['also when the server is overloaded', { status: 429 }, [0, 1000, 3000, 7000]],
  ['never after a refusal', { status: 401 }, [0]],
])('tries again %s', async (_, failure, expected) => {
  // The waits add up: 0, then 1000, 1000 + 2000 = 3000, 3000 + 4000 = 7000. The last 60 seconds
  // bring no fifth try, nor does the call after disposal.
  expect(await tries(failure, [1000, 2000, 4000, 60_000])).toEqual(expected);
});
