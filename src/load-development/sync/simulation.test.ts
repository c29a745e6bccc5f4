/*
 * Plays whole simulated histories from numbered seeds: seed 7 twice, to compare the two stories,
 * and then seeds 1 to 25, where a failure shows only as `simulate` rejecting.
 */
import { expect, test } from 'vitest';
import { simulate } from './testing/simulation';

test('one seed decides everything', async () => {
  const [once, again] = [await simulate(7), await simulate(7)];
  expect(again.story).toEqual(once.story);
});

test('whatever becomes of phones and server, nothing is lost, and nobody is asked without a cause', async () => {
  for (let seed = 1; seed <= 25; seed += 1) await simulate(seed);
});
