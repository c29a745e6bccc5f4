/*
 * Checks which remarks about a shot count as possibly telling of its powder, with or without a
 * number in them.
 */
import { expect, test } from 'vitest';
import { mayTellOfPowder } from './about-powder';

// Wind speeds and counts of shots must stay false, while a bare "2.85" is enough for true.
test.each([
  ['windy, 5 m/s from the left, then 12 km/h', false],
  ['one flyer, two low', false],
  ['hot barrel after 10 shots', false],
  ['3 of 5 hit, mirage', false],
  ['bullet drop was more than I thought', false],
  ['41,9 this time', true],
  ['2.85', true],
  ['full scoop', true],
  ['volle schep', true],
  ['hot load', true],
  ['wrong jar', true],
  ['used Varget', true],
  ['half a grain more', true],
  ['went a bit over', true],
])('what is written of a shot may be about its powder: “%s”', (words, isSo) =>
  expect(mayTellOfPowder(words)).toBe(isSo),
);
