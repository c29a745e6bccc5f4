/*
 * Plays a shooter whose rifle hits at four distances and then starts to miss, and checks when the
 * misses are put down to the zero. createCompetitor enters those first hits and hands out three
 * closures over one shooter, so each shot changes what the later calls see. shoot returns the
 * advice shown after a result, askedOf the doubt raised while one is typed, and addedAt the clicks
 * that the results add at some distance. The tests set a miss of one constant angle against a
 * growing one, a single gust and small drifts to one side.
 */
import { expect, test } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { nextSteps } from '../entry/next-steps';
import { strayHitDoubt } from '../entry/result-doubts';
import { byOthers } from './by-others';
import { learnedMisses } from './learned-miss';
import { onOneSide } from './one-side';
import { leastToDial, resultsFor } from './told-miss';

/**
 * Both are angles, so the same value is a larger miss in centimetres farther away. Negative values
 * mean high and left, and what is left out counts as 0.
 */
interface Off {
  lowMoa?: number;
  rightMoa?: number;
}

/** A competitor who had hit everywhere in calm air. */
function createCompetitor() {
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
  // A function and not a value: it has to pick up the ledger as it stands at each call.
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  /** What she reads at the firing line. */
  function shoot(distanceM: number, shotCount: string, { lowMoa = 0, rightMoa = 0 }: Off): string {
    const shot = shooter.fire(distanceM);
    const { calculation, rifle } = shot.snapshot;
    // The sign is turned to get the drift itself. It is part of the entered impact, so a rightMoa
    // of 0 is a hit as the bullet flies, not one at the exact centre. With 3 MOA at 400 m, about
    // 34.9 cm are added to the drift.
    const driftRad = -againstSpinDriftRad(calculation, rifle.twistDirection);
    const rightCm = Math.tan(rightMoa * RADIANS_PER_MOA + driftRad) * distanceM * 100;
    const impactHorizontal = sidedTextOf(rightCm.toFixed(1));
    shooter.enterResult(shot, { shotCount, impactHorizontal }, lowMoa);
    const observation = shooter.ledger.dopeObservations.at(-1)!;
    return nextSteps(document(), { shot, observation, isTurretTest: false, toDo: '' }, undefined).join(' ');
  }
  for (const distanceM of [100, 400, 600, 800]) shoot(distanceM, '5', {});
  return {
    shoot,
    /** What she is asked when she enters how high that one shot went. */
    askedOf(distanceM: number, highCm: number) {
      // No result is entered for this shot. The doubt is worked out from the typed height alone,
      // beside what the other results foretell.
      const { actualInitialDial: fired, snapshot } = shooter.fire(distanceM);
      const shot = shooter.ledger.shotEvents.at(-1)!;
      const expected = byOthers(document(), shot)?.centred;
      return strayHitDoubt(highCm, { fired, solved: snapshot.calculation, expected, shotCount: '1' })
        ?.message;
    },
    /** How many clicks more than calculated the page has her dial, up and right being positive. */
    addedAt(distanceM: number, turret: 'elevation' | 'wind') {
      const { solution } = shooter.calculate(distanceM);
      const miss = learnedMisses(document(), solution).find((each) => each.turret === turret);
      // A miss without known clicks, or one still unconfirmed, counts as nothing added.
      if (!miss?.neededClicks || miss.isUnconfirmed) return 0;
      const asked = leastToDial(miss.neededClicks, miss.side);
      return turret === 'elevation' ? asked - solution.elevationClicks : asked;
    },
  };
}

// With clicks of a quarter MOA, 2 MOA low are 8 clicks more and 3 MOA high 12 fewer. Sideways the
// sign turns round: 3 MOA right need 12 clicks left, hence -12.
test.each<[off: Off, turret: 'elevation' | 'wind', more: number, told: RegExp]>([
  [
    { lowMoa: 2 },
    'elevation',
    8,
    /^The same miss at 3 distances, about 8 clicks low: check the zero at 100 m\. Next at 800 m: 10\d UP\./,
  ],
  [
    { lowMoa: -3 },
    'elevation',
    -12,
    /^The same miss at 3 distances, about 1[12] clicks high: check the zero/,
  ],
  [{ rightMoa: 3 }, 'wind', -12, /^The same miss at 3 distances, about 1[0-2] clicks right: check the zero/],
  [
    { lowMoa: 3, rightMoa: -3 },
    'wind',
    12,
    /^The same miss at 3 distances, about 1[12] clicks low and 1[12] left: /,
  ],
])(
  'a shot at each of three distances, all off by %o, leads to the zero, and changes the clicks everywhere',
  (off, turret, more, told) => {
    const { shoot, addedAt } = createCompetitor();
    for (const distanceM of [400, 600]) shoot(distanceM, '1', off);
    // Two single shots at two distances must not change any clicks yet; the third distance settles
    // it.
    expect(addedAt(500, turret)).toBe(0);
    expect(shoot(800, '1', off)).toMatch(told);
    // None of these distances has had a shot that was off, so the clicks there can come only from
    // a miss carried over as an angle.
    for (const distanceM of [300, 500, 700]) {
      expect(Math.abs(addedAt(distanceM, turret) - more), `at ${distanceM} m`).toBeLessThanOrEqual(2);
    }
  },
);

test('misses that grow with the distance are not called the same one', () => {
  const { shoot } = createCompetitor();
  const told = [0.75, 1.5, 2.25].map((lowMoa, index) => shoot(300 + 100 * index, '8', { lowMoa }));
  expect(told.join()).not.toMatch(/same miss/);
});

test('a miss that the last shots foretell is asked about no more', () => {
  const { shoot, askedOf } = createCompetitor();
  // 3 MOA at 500 m are about 43.6 cm. So 44 cm low is a surprise at first, and just what is
  // expected after three shots that went 3 MOA low. The same distance high stays a surprise.
  expect(askedOf(500, -44)).toMatch(/Is it correct\?$/);
  for (const distanceM of [400, 600, 800]) shoot(distanceM, '1', { lowMoa: 3 });
  expect(askedOf(500, -44)).toBeUndefined();
  expect(askedOf(500, 44)).toMatch(/Is it correct\?$/);
});

test('a group that a gust sends aside is no miss at every distance', () => {
  const { shoot, addedAt } = createCompetitor();
  expect(shoot(600, '5', { rightMoa: 2 })).not.toMatch(/zero/);
  expect(addedAt(300, 'wind')).toBe(0);
});

test('groups that all go a little to one side are no chance together, and are settled at the zero', () => {
  const { shoot } = createCompetitor();
  // 0.4 MOA are only about 3.5 cm at 300 m and 5.8 cm at 500 m. One such group proves nothing, but
  // the fourth on the same side does.
  const told = [300, 500, 400, 300].map((distanceM) => shoot(distanceM, '5', { rightMoa: -0.4 }));
  expect(told[0]).toMatch(/so little may be chance\.$/);
  expect(told[3]).toBe(
    'Your last 4 results all went a little left: wind does that, or the zero. A group at 100 m in calm air tells.',
  );
});

test('what hit the middle went to no side, though the turret was dialled a little less than the wind asks for', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 10.8, windFromClock: 9 } });
  const mil = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
  shooter.rifle = { ...shooter.rifle, ...mil };
  for (const distanceM of [600, 730, 500, 600]) {
    const { windageRadSigned } = shooter.calculate(distanceM).solution;
    // Truncated and not rounded, so the dial stays up to one click short of the wind: 4.7 becomes
    // 4. The impacts are still entered as dead centre.
    const windDial = `${Math.trunc(windageRadSigned / clickRadians(mil))}`;
    const shot = shooter.fire(distanceM, undefined, windDial);
    shooter.enterResult(shot, { impactVertical: '0', impactHorizontal: '0', shotCount: '3' });
  }
  const { solution } = shooter.calculate(600);
  expect(onOneSide(resultsFor(shooter.ledger, solution, shooter.load, ''), 0)).toBeUndefined();
});
