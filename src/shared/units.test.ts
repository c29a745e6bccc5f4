import { expect, test } from 'vitest';
import {
  bcText,
  displayDistance,
  displayPressure,
  displayTemperature,
  displayVelocity,
  displayWind,
  distanceBeside,
  measuredVelocityBeside,
  storeDistance,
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

test('tells a value with its unit, and beside a fixed text only what that doesn’t say', () => {
  expect(velocityText(2600, { velocityUnit: 'mps' })).toBe('792\u00a0m/s');
  expect(temperatureText(24, { temperatureUnit: 'f' })).toBe('75.2\u00a0°F');
  expect(windText(14, { windUnit: 'kmh' })).toBe('14\u00a0km/h');
  expect(distanceBeside(600, { distanceUnit: 'yd' })).toBe(' (656.2\u00a0yd)');
  expect(distanceBeside(600, { distanceUnit: 'm' })).toBe('');
  expect(measuredVelocityBeside([2700, 2711.8], { velocityUnit: 'mps' }, ' → ')).toBe(
    ' (823 → 826.6\u00a0m/s)',
  );
  expect(measuredVelocityBeside([], { velocityUnit: 'mps' })).toBe('');
});

test('tells a coefficient with three decimals, and with the fourth that was measured', () => {
  expect([0.3, 0.2613, 0.2599999].map(bcText)).toEqual(['0.300', '0.2613', '0.260']);
});
