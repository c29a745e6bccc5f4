import { expect, test } from 'vitest';
import { roundTo } from './numbers';
import { chosenUnit, storedText } from './units';
import { chosenFigure, inChosenUnits, onTargetInChosenUnits, withChosenUnits } from './units-in-text';

const CHANGED = {
  ...{ distanceUnit: 'yd', velocityUnit: 'mps', angularUnit: 'mil' },
  ...{ temperatureUnit: 'c', pressureUnit: 'hpa', windUnit: 'kmh' },
};

test.each([
  ['600 m is preserved.', '656.2\u00a0yd (600 m) is preserved.'],
  ['300 m / 400 m', '328.1\u00a0yd (300 m) / 437.4\u00a0yd (400 m)'],
  ['RMS 10.000 → 1.500 MOA.', 'RMS 2.91 → 0.44\u00a0MIL (10.000 → 1.500 MOA).'],
  ['a group of 0.34 MOA', 'a group of 0.1\u00a0MIL (0.34 MOA)'],
  ['0.28 → 0.01 MOA', '0.08 → 0.003\u00a0MIL (0.28 → 0.01 MOA)'],
  ['2700, 2710.5 fps at 24 °C', '823, 826.2\u00a0m/s (2700, 2710.5 fps) at 24 °C'],
  // What isn't told in a stored unit, or has the chosen one already, stays.
  ['0.25 MOA/CLICK, 5 m/s, 20 mm', '0.25 MOA/CLICK, 5 m/s, 20 mm'],
  ['656.2\u00a0yd (600 m)', '656.2\u00a0yd (600 m)'],
  ['600 m (656.2\u00a0yd)', '600 m (656.2\u00a0yd)'],
  ['66 clicks UP (16.5 MOA)', '66 clicks UP (16.5 MOA)'],
  ['rises by 1.2 fps/°C', 'rises by 0.366\u00a0m/s per\u00a0°C (1.2 fps/°C)'],
  ['profile-9c4 / 2700 fps', 'profile-9c4 / 823\u00a0m/s (2700 fps)'],
  [
    'Target distance (m) must be between 1 and 4000.',
    'Target distance (m) must be between 1 and 4000 (1.1 to 4374.5\u00a0yd).',
  ],
  [
    'Target distance (m) must be between 1 and 4000 (1.1 to 4374.5\u00a0yd).',
    'Target distance (m) must be between 1 and 4000 (1.1 to 4374.5\u00a0yd).',
  ],
  ['Wind speed (km/h) must be between 0 and 250.', 'Wind speed (km/h) must be between 0 and 250.'],
  ['Sight height (mm) must be between 0 and 200.', 'Sight height (mm) must be between 0 and 200.'],
  // Nor do names change: those in quotation marks, and those that the caller gives.
  ['Delete “Match 600 m”? It was 2700 fps.', 'Delete “Match 600 m”? It was 823\u00a0m/s (2700 fps).'],
  ['Long (600 m+) at 600 m', 'Long (600 m+) at 656.2\u00a0yd (600 m)'],
])('a stored text tells the chosen units first: %s', (stored, told) => {
  expect(withChosenUnits(stored, CHANGED, ['Long (600 m+)', '600'])).toBe(told);
});

test.each([
  ['hit 13.7 cm HIGH / 3.2 cm LEFT', 'hit 5.4\u00a0in (13.7 cm) HIGH / 1.3\u00a0in (3.2 cm) LEFT'],
  ['hit 72.03 cm HIGH / 0.61 cm RIGHT', 'hit 28.36\u00a0in (72 cm) HIGH / 0.24\u00a0in (0.6 cm) RIGHT'],
  ['Impact vertical: -25.4 cm', 'Impact vertical: -10\u00a0in (-25.4 cm)'],
  ['Rifle / 6.5 cm 140 gr hit 6.5 cm low', 'Rifle / 6.5 cm 140 gr hit 2.6\u00a0in (6.5 cm) low'],
])('tells in inches where something hit to whoever shoots at yards: %s', (stored, told) => {
  expect(withChosenUnits(stored, CHANGED)).toBe(told);
  const inCm = told.replace(/[\d.-]+\u00a0in \(([^)]+)\)/g, '$1');
  expect(withChosenUnits(stored, { ...CHANGED, distanceUnit: 'm' })).toBe(inCm);
});

test('a wind that is only known about has no tenths in miles', () => {
  const inMiles = { ...CHANGED, windUnit: 'mph' };
  expect(withChosenUnits('of about 12 km/h, beside 12 km/h', inMiles)).toBe(
    'of about 7\u00a0mph (12 km/h), beside 7.5\u00a0mph (12 km/h)',
  );
});

test('a large figure is in the chosen unit, with the stored one as its note', () => {
  expect(chosenFigure('2700 fps', CHANGED)).toEqual({ value: '823\u00a0m/s', note: '2700 fps' });
  expect(chosenFigure('24 °C', CHANGED)).toEqual({ value: '24 °C' });
});

test.each([
  ['The rule allows 25.4 mm.', 'The rule allows 1\u00a0in.'],
  ['CBTO 57.2 mm had groups from 12.7 to 25.4 mm.', 'CBTO 57.2 mm had groups from 0.5 to 1\u00a0in.'],
])('whoever shoots at yards reads of a target: %s', (text, told) => {
  expect(onTargetInChosenUnits(text, CHANGED, ['CBTO 57.2 mm'])).toBe(told);
  expect(onTargetInChosenUnits(text, { ...CHANGED, distanceUnit: 'm' }, ['CBTO 57.2 mm'])).toBe(text);
});

test.each([
  ['°C', { temperatureUnit: 'f' }, -40, 130, 0.1],
  ['hPa', { pressureUnit: 'inhg' }, 18, 32, 0.01],
  ['km/h', { windUnit: 'mph' }, 0, 60, 0.1],
  ['km/h', { windUnit: 'mps' }, 0, 30, 0.1],
  ['fps', { velocityUnit: 'mps' }, 250, 1200, 0.1],
  ['m', { distanceUnit: 'yd' }, 1, 3000, 1],
] as const)(
  'a sentence that tells a value in %s says again what was typed with %j',
  (unit, chosen, from, to, step) => {
    const units = { ...CHANGED, distanceUnit: 'm', velocityUnit: 'fps', ...chosen };
    const { store, name } = chosenUnit(unit, units)!;
    const typed = Array.from({ length: Math.round((to - from) / step) }, (_, i) =>
      roundTo(from + i * step, 2),
    );
    const changed = typed.filter(
      (value) => inChosenUnits(storedText(store(value), unit), units) !== `${value}\u00a0${name}`,
    );
    expect(changed).toEqual([]);
  },
);
