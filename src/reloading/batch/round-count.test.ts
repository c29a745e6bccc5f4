/*
 * Checks that roundsDoubt questions fewer rounds than were measured and a huge number, but neither
 * exactly as many as measured nor somewhat more.
 */
import { expect, test } from 'vitest';
import { roundsDoubt } from './round-count';

test.each([
  [14, undefined],
  [50, undefined],
  [10, expect.stringContaining('14 of its rounds were measured')],
  [1_000_000, expect.stringContaining('1000000 rounds')],
])('a batch of %i rounds of which 14 were measured', (rounds, message) => {
  const doubt = roundsDoubt(rounds, { recordV2: { aggregate: { measuredRoundCount: 14 } } });
  expect(doubt?.message).toEqual(message);
});
