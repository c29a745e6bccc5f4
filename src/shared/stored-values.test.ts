import { expect, test } from 'vitest';
import { firstSet, numberOrNull, textOf } from './stored-values';

test.each([
  [12.5, 12.5],
  [' 12.5 ', 12.5],
  ['1e-3', 0.001],
  ['12,5', null],
  ['0x10', null],
  ['Infinity', null],
  ['', null],
  ['  ', null],
  [null, null],
  [[], null],
  [Number.NaN, null],
])('finds in the stored %j the number %j', (stored, number) => {
  expect(numberOrNull(stored)).toBe(number);
});

test.each<[unknown, string]>([
  [0, '0'],
  [false, 'false'],
  [null, ''],
  [undefined, ''],
  [['a', { b: 1 }], 'a,{"b":1}'],
  [{ toString: 'x' }, '{"toString":"x"}'],
])('reads the stored %j as the text %j', (stored, text) => {
  expect(textOf(stored)).toBe(text);
});

test('passes over absent values only', () => {
  expect(firstSet(undefined, null, 0, 5)).toBe(0);
});
