import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { altitudeNote } from './altitude-typed';
import { conditionDoubt } from './condition-doubts';

const { settings, environment, environmentProvenance: provenance } = createDefaultData();

test.each([
  ['2400 m', '756'],
  ['2,400 m', '756'],
  ['7874 ft', '756'],
  ['0.9 bar', undefined],
  ['29.9 in', undefined], // of mercury
  ['757', undefined],
])('%s typed for the pressure: the air there weighs %s hPa', (typed, hpa) => {
  expect(altitudeNote('pressureHpa', typed, settings)?.instead).toBe(hpa);
  expect(altitudeNote('temperatureC', typed, settings)).toBeUndefined();
});

test('an altitude without its unit is known, too, and what was fetched is no slip', () => {
  const doubt = (value: number, from = provenance) =>
    conditionDoubt('pressureHpa', value, settings, { environment, provenance: from })?.message;
  expect(doubt(2400)).toMatch(/Is 2400 your altitude in metres\? The air there usually weighs about 756/);
  const pressureHpa = { ...provenance.fields.pressureHpa, source: 'internet_suggestion' as const };
  const fetched = { ...provenance, fields: { ...provenance.fields, pressureHpa } };
  expect([doubt(480), doubt(480, fetched)]).toEqual([expect.stringContaining('thinner air'), undefined]);
});
