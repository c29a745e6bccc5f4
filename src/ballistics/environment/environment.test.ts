/*
 * Checks how a stored value of whatever shape becomes complete conditions: gaps and unusable
 * values take the default, numeric text becomes a number, and an unknown member such as gusts
 * stays.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment, normalizeEnvironment } from './environment';

const defaults = createDefaultEnvironment();

test.each([
  ['nothing', undefined, defaults],
  ['a list', [1], defaults],
  ['a missing member', { ...defaults, latitudeDeg: undefined }, defaults],
  [
    'values of another kind',
    { temperatureC: { a: 1 }, windFromClock: null, shotAngleDeg: '-5', coriolisEnabled: 'no', gusts: 3 },
    { ...defaults, shotAngleDeg: -5, gusts: 3 },
  ],
  ['the old humidity', { humidityPercent: '40' }, { ...defaults, humidityPercent: '40', humidityPct: 40 }],
  ['a humidity that is none', { humidityPct: 'abc' }, defaults],
  ['the old spin drift switch', { ...defaults, spinDriftEnabled: true }, defaults],
])('%s', (_, stored, environment) => {
  // The strict comparison also fails on a member that is present but undefined, so
  // spinDriftEnabled has to be gone altogether.
  expect(normalizeEnvironment(stored)).toStrictEqual(environment);
});

test('a sound environment comes back itself', () => {
  expect(normalizeEnvironment(defaults)).toBe(defaults);
});
