import { expect, test } from 'vitest';
import {
  displayDistance,
  displayPressure,
  displayTemperature,
  displayVelocity,
  displayWind,
  storeDistance,
  storePressure,
  storeTemperature,
  storeWind,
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
