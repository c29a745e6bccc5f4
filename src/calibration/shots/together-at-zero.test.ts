import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { createShooter } from '../testing/outing';
import { knownZeroings } from './shown-zeroings';
import { zeroOfLoad } from './zero-of-load';

type Group = readonly [shotCount: number, lowMoa: number];

test.each<[groups: readonly Group[], state: string]>([
  // One shot is no reason to turn a scope that is right, or to forget that it is off.
  [
    [
      [5, 0],
      [1, 0.8],
    ],
    'hits',
  ],
  [
    [
      [5, 0.7],
      [1, 0],
    ],
    'misses',
  ],
  [
    [
      [5, 0.7],
      [1, 0.3],
      [1, 0],
    ],
    'misses',
  ],
  [
    [
      [5, 0.3],
      [5, 0.3],
    ],
    'misses',
  ],
  [[[5, 0.3]], 'hits'],
  // So much is no chance: the scope was turned in between.
  [
    [
      [5, 2],
      [1, 0],
    ],
    'hits',
  ],
  [
    [
      [5, 0],
      [5, 2],
    ],
    'misses',
  ],
])('shots and MOA low at the zero, %j, together are one that %s', (groups, state) => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  for (const [shotCount, lowMoa] of groups) {
    shooter.enterResult(shooter.fire(100), { shotCount: `${shotCount}` }, lowMoa);
  }
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  expect(zeroOfLoad(document, shooter.calculate(400).solution)?.state).toBe(state);
});

test.each([
  ['0.5', '1', 0],
  ['4', '5', 1],
])(
  'a hit after %s cm to the right by %s shots speaks for a scope that was turned: %i',
  (cm, shotCount, count) => {
    const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
    shooter.enterResult(shooter.fire(100), { shotCount, impactHorizontal: `+${cm}`, impactVertical: '+1.6' });
    shooter.enterResult(shooter.fire(100), { shotCount: '2', impactHorizontal: '-0.2', impactVertical: '0' });
    const { rifle, ledger: calibration } = shooter;
    expect(knownZeroings({ ...createDefaultData(), rifles: [rifle], calibration })).toHaveLength(count);
  },
);
