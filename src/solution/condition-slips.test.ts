import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createDefaultData } from '../document/defaults';
import { nowIso } from '../shared/times';
import { slipSinceLast } from './condition-slips';

test('air is compared with that of the last clicks, unless nobody had measured that', () => {
  const { settings } = createDefaultData();
  const doubtAfter = (pressureHpa: number) => {
    const environment = { ...createDefaultEnvironment(), pressureHpa };
    const last = { calculatedAt: nowIso(), inputs: { environment } } as BallisticSolution;
    return slipSinceLast('pressureHpa', 1022, settings, last)?.message;
  };
  expect(doubtAfter(901)).toMatch(/far from the 901.hPa of your last clicks/);
  expect(doubtAfter(createDefaultEnvironment().pressureHpa)).toBeUndefined();
});
