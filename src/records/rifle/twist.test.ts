/*
 * Pins down how a typed or published twist becomes inches for one turn, and which readings get a
 * note.
 */
import { expect, test } from 'vitest';
import { parseTwist, twistIn, twistNote } from './twist';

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

test.each([
  ['1 in 7,50, right', 7.5],
  ['1:10', 10],
  ['fast', null],
])('a published twist of %j is one turn in %s inches', (written, inches) => {
  expect(twistIn(written)).toBe(inches);
});

test.each([
  ['1/10', undefined],
  ['1/254 mm', 'Counts as 10 in.'],
  ['1:10 1/2', 'Counts as 10.5 in.'],
])('of a twist of %j is said: %s', (typed, note) => {
  expect(twistNote(typed)).toBe(note);
});
