/*
 * Shoots groups in wind from the right and from the left, and checks which elevation clicks they
 * ask for and when a wind counts as unseen. createShooterInWind keeps one conditions object that
 * each calculation changes before it solves, so every call names its own wind. Impacts are worked
 * out from TRUE, while the dial and the solution come from the load the shooter believes in. What
 * learnedMisses and unseenWind answer therefore depends on which groups were shot before.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { createShooter, impactCm } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { learnedMisses, unseenWind } from './learned-miss';

const CLICK_RAD = 0.0001;
const CLICK = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const BELIEVED = { ...exampleLoad, muzzleVelocityFps: 2625, bcG7: 0.243 };
/**
 * It is 46 fps slower and loses speed sooner than believed, so the believed clicks hit low.
 */
const TRUE = { ...BELIEVED, muzzleVelocityFps: 2579, bcG7: 0.236 };

type Wind = readonly [fromClock: 3 | 9, speedKmh: number];

/** Her load is slower than she believes, and no crosswind lifts it. */
function createShooterInWind(distanceM: number, load = BELIEVED) {
  const conditions: Partial<Environment> = { temperatureC: 2, pressureHpa: 1008, windSpeedKmh: 0 };
  const shooter = createShooter({ load, conditions });
  shooter.rifle = { ...exampleRifle, ...CLICK };
  const hit = { impactVertical: '0', impactHorizontal: '0', shotCount: '3' };
  // A calm group on the aim at 100 m comes first, so the misses farther out don't look like those
  // of a scope that is off.
  shooter.enterResult(shooter.fire(100), hit);

  const solveIn = ([windFromClock, windSpeedKmh]: Wind, atM = distanceM) => {
    Object.assign(conditions, { windFromClock, windSpeedKmh });
    return shooter.calculate(atM);
  };
  const documentOf = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  return {
    // The clicks for the true load in still air, as no crosswind lifts this bullet. Asking for
    // them leaves the conditions calm until the next call sets a wind.
    right: () =>
      calculateBallistics(shooter.rifle, TRUE, solveIn([3, 0]).solution.inputs.environment).elevationClicks,
    /** Between which clicks her results ask for, beside the solution; null where they ask for none. */
    askedIn(wind: Wind) {
      const { solution } = solveIn(wind);
      const miss = learnedMisses(documentOf(), solution).find(({ turret }) => turret === 'elevation');
      return miss?.neededClicks ?? null;
    },
    /** What stands beside the clicks for that wind, at whichever distance. */
    toldIn: (wind: Wind, atM = distanceM) => unseenWind(documentOf(), solveIn(wind, atM).solution),
    shoot(wind: Wind, dialled: number, atM = distanceM) {
      const { solution, ...pair } = solveIn(wind, atM);
      const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
      const dials = { elevationDial: `${dialled}`, windDial: `${solution.windClicks}` };
      shooter.take(fireSolution(shooter.ledger, { ...fired, ...dials, usedAt: shooter.now() }));
      // One click is 0.0001 rad, or 7 cm at 700 m, so dialling 76 instead of 72 puts the group 28
      // cm higher.
      const highCm = impactCm(dialled * CLICK_RAD, TRUE, solution.inputs.environment, shooter.rifle);
      // toFixed brings its own minus, so a sign is added just for hits that are not low.
      const impactVertical = `${highCm < 0 ? '' : '+'}${highCm.toFixed(0)}`;
      shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { ...hit, impactVertical });
    },
  };
}

test.each<[distanceM: number, fromRight: Wind, fromLeft: Wind, dialled: readonly number[]]>([
  [700, [3, 24], [9, 24], [76, 72, 72, 72]],
  [600, [3, 20], [9, 20], [56, 59, 54, 54]],
  [500, [3, 18], [9, 25], [39, 44, 39, 39]],
])(
  'at %d m, what a group showed in a wind is asked for there again after others in wind from the other side',
  (distanceM, fromRight, fromLeft, dialled) => {
    const { right, askedIn, shoot } = createShooterInWind(distanceM);
    const expectRight = (asked: readonly number[] | null) => {
      // Asking for nothing is a failure here: null turns into NaN, which is never within one
      // click.
      for (const clicks of asked ?? [Number.NaN]) expect(Math.abs(clicks - right())).toBeLessThanOrEqual(1);
    };
    for (const [index, clicks] of dialled.entries()) {
      // The groups take turns, beginning with wind from the right, so from the second on both
      // sides have been seen.
      const [wind, other] = index % 2 === 0 ? [fromRight, fromLeft] : [fromLeft, fromRight];
      shoot(wind, clicks);
      expectRight(askedIn(wind));
      // Groups from both sides tell that no wind lifts this bullet.
      if (index > 0) expectRight(askedIn(other));
    }
    expectRight(askedIn([3, 0]));
  },
);

// The believed load is the true one here, so nothing but the wind is left to tell of.
test('as long as all groups were shot in wind from one side, clicks for the other say at every distance how far off they may be', () => {
  const { right, toldIn, shoot } = createShooterInWind(600, TRUE);
  const [fromRight, fromLeft]: Wind[] = [
    [3, 25],
    [9, 25],
  ];
  // right() is worked out before shoot begins, so the calm it leaves behind is replaced by this
  // wind.
  shoot(fromRight!, right());
  for (const distanceM of [400, 600, 750]) {
    expect(toldIn(fromRight!, distanceM)).toBe('');
    // Wind from the right lifts a bullet that turns to the right.
    expect(toldIn(fromLeft!, distanceM)).toBe(
      'You have shot no group in wind like this: hits may go up to 4 clicks lower. Dial nothing for that until a group shows it.',
    );
  }
  // A weaker wind from a side that was seen is not new either.
  expect(toldIn([3, 18])).toBe('');
  shoot(fromLeft!, right());
  // Both groups were shot at 600 m, yet they settle it for 400 m as well: the side counts, not the
  // distance.
  for (const wind of [fromLeft!, fromRight!]) expect(toldIn(wind, 400)).toBe('');
});

test('a wind that a group was shot in at the zero is none that nobody has seen', () => {
  const { right, toldIn, shoot } = createShooterInWind(600, TRUE);
  shoot([3, 25], right());
  expect(toldIn([9, 20])).not.toBe('');
  // This one is shot at 100 m with nothing dialled, and it still counts for a wind of 20 km/h at
  // 600 m.
  shoot([9, 25], 0, 100);
  expect(toldIn([9, 20])).toBe('');
});
