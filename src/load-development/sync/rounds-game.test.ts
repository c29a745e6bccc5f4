/*
 * Plays the simulated game with the seeds 1 to 6; at least one must raise a question, or that path
 * would go untried.
 */
import { expect, test } from 'vitest';
import { simulate } from './testing/rounds-game';

test('no round is counted twice or forgotten without a question, whichever phone tells of it', async () => {
  const questions: number[] = [];
  for (let seed = 1; seed <= 6; seed += 1) questions.push((await simulate(seed)).questions);
  expect(questions.some((count) => count > 0)).toBe(true);
});
