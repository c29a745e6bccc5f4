/*
 * Holds two readings of a note apart: a strict one, where a negation cancels a sign in the same
 * part, and a lenient one, which is false only if nothing but words of use and whole numbers is
 * found.
 */
import { expect, test } from 'vitest';
import { mayTellOfPressure, tellsOfPressure } from './pressure-signs';

// "But", or a point before a capital, ends the reach of a "No".
test.each([
  'prim. flat, bolt sticky!',
  'flattened primers, high pressure',
  '45 is too hot, bolt sticky. max 44,5',
  'No flat primers, but the bolt lift was heavy',
  'No swipes. Sticky bolt',
  'Verschluss klemmt',
  'Zündhütchen platt, sonst gut',
  'stywe grendel, grendel styf',
])('“%s” tells of too much pressure', (note) => {
  expect(tellsOfPressure(note)).toBe(true);
});

test.each([
  'no pressure signs',
  'Pressure signs: none',
  'primers not flat, bolt fine',
  'keine Druckanzeichen',
  'Air pressure 1013 hPa, flat light',
  'Heavy bullet, hard to seat',
  'feb 23, for the club match',
])('“%s” does not', (note) => {
  expect(tellsOfPressure(note)).toBe(false);
});

// "42.4" keeps its note in doubt because of the point, while a plain 10 is dropped. "No pressure
// signs" is true here, though the strict reading denies it.
test.each([
  ['given to Petr: 10', false],
  ['Long range / 140 match', false],
  ['shoots well', false],
  ['shoots well, závěr šel ztuha', true],
  ['given to Petr: 10 | seated longer', true],
  ['for the match, 42.4', true],
  ['no pressure signs', true],
  ['loaded to Max', true],
  ['46 !!', true],
])('“%s” may tell of pressure: %s', (note, may) => {
  expect(mayTellOfPressure(note)).toBe(may);
});
