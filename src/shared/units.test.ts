import { expect, test } from 'vitest';
import { roundTo } from './numbers';
import {
  alsoInGrams,
  bcText,
  displayDistance,
  displayPressure,
  displayTemperature,
  displayVelocity,
  displayWind,
  distanceFirst,
  METRES_PER_FOOT,
  measuredVelocityBeside,
  measuredVelocityText,
  rifleLengthText,
  storeDistance,
  storedText,
  storePressure,
  storeTemperature,
  storeWind,
  temperatureText,
  velocityText,
  windText,
} from './units';

test('shows stored values in the chosen unit', () => {
  expect(displayDistance(600, 'yd')).toBe(656.2);
  expect(displayVelocity(2600, 'mps')).toBe(792);
  expect(displayTemperature(24, 'f')).toBe(75.2);
  expect(displayTemperature(-40, 'f')).toBe(-40);
  expect(displayPressure(900, 'inhg')).toBe(26.58);
  expect(displayWind(14, 'mph')).toBe(8.7);
  expect(displayWind(14, 'mps')).toBe(3.9);
});

test('shows the storage unit for any other code, rounded', () => {
  expect(displayDistance(600.06, 'm')).toBe(600.1);
  expect(displayVelocity(2600.4, 'fps')).toBe(2600);
  expect(displayPressure(900.26, '')).toBe(900.3);
  expect(displayWind(14.04, '')).toBe(14);
});

test('stores entered values unrounded', () => {
  expect(storeDistance(100.05, 'yd')).toBeCloseTo(91.48572, 9);
  expect(storeTemperature(212, 'f')).toBe(100);
  expect(storePressure(29.92, 'inhg')).toBeCloseTo(1013.207888, 9);
  expect(storeWind(10, 'mph')).toBeCloseTo(16.0934, 9);
  expect(storeWind(5, 'mps')).toBe(18);
  expect(storeWind(5.123, 'kmh')).toBe(5.123);
});

test('the mean of two readings in metres per second is rounded like any other number', () => {
  const kept = (mps: number) => roundTo(mps / METRES_PER_FOOT, 3);
  const told = (mps: number) => {
    const mean = (kept(mps) + kept(mps + 0.1)) / 2;
    return measuredVelocityText(mean, { velocityUnit: 'mps' });
  };
  expect([834.9, 812.3, 846].map(told)).toEqual(['835\u00a0m/s', '812.4\u00a0m/s', '846.1\u00a0m/s']);
});

test('tells a value in the chosen unit first, and the stored one only where it is another', () => {
  expect(velocityText(2600, { velocityUnit: 'mps' })).toBe('792\u00a0m/s');
  expect(temperatureText(24, { temperatureUnit: 'f' })).toBe('75.2\u00a0°F');
  expect(windText(14, { windUnit: 'kmh' })).toBe('14\u00a0km/h');
  expect(distanceFirst('600 m', 600, { distanceUnit: 'yd' })).toBe('656.2\u00a0yd (600 m)');
  expect(distanceFirst('600 m', 600, { distanceUnit: 'm' })).toBe('600 m');
  expect(distanceFirst('599.8 m', 599.8, { distanceUnit: 'yd' })).toBe('656\u00a0yd (599.8 m)');
  expect(measuredVelocityBeside([2700, 2711.8], { velocityUnit: 'mps' }, ' → ')).toBe(
    ' (823 → 826.6\u00a0m/s)',
  );
  expect(rifleLengthText(610, { distanceUnit: 'yd' })).toBe('24\u00a0in (610\u00a0mm)');
  expect(rifleLengthText([45, 48], { distanceUnit: 'yd' })).toBe('1.8 to 1.9\u00a0in (45 to 48\u00a0mm)');
  expect(rifleLengthText(610, { distanceUnit: 'm' })).toBe('610\u00a0mm');
  expect(measuredVelocityBeside([], { velocityUnit: 'mps' })).toBe('');
  expect(storedText(storePressure(29.92, 'inhg'), 'hPa')).toBe('1013.2 hPa');
  expect(storedText(storeWind(12.5, 'mph'), 'km/h')).toBe('20.1 km/h');
});

test('tells a coefficient with three decimals, and with the fourth that was measured', () => {
  expect([0.3, 0.2613, 0.2599999].map(bcText)).toEqual(['0.300', '0.2613', '0.260']);
});

test.each([
  [43.21, false, ' (2.80 g)'],
  // As anybody may weigh it.
  [42.9, false, ''],
  [42.9, true, ' (2.78 g)'],
  [41.5, true, ''],
])('behind %d gr, whoever loads in grams (%s) reads “%s”', (grains, isInGrams, told) => {
  expect(alsoInGrams(grains, isInGrams).replace('\u00a0', ' ')).toBe(told);
});
