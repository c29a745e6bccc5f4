/*
 * Checks when slipSinceLast doubts a typed pressure because it lies far from that of the last
 * clicks, and how the message words the gap in height.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createDefaultData } from '../document/defaults';
import { nowIso } from '../shared/times';
import { slipSinceLast } from './condition-slips';

test('air is compared with that of the last clicks, unless nobody had measured that', () => {
  const { settings } = createDefaultData();
  const doubtAfter = (pressureHpa: number, units = {}) => {
    const environment = { ...createDefaultEnvironment(), pressureHpa };
    // Dated now, so the clicks count as recent: 1022 against 901 is 121 hPa apart, beyond the 60
    // allowed.
    const last = { calculatedAt: nowIso(), inputs: { environment } } as BallisticSolution;
    return slipSinceLast('pressureHpa', 1022, { ...settings, ...units }, last)?.message;
  };
  expect(doubtAfter(901)).toMatch(/far from the 901.hPa of your last clicks, as if you stood 1100.m lower/);
  // Feet are rounded from the exact height: 1100 m, already rounded, would give 3600.
  expect(doubtAfter(901, { distanceUnit: 'yd' })).toMatch(/as if you stood 3500.ft lower/);
  expect(doubtAfter(createDefaultEnvironment().pressureHpa)).toBeUndefined();
});
