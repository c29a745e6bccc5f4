/*
 * Checks when a second group at the zero speaks for a scope that was turned the wrong way. A row
 * gives two groups of five shots at 100 m, as height and right in cm, and whether the owner said
 * in between that the scope was turned. The text on the zero and the next clicks of the last shot
 * have to agree on the verdict.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { nextClicksText } from '../entry/next-steps';
import { withWordOnZero } from './word-on-zero';
import { zeroText } from './zero-texts';

// Turning by the right number of clicks in the wrong direction doubles a miss: 3 low and 2 left
// become 6 low and 4 left. One turret is enough, as where 4 low is mended but 4 left becomes 8.
test.each<[isSaid: boolean, before: [string, string], after: [string, string], isWrongWay: boolean]>([
  [true, ['-3', '-2'], ['-6', '-4'], true],
  [false, ['-3', '-2'], ['-6', '-4'], true],
  // One turret only.
  [true, ['0', '-8'], ['0', '-16'], true],
  [true, ['-4', '-4'], ['0', '-8'], true],
  [true, ['-3', '-2'], ['-6', '3'], false],
  [true, ['-3', '-2'], ['3', '2'], false],
  [false, ['-3', '-2'], ['-3.2', '-2'], false],
  [true, ['0', '0'], ['-6', '-4'], false],
])(
  'told that the scope was turned: %s; after a miss of %j, one of %j speaks for the wrong way: %s',
  (isSaid, before, after, isWrongWay) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    let { zeroings } = createDefaultData();
    const record = () => ({
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger, zeroings },
    });
    const shoot = ([high, right]: [string, string]) => {
      const shot = shooter.fire(100);
      const hit = { impactVertical: sidedTextOf(high), impactHorizontal: sidedTextOf(right) };
      shooter.enterResult(shot, { ...hit, shotCount: '5' });
      return shot.id;
    };
    const { solution } = shooter.calculate(300);
    shoot(before);
    // The word has to fall between the two groups, and it is kept outside the document because
    // record builds a new one at each call.
    if (isSaid) ({ zeroings } = withWordOnZero(record(), solution, true, { since: shooter.now() }));
    const last = shoot(after);
    for (const told of [zeroText(record(), solution), nextClicksText(record(), last)])
      expect(told.includes('turned the wrong way')).toBe(isWrongWay);
  },
);
