/*
 * Checks that a day in the shooter's own words fits a sentence, without a second "in".
 */
import { expect, test } from 'vitest';
import { UNKNOWN_DAY, whenWrittenText } from './shot-time';

test.each([
  ["spring '22", "in spring '22"],
  ['In 2022', 'in 2022'],
  [UNKNOWN_DAY, 'on an unknown day'],
])('a shot of %j was fired %s', (writtenDay, told) => {
  expect(whenWrittenText(writtenDay)).toBe(told);
});
