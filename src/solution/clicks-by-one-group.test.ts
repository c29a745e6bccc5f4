/*
 * Checks when a single group may change clicks and when it has to wait for a second one. An outing
 * wraps one shooter with a rifle in tenths of a mil: shoot enters groups of five, addedAt reads
 * the clicks added to the calculation, and besideAt reads what is shown as unconfirmed. Since
 * results stay with the outing, tests create a new one wherever groups must not count together.
 */
import { expect, test } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import { calculateBallistics } from '../ballistics/firing-solution';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { sidedTextOf } from '../ui/form/sides';
import { dialledUp } from './testing/dialled';

const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;

function createOuting(isZeroSeen = false) {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, ...TENTHS, zeroDistanceM: 200 };
  const shoot = (distanceM: number, highCm: number) =>
    shooter.enterResult(shooter.fire(distanceM), {
      impactVertical: sidedTextOf(highCm.toFixed(1)),
      shotCount: '5',
    });
  if (isZeroSeen) shoot(200, 0);
  return {
    shooter,
    shoot,
    /** How many clicks more than calculated the page has its reader dial. */
    addedAt(distanceM: number) {
      const { solution } = shooter.calculate(distanceM);
      return dialledUp(shooter, solution) - solution.elevationClicks;
    },
    /** What stands beside them, as such clicks. */
    besideAt(distanceM: number) {
      const { rifle, load, ledger: calibration } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
      const { solution } = shooter.calculate(distanceM);
      // A confirmed miss gives false instead of a number, so a comparison with a list of numbers
      // also proves that each miss is still unconfirmed.
      return learnedMisses(document, solution).map(
        ({ neededClicks, isUnconfirmed }) => isUnconfirmed && neededClicks![0] - solution.elevationClicks,
      );
    },
  };
}

test.each([
  [400, 10, false],
  [400, 10, true],
  [400, 15, false],
  [600, -20, false],
])(
  'one group at %i m that is %i clicks high, as by a dial that was mistyped, changes no clicks until another one agrees; a hit at the zero before: %s',
  (distanceM, highClicks, isZeroSeen) => {
    const { shoot, addedAt, besideAt } = createOuting(isZeroSeen);
    // A click of 0.1 mil is 1 cm per 100 m, so 10 clicks at 400 m are 40 cm.
    const highCm = (highClicks * distanceM) / 100;
    shoot(distanceM, highCm);
    for (const nextM of [300, 400, 600])
      expect(Math.abs(addedAt(nextM)), `${nextM} m`).toBeLessThanOrEqual(1);
    // The sign turns round: a group that is 10 clicks high needs 10 clicks fewer.
    expect(besideAt(distanceM)).toEqual([-highClicks]);
    // The same number again would be taken for the same group.
    shoot(distanceM, highCm + 1);
    expect(Math.abs(addedAt(distanceM) + highClicks)).toBeLessThanOrEqual(1);
  },
);

test.each([
  ['a load 5 % slower than its box says', 0.95, 0],
  ['a load 5 % faster', 1.05, 0],
  ['a zero 1 MOA low', 1, 1],
  ['a zero 1 MOA high', 1, -1],
])('one group that %s explains gives its clicks at once', (_, faster, lowMoa) => {
  for (const distanceM of [300, 400, 600, 800]) {
    const { shooter, shoot, addedAt } = createOuting();
    const { rifle, load } = shooter;
    const { elevationRadSigned, elevationClicks, inputs } = shooter.calculate(distanceM).solution;
    const truth = { ...load, muzzleVelocityFps: faster * load.muzzleVelocityFps };
    const needed = calculateBallistics(rifle, truth, inputs.environment).elevationRadSigned;
    // Both kinds of cause end up in one angle. A row uses either the velocity or the zero, and the
    // other adds nothing.
    const lowRad = needed - elevationRadSigned + lowMoa * RADIANS_PER_MOA;
    shoot(distanceM, -Math.tan(lowRad) * distanceM * 100);
    // The exact need in clicks less the rounded calculation: if 52.4 are needed and 50 calculated,
    // 2.4 are lacking, and 2 added clicks are off by 0.4.
    const lacked = (elevationRadSigned + lowRad) / clickRadians(inputs) - elevationClicks;
    expect(Math.abs(addedAt(distanceM) - lacked), `${distanceM} m`).toBeLessThanOrEqual(1.1);
  }
});

test('a centimetre more on the target makes no leap from a group that is believed to one that is not', () => {
  let before = 0;
  for (let highCm = 0; highCm <= 60; highCm++) {
    // A new outing for each height, or the groups before would confirm this one. One centimetre at
    // 400 m is a quarter of a click, so a change of more than one click would be a leap.
    const { shoot, addedAt } = createOuting();
    shoot(400, highCm);
    const added = addedAt(400);
    expect(Math.abs(added - before), `${highCm} cm`).toBeLessThanOrEqual(1);
    before = added;
  }
  // At 60 cm, 15 clicks high, the group is no longer believed, so the added clicks must have come
  // back to none.
  expect(before).toBe(0);
});
