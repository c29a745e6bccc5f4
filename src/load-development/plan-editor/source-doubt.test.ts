import { expect, test } from 'vitest';
import { chargeOfGrains } from '../model/values/quantity';
import { sourceDoubt } from './charge-doubts';

test.each([
  [
    'Harding 7, p. 312: 37.0 - 38.7 gr',
    '“37.0 - 38.7 gr” is written here, and 40 gr is entered as the maximum.',
  ],
  ['Harding 7, max 38.7 gr', '“max 38.7 gr” is written here'],
  ['Harding 7, p. 312 - 314: 37.0 - 40.0 gr', undefined],
  ['Harding, 12-14 May 2026', undefined],
])('a source %j beside a maximum of 40 gr', (source, told) => {
  const plan = { steps: [], safetyEnvelope: { publishedMaxCharge: chargeOfGrains(40) } };
  const message = sourceDoubt(source, plan as never)?.message;
  expect(message).toEqual(told && expect.stringContaining(told));
});
