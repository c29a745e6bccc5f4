import { expect, test } from 'vitest';
import { simulate } from './testing/simulation';

const RUNS = 200;

test('phones and server agree in the end, and nothing that was entered is missing', async () => {
  for (let seed = 1; seed <= RUNS; seed += 1) await simulate(seed);
}, 120_000);

test('one seed decides everything', async () => {
  const [once, again] = [await simulate(7), await simulate(7)];
  expect(again.story).toEqual(once.story);
  expect(again.record.loads).toEqual(once.record.loads);
});
