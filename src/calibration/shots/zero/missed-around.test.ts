/*
 * Tests how hits and misses, shot one after another, decide what is asked or said about a rifle's
 * scope: the doubt about a typed far hit, the misses learned for a load, and the sentence on its
 * zero. A simulated shooter fires without wind and enters results that are some angle low. The
 * ledger grows with each of them, so the order of the shots is what sets one case apart from
 * another.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { farHitDoubt, isOffAsBefore } from '../entry/result-doubts';
import { learnedMisses } from '../learned/learned-miss';
import { missedAround } from './missed-around';
import { zeroText } from './zero-texts';

/**
 * Minutes of angle, 60 to a degree: 9 of them are 0.15°, about 26 cm at 100 m and 79 cm at 300 m.
 */
const KNOCKED_MOA = 9;

function createHunter() {
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
  // Built anew at each call, since results entered in between change the ledger that the functions
  // under test read.
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  return {
    shooter,
    document,
    shoot: (distanceM: number, lowMoa = 0) => shooter.enterResult(shooter.fire(distanceM), {}, lowMoa),
    /** Whether so low a hit is asked about when it is typed. */
    isAskedAbout(distanceM: number) {
      // This shot gets no result, so missedAround passes over it, and a later call still finds the
      // last entered result as its nearest.
      const shot = shooter.fire(distanceM);
      const seen = {
        fired: shot.actualInitialDial,
        solved: shot.snapshot.calculation,
        missedAround: missedAround(document(), shot),
      };
      const lowCm = Math.tan((KNOCKED_MOA * Math.PI) / 10800) * distanceM * 100;
      const isAsked = farHitDoubt(lowCm, seen, 'elevationClicks') !== undefined;
      // Exactly one of the two may speak for the same hit: a doubt is due just where the rifle
      // wasn't off like this before.
      expect(isOffAsBefore(lowCm, seen, 'elevationClicks')).toBe(!isAsked);
      return isAsked;
    },
  };
}

test('after a knock was told by one result, others as far off are no slips of the unit, until the rifle hits again', () => {
  const { shoot, isAskedAbout } = createHunter();
  shoot(100);
  expect(isAskedAbout(100)).toBe(true);
  shoot(100, KNOCKED_MOA);
  expect([100, 300, 500].map(isAskedAbout)).toEqual([false, false, false]);
  shoot(100);
  expect(isAskedAbout(300)).toBe(true);
});

test.each([
  [[100, 300, 500]],
  // Nobody has to shoot at the zero to see that the load flies as calculated.
  [[400]],
])(
  'what went well at %j m before a scope was knocked asks for no other clicks than the miss at the zero does',
  (hitAtM) => {
    const { shooter, document, shoot } = createHunter();
    for (const distanceM of hitAtM) shoot(distanceM);
    shoot(100, 3);
    for (const distanceM of [300, 400, 600]) {
      const { solution } = shooter.calculate(distanceM);
      expect(learnedMisses(document(), solution)).toEqual([]);
      expect(zeroText(document(), solution)).toMatch(
        /cm low at 100 m\. It had hit before: the scope may have been knocked, or zeroed otherwise\.$/,
      );
    }
  },
);

test('a load that had missed elsewhere as it misses at the zero hadn’t hit, though one group went as calculated', () => {
  const { shooter, document, shoot } = createHunter();
  // The same 3 MOA low at 200 m and at 100 m make one steady angle, which the hit at 400 m between
  // them doesn't undo.
  shoot(200, 3);
  shoot(400);
  shoot(100, 3);
  expect(zeroText(document(), shooter.calculate(300).solution)).toMatch(/cm low at 100 m\. Zeroed since\?$/);
});

test('a group that is hardly a miss at the zero is none beside one that hit there, and ends nothing that was seen farther away', () => {
  const { shooter, document, shoot } = createHunter();
  shoot(100);
  shoot(500, 2);
  // Less than 2 cm at 100 m: too little beside the hit there to pass for a knock, so the 2 MOA at
  // 500 m stay learned.
  shoot(100, 0.6);
  expect(learnedMisses(document(), shooter.calculate(500).solution)).toMatchObject([
    { isOfOtherZero: false },
  ]);
  expect(zeroText(document(), shooter.calculate(500).solution)).toBe('');
});

test('a miss is no news where the group before it, which passed for a hit, had gone as low', () => {
  const toldAfter = (firstLowMoa: number) => {
    const { shooter, document } = createHunter();
    for (const lowMoa of [firstLowMoa, 0.8]) {
      shooter.enterResult(shooter.fire(100), { shotCount: '3' }, lowMoa);
    }
    return zeroText(document(), shooter.calculate(500).solution);
  };
  // From 0.45 to 0.8 MOA is a step of 0.35, from -0.2 it is 1.0: only the larger one sets two
  // groups of three shots apart.
  expect(toldAfter(0.45)).toMatch(/cm low at 100 m\. Zeroed since\?$/);
  expect(toldAfter(-0.2)).toMatch(/It had hit before/);
});
