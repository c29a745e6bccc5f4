/*
 * Checks how several groups at the zero are judged together. The first table asks zeroOfLoad
 * whether a load hits or misses after them, and the second counts the turned scopes that
 * knownZeroings concludes from a miss and a hit after it. The last test follows two groups through
 * the texts before saving, after saving, on the photo and for the load, which have to agree on the
 * clicks. Wind is set to 0 throughout, so that it adds no miss to the entered ones.
 */
import { expect, test } from 'vitest';
import { howToZero } from '../../../ballistics/missing-at-zero';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { besideEarlierAtZero, savedAtZero } from './said-by-result';
import { knownZeroings } from './shown-zeroings';
import { zeroOfLoad } from './zero-of-load';

type Group = readonly [shotCount: number, lowMoa: number];

// By shot count, 5 shots at 0 and 1 at 0.8 average 0.13 MOA low, while 5 at 0.7 and 1 at 0 still
// average 0.58. Two groups at 0.3 average the same as one of them, yet only the ten shots are held
// to miss: the more shots, the less likely it is that such an offset is chance.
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
  // Whoever was told to turn the scope by a click has done so.
  [
    [
      [10, 0.35],
      [5, 0],
    ],
    'hits',
  ],
  [
    [
      [10, 0.35],
      [5, 0.25],
    ],
    'misses',
  ],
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
  // The solution is for 400 m, but the state asked for is that of the zero, whatever distance is
  // calculated.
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

test('whoever is told how to zero the scope reads the same clicks everywhere, after each of several groups', () => {
  // A click of 0.1 mil moves the impact by 1 cm at 100 m, so the centimetres entered below can be
  // read as clicks.
  const mil = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, ...mil };
  const shoot = (impactVertical: string, impactHorizontal: string) => {
    const shot = shooter.fire(100);
    // This has to be asked before the result is entered: once the group is saved it is itself the
    // last one, and the text is empty.
    const before = besideEarlierAtZero(shooter.ledger, [], shot);
    const entries = { shotCount: '5', impactVertical, impactHorizontal };
    const { notice } = shooter.enterResult(shot, entries);
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    const zero = zeroOfLoad(document, shooter.calculate(400).solution);
    const asked = zero?.state === 'misses' ? howToZero(zero.result.missingClicks) : '';
    const onPhoto = howToZero(savedAtZero(calibration, [], shot)!);
    return { before, saved: notice?.message ?? '', onPhoto, asked };
  };
  const first = shoot('+0.5', '0');
  // Half a click high asks for no turn, and with no earlier group there is nothing to wait for
  // either.
  expect([first.before, first.onPhoto, first.asked]).toEqual(['', '', '']);
  // Alone, this group would round to 2 clicks down and 1 to the left. Together with the first, the
  // ten shots average 1.15 cm high and 0.36 cm right, which leaves 1 click down.
  const { before, saved, onPhoto, asked } = shoot('+1.8', '+0.72');
  expect(before).toMatch(/^Dial nothing by it yet/);
  expect(asked).toMatch(/^To zero the scope with this load, by your last 10 shots there, turn it to 1.DOWN/);
  // The notice may say more around the clicks, so it only has to contain them, while the photo has
  // to give the very same text.
  expect(saved).toContain(asked);
  expect(onPhoto).toBe(asked);
});
