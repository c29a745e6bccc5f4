/*
 * Runs the simulation for four fixed seeds in turn; the first that fails ends the test.
 */
import { test } from 'vitest';
import { simulate } from './testing/servers';

test('whatever becomes of a server, every phone has everything once its owner has signed in again', async () => {
  for (const seed of [1, 170192800, 170192802, 170192806]) await simulate(seed);
});
