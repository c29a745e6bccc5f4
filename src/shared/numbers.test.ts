/*
 * Pins down the edge cases of reading, rounding and classifying numbers, above all those where
 * plain floating-point arithmetic or `Number` would give another answer.
 */
import { expect, test } from 'vitest';
import { classifySpeed, fixedText, isAsWritten, median, numberValue, readNumber, roundTo } from './numbers';

// The 400 nines have the right form but overflow to Infinity, so they give null like a malformed
// text.
test.each([
  ['600', 600],
  [' -12.5 ', -12.5],
  ['0,25', 0.25],
  ['29.', 29],
  [',5', 0.5],
  ['', null],
  ['-', null],
  ['1e3', null],
  ['1 000', null],
  ['1.000,5', null],
  ['12 m', null],
  ['9'.repeat(400), null],
])('reads the typed %j as %j', (typed, value) => {
  expect(readNumber(typed)).toBe(value);
});

// Only the first comma becomes a point: "1,000,000" turns into "1.000,000", which is no number,
// and the fallback 0 is taken.
test.each([
  ['1,5', 1.5],
  ['  ', 0],
  ['abc', 0],
  ['1,000,000', 0],
  [undefined, 0],
  [7, 7],
])('takes the field value %j as %d', (value, number) => {
  expect(numberValue(value)).toBe(number);
});

test('rounds halves up, also below zero', () => {
  expect([0.25, -0.25, 2.5].map((value) => roundTo(value, value === 2.5 ? 0 : 1))).toEqual([0.3, -0.2, 3]);
});

// 1.005 * 100 is 100.49999999999999; rounding that to six decimals first gives 100.5, which goes
// up to 1.01. For -0.04 the result is -0, and adding 0 removes the sign.
test('tells every measured value that ends in 5 with the next higher digit', () => {
  const ends = [834.95, 812.35, 846.05, 1.005, -0.25, -0.04];
  expect(ends.map((value) => fixedText(value, value === 1.005 ? 2 : 1))).toEqual([
    ...['835.0', '812.4', '846.1', '1.01', '-0.2', '0.0'],
  ]);
});

test('takes the mean of the middle two of an even count and leaves the list as it was', () => {
  const speeds = [10, 9, 100, 1];
  expect(median(speeds)).toBe(9.5);
  expect(median([3, 1, 2])).toBe(2);
  expect(median([])).toBe(0);
  expect(speeds).toEqual([10, 9, 100, 1]);
});

test('counts a threshold as the faster class', () => {
  expect([0.79, 0.8, 1.2, 5].map(classifySpeed)).toEqual([
    'Subsonic',
    'Transonic',
    'Supersonic',
    'Hypersonic',
  ]);
});

// The written number sets the precision: 55 has no decimals, so 55.1996 is rounded to 55 and
// matches, while 55.199 asks for three and gets 55.2.
test.each([
  [55.2, 55.1996, true],
  [55.2, 55.14, false],
  [55.1996, 55.1996, true],
  [55.199, 55.1996, false],
  [55, 55.1996, true],
  [56, 55.1996, false],
])('whoever wrote %d may mean %d: %j', (written, exact, isIt) => {
  expect(isAsWritten(written, exact)).toBe(isIt);
});
