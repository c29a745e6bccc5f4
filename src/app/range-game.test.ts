/*
 * Plays the simulated range game for seeds 1 to 12, each finished before the next.
 */
import { test } from 'vitest';
import { simulate } from './testing/range-game';

test('what is offered to a shooter who enters the truth hits where that was seen', async () => {
  for (let seed = 1; seed <= 12; seed += 1) await simulate(seed);
});
