/*
 * Checks how many shots a result needs before it adds a second number to the clicks that are told.
 * It is shot at 600 m and the clicks are for 650 m, so it has to carry over to another distance.
 */
import { expect, test } from 'vitest';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { toDialText } from '../calibration/shots/result-texts';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { toldClicks } from './told-clicks';

test.each([
  ['5', true],
  ['1', false],
])(
  'of results of %s shots, the one number that the card has somebody dial is told: %s',
  (shotCount, isTold) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.enterResult(shooter.fire(600), { shotCount }, 2);
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    const { solution } = shooter.calculate(650);
    const [miss] = learnedMisses(document, solution);
    const calculated = `${solution.elevationClicks} UP`;
    // The told text may hold no-break spaces, the expected one has plain ones. The miss is read
    // only where it should be told.
    expect(toldClicks(document, solution).elevation.replaceAll('\u00a0', ' ')).toBe(
      isTold ? `${calculated} or ${toDialText(miss!)}` : calculated,
    );
  },
);
