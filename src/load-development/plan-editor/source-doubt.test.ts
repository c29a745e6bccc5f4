/*
 * Pins down which maximum charge `sourceDoubt` reads out of a free-text source while 40 gr is
 * entered: a lower one is quoted back as it was written, whereas a range that reaches 40, a lone
 * start or a date raises no doubt.
 */
import { expect, test } from 'vitest';
import { chargeOfGrains } from '../model/values/quantity';
import { sourceDoubt } from './written-doubts';

const doubtOf = (source: string, start: number | null) => {
  // A null start passes through `&&` unconverted, so a row can leave it unentered.
  const publishedStartCharge = start && chargeOfGrains(start);
  const plan = {
    steps: [],
    safetyEnvelope: { publishedMaxCharge: chargeOfGrains(40), publishedStartCharge },
  };
  return sourceDoubt(source, plan as never)?.message;
};

test.each([
  ['Harding 7, p. 312: 37.0 - 38.7 gr', null, '38.7'],
  ['Harding 7, 37.0/38.7C', null, '38.7'],
  ['Harding 7, 38,7 gr, 2750 fps', 37, '38,7'],
  ['Harding 7, max 38.7 gr', null, 'max 38.7 gr'],
])('a source %j beside a start of %s and a maximum of 40 gr', (source, start, told) => {
  expect(doubtOf(source, start)).toBe(
    `“${told}” is written here, and 40 gr is entered as the maximum. Is that right?`,
  );
});

test.each([
  ['Harding 7, p. 312 - 314: 37.0 - 40.0 gr', 37],
  ['Start load 37, max load 40', 37],
  ['Harding 7, from 37.0 gr', null],
  ['Harding 7, from 37.0 gr', 37],
  ['Harding, 12-14 May 2026, 2.81 in', null],
])('a source %j beside a start of %s tells no lower maximum than 40 gr', (source, start) => {
  expect(doubtOf(source, start)).toBeUndefined();
});
