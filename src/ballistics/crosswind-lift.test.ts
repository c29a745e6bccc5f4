import { expect, test } from 'vitest';
import { RADIANS_PER_MOA } from './angles';
import { missedBesideLiftRad } from './crosswind-lift';
import { createDefaultEnvironment } from './environment/environment';
import { calculateBallistics } from './firing-solution';
import { missingAtZero } from './missing-at-zero';
import { exampleLoad, exampleRifle } from './testing/firing-solution-examples';

const shotIn = (windFromClock: number, twistDirection: 'left' | 'right' = 'right') => {
  const environment = {
    ...createDefaultEnvironment(),
    targetDistanceM: 100,
    windSpeedKmh: 30,
    windFromClock,
  };
  const calculation = calculateBallistics(exampleRifle, exampleLoad, environment);
  return {
    snapshot: { calculation, rifle: { twistDirection } },
    actualInitialDial: { elevationClicks: 0, windClicks: 0 },
  };
};

// Wind from the right lifts a bullet that turns to the right, and 30 km/h do so by about 0.7 MOA.
test.each([
  [3, 'right', [0, 0.6]],
  [9, 'right', [0.6, 0]],
  [3, 'left', [0.6, 0]],
  [12, 'right', [0.6, 0.6]],
] as const)(
  'in wind from %d o’clock, a %s twist leaves of 0.6 MOA high and low: %j',
  (windFromClock, twistDirection, leftMoa) => {
    const shot = shotIn(windFromClock, twistDirection);
    const left = [-0.6, 0.6].map((moa) => Math.abs(missedBesideLiftRad(shot, moa * RADIANS_PER_MOA)));
    expect(left.map((rad) => rad / RADIANS_PER_MOA)).toEqual(leftMoa.map((moa) => expect.closeTo(moa)));
  },
);

test('a scope is zeroed by the whole miss, or left alone where the crosswind explains it', () => {
  const clicksFor = (highMoa: number) => {
    const shot = shotIn(3);
    const { elevationRadSigned: elevation, windageRadSigned: wind } = shot.snapshot.calculation;
    return missingAtZero(shot, { elevation: elevation - highMoa * RADIANS_PER_MOA, wind })?.elevation;
  };
  expect([1, 2].map(clicksFor)).toEqual([0, -8]);
});
