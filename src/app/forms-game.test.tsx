/*
 * Awaits simulate for seeds 1 to 4 in turn, passing 12 each time.
 */
import { test } from 'vitest';
import { simulate } from './testing/forms-game';

test('whatever door leads to a form, each record says what was typed for it, and no other', async () => {
  for (const seed of [1, 2, 3, 4]) await simulate(seed, 12);
});
