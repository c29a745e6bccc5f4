/*
 * Shoots groups moved by a breeze that the shooter never enters, and checks after each of them
 * that no wind clicks are asked for and that the breeze is named as the reason. One conditions
 * object is shared by all calculations, so each question sets its own wind before it is solved.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { learnedMisses, quietMiss } from './learned-miss';
import { askedRad } from './read-sideways';

const CLICK = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const CALM = { windSpeedKmh: 0 };
const FROM_LEFT = { windSpeedKmh: 13, windFromClock: 9 };

/** Somebody who enters no wind, and whose groups go where the true one sends them. */
function createUnfeeling() {
  const conditions: Partial<Environment> = {};
  const shooter = createShooter({ conditions, now: nowIso });
  shooter.rifle = { ...exampleRifle, ...CLICK };
  const solveIn = (wind: Partial<Environment>, distanceM: number) => {
    // Changed in place, since the shooter was given this very object. Calm sets the speed alone:
    // the direction of the last wind stays, at 0 km/h.
    Object.assign(conditions, wind);
    return shooter.calculate(distanceM).solution;
  };
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
  });
  return {
    shoot(distanceM: number, fromRightKmh: number) {
      const wind = { windSpeedKmh: fromRightKmh, windFromClock: 3 };
      const neededRad = askedRad(solveIn(wind, distanceM), shooter.rifle.twistDirection);
      // The true wind has to be solved first and calm set afterwards, so that the shot is fired
      // without wind while its hits lie where the breeze sent them.
      solveIn(CALM, distanceM);
      // A positive angle is one lacking to the right, so the group lies left: 0.001 rad at 550 m
      // is 55.0 cm, entered as -55.0.
      const leftCm = Math.tan(neededRad) * distanceM * 100;
      const impactHorizontal = `${leftCm > 0 ? '-' : '+'}${Math.abs(leftCm).toFixed(1)}`;
      shooter.enterResult(shooter.fire(distanceM), { impactVertical: '0', impactHorizontal, shotCount: '8' });
    },
    isWindAskedIn: (wind: Partial<Environment>, distanceM: number): boolean =>
      learnedMisses(document(), solveIn(wind, distanceM)).some(({ turret }) => turret === 'wind'),
    whyNot: (distanceM: number) => quietMiss(document(), solveIn(CALM, distanceM))?.why,
  };
}

test.each<[kmh: number, inCalmM: readonly number[], inBreezeM: readonly number[]]>([
  [8, [100], [550, 914, 914, 914]],
  // It came up during the day.
  [10.8, [100, 400, 600, 800], [300, 400, 914]],
])(
  'a breeze of %d km/h that nobody felt asks for no clicks in any wind, however many groups of that day it moved',
  (kmh, inCalmM, inBreezeM) => {
    const { shoot, isWindAskedIn, whyNot } = createUnfeeling();
    for (const distanceM of inCalmM) shoot(distanceM, 0);
    for (const distanceM of inBreezeM) {
      shoot(distanceM, kmh);
      const asked = [100, 300, 914].filter((atM) =>
        [CALM, FROM_LEFT].some((wind) => isWindAskedIn(wind, atM)),
      );
      expect(asked, `after ${distanceM} m`).toEqual([]);
      // Both rows share this pattern. Without any reason the value is undefined, which fails too.
      expect(whyNot(distanceM)).toMatch(
        /^Sideways, a wind of about (7\.\d|8|10\.\d) km\/h from the right does that/,
      );
    }
  },
);
