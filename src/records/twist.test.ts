/*
 * Checks the ways to type a twist. Millimetres are converted: 254 mm at 25.4 an inch are 10.
 */
import { expect, test } from 'vitest';
import { parseTwist } from './twist';

test.each([
  ['8', 8],
  ['1:8', 8],
  ['1 : 7,5', 7.5],
  ['1 in 11', 11],
  ['1in11"', 11],
  ['1/11', 11],
  ['1-11', 11],
  ['11"', 11],
  ['11', 11],
  ['1:254 mm', 10],
])('a twist of %j is one turn in %d inches', (typed, inches) => {
  expect(parseTwist(typed, 'Twist')).toBe(inches);
});
