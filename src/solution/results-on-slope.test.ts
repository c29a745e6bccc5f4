import { expect, test } from 'vitest';
import { wholeClicks } from '../ballistics/angles';
import type { Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { elevationsRad } from '../ballistics/slope-wind';
import { fireSolution } from '../calibration/shots/entry/fire';
import { nextClicksText } from '../calibration/shots/entry/next-steps';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { sidedTextOf } from '../ui/form/sides';
import {
  besideResults,
  clicksByResults,
  correctionsOf,
  isForLevelWind,
  signed,
  toldBeside,
} from './beside-clicks';
import { toldClicks } from './told-clicks';

test.each([-30, 30])(
  'at %i degrees, results give a number for each wind, and go on to when the level one was dialled',
  (shotAngleDeg) => {
    const conditions: Partial<Environment> = { windSpeedKmh: 0 };
    const shooter = createShooter({ conditions, trueBcG7: 0.28 });
    for (const distanceM of [600, 700, 800]) shooter.enterResult(shooter.fire(distanceM));
    Object.assign(conditions, { shotAngleDeg, windSpeedKmh: 18, windFromClock: 12 });
    const documentNow = () => ({
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
    });
    const told = () => {
      const { solution } = shooter.calculate(700);
      const misses = learnedMisses(documentNow(), solution);
      // A calculated number for each wind would make four of them.
      const { told: beside } = besideResults(correctionsOf(documentNow(), solution), misses);
      expect(toldBeside('elevation', beside)).toEqual([]);
      expect(toldClicks(documentNow(), solution).elevation).toMatch(/^\d+ UP or \d+ UP or \d+ UP$/);
      return clicksByResults('elevation', misses).map(signed);
    };
    const { solution, ...pair } = shooter.calculate(700);
    const truth = { ...pair.load, bcG7: shooter.trueBcG7 };
    const needed = elevationsRad(calculateBallistics(pair.rifle, truth, solution.inputs.environment)).map(
      (rad) => wholeClicks(rad, solution.inputs),
    );
    const first = told();
    expect(first).toHaveLength(2);
    expect(Math.abs(first[0]! - needed[0]!)).toBeLessThanOrEqual(1);
    expect(Math.abs(first[1]! - needed[1]!)).toBeLessThanOrEqual(1);

    const elevationClicks = first[1]!;
    shooter.take(
      fireSolution(shooter.ledger, {
        ...{ ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' },
        ...{ elevationDial: `${elevationClicks}`, windDial: '0', usedAt: shooter.now() },
        isWindLevel: isForLevelWind(elevationClicks, learnedMisses(documentNow(), solution)),
      }),
    );
    const shot = shooter.ledger.shotEvents.at(-1)!;
    shooter.enterResult(shot, { impactVertical: sidedTextOf('0') });
    expect(told()).toEqual(first);
    expect(nextClicksText(documentNow(), shot.id)).not.toMatch(/By itself/);
  },
);
