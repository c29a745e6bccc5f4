import { expect, test } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import type { Correction, ToldMiss } from './beside-clicks';
import { holdByResults, reticleHold } from './reticle-hold';

const MIL_TURRET = { clickUnit: 'mil', clickValue: 0.1 } as const;
const MOA_TURRET = { clickUnit: 'moa', clickValue: 0.25 } as const;
const drift: Correction = { turret: 'wind', why: 'spin drift', clicks: 2, direction: 'LEFT' };
const right: Correction = { turret: 'wind', why: 'open miss at the zero', clicks: 3, direction: 'LEFT' };
const levelWind: Correction = { turret: 'elevation', why: 'level wind', clicks: 60, direction: 'UP' };
const low: Correction = { turret: 'elevation', why: 'open miss at the zero', clicks: 4, direction: 'UP' };

test.each([
  ['6.4 MIL up · 0.3 MIL right', MIL_TURRET, 'moa', 3, []],
  ['16 MOA up · 0.8 MOA right', MOA_TURRET, 'moa', 3, []],
  ['6.4 MIL up', MIL_TURRET, 'mil', 0, []],
  // Above such turrets there may be a reticle with dots in MIL.
  ['16 MOA (4.7 MIL) up', MOA_TURRET, 'mil', 0, []],
  // What is surely added is in it; of what only the shooter knows, both answers are told.
  ['6.4 MIL up · 0.1 MIL right', MIL_TURRET, 'moa', 3, [drift]],
  ['6.4 MIL up · 0.2 MIL left', MIL_TURRET, 'moa', 0, [drift]],
  ['6.4 MIL up · 1 MIL right (if not zeroed since: 0.7 MIL right)', MIL_TURRET, 'moa', 12, [right, drift]],
  ['6.4 MIL up (in level wind: 6 MIL up)', MIL_TURRET, 'moa', 0, [levelWind]],
  ['6.4 MIL up (if not zeroed since: 6.8 MIL up)', MIL_TURRET, 'moa', 0, [low]],
] as const)('to hold: %s', (hold, turret, angularUnit, windClicks, corrections) => {
  const solution = {
    inputs: turret,
    elevationClicks: 64,
    elevationDirection: 'UP',
    elevationRadSigned: 64 * clickRadians(turret),
    windClicks,
    windDirection: windClicks === 0 ? 'CENTER' : 'RIGHT',
    windageRadSigned: windClicks * clickRadians(turret),
  } as unknown as BallisticSolution;
  expect(reticleHold(solution, corrections, { angularUnit }).replaceAll('\u00a0', ' ')).toBe(hold);
});

test('a turret of tenths reads what is held, also where half a click decides', () => {
  const rifle = { ...exampleRifle, ...MIL_TURRET, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
  // 63.497 clicks.
  const air = { temperatureC: 0, windSpeedKmh: 9, windFromClock: 6, targetDistanceM: 750 };
  const solution = calculateBallistics(rifle, exampleLoad, { ...createDefaultEnvironment(), ...air });
  expect(solution.elevationRadSigned / clickRadians(MIL_TURRET)).toBeCloseTo(63.497, 2);
  expect(reticleHold(solution, [], { angularUnit: 'mil' })).toBe(
    `${solution.elevationClicks / 10}\u00a0MIL\u00a0up`,
  );
});

test.each([0.25, 1])('the angle itself is held, whatever a click of %d MOA makes of it', (clickValue) => {
  const solution = {
    inputs: { clickUnit: 'moa', clickValue },
    elevationRadSigned: 5.63 * RADIANS_PER_MOA,
    windageRadSigned: 1.42 * RADIANS_PER_MOA,
  } as unknown as BallisticSolution;
  const held = (corrections: readonly Correction[], angularUnit: 'moa' | 'mil' = 'moa') =>
    reticleHold(solution, corrections, { angularUnit }).replaceAll('\u00a0', ' ');
  expect(held([])).toBe('5.6 MOA up · 1.4 MOA right');
  expect(held([], 'mil')).toBe('5.6 MOA (1.6 MIL) up · 1.4 MOA (0.4 MIL) right');
  expect(held([{ ...drift, clicks: 1, exactClicks: -0.93 / clickValue }])).toBe('5.6 MOA up · 0.5 MOA right');
  expect(held([{ ...drift, clicks: 1, exactClicks: -1.41 / clickValue }])).toBe('5.6 MOA up');
});

const ASKED_UP = { turret: 'elevation', neededClicks: [76, 76] } as const;
const ASKED_RIGHT = { turret: 'wind', side: 'right', neededClicks: [0, 2] } as const;

test.each<[string | null, readonly ToldMiss[], Correction[]?]>([
  [null, []],
  ['6.4 MIL up (if not zeroed since: 6.8 MIL up) · 0.2 MIL right', [ASKED_RIGHT], [low]],
  ['7.6 MIL up (unless zeroed since) · 0.3 MIL right', [ASKED_UP], [low]],
  ['7.6 MIL up · 0.3 MIL right', [ASKED_UP]],
  // No more than is surely asked for.
  ['7.6 MIL up · 0.3 MIL right', [{ turret: 'elevation', side: 'low', neededClicks: [76, 78] }]],
  ['6.4 MIL up · 0.2 MIL right', [ASKED_RIGHT]],
  [null, [{ turret: 'elevation', neededClicks: [76, 78], isUnconfirmed: true }]],
  // The calculated hold would stand there otherwise.
  [
    '',
    [
      { turret: 'elevation', neededClicks: [0, 0] },
      { turret: 'wind', neededClicks: [0, 0] },
    ],
  ],
])('to hold by results: %j', (hold, misses, corrections = []) => {
  const solution = {
    inputs: MIL_TURRET,
    elevationRadSigned: 64 * clickRadians(MIL_TURRET),
    windageRadSigned: 3 * clickRadians(MIL_TURRET),
  } as unknown as BallisticSolution;
  const held = holdByResults(solution, corrections, misses, { angularUnit: 'mil' });
  expect(held?.replaceAll('\u00a0', ' ') ?? null).toBe(hold);
});
