/*
 * Checks what is told of a wind that the shooter dialled for, though another one was entered. In
 * these tests a shooter calculates, fires with wind clicks set against the calculated ones, and
 * enters where the group hit. The ledger that this fills then goes into a document, from which
 * quietMiss, nextClicksText or windBeside take their text. The calculation has to come before the
 * shot, as its wind clicks are the base of what is dialled.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { nowIso } from '../../../shared/times';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { nextClicksText } from '../entry/next-steps';
import { learnedMisses, quietMiss } from './learned-miss';
import { windBeside } from './wind-then';

const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;

test.each([
  [
    'hits dead centre',
    4,
    '0',
    /^Sideways, a stronger wind than you entered, of about 18 km\/h, asked for 11 RIGHT\.$/,
  ],
  ['goes where more than enough sent it', 4, '12 right', /of about 16 km\/h, asked for 9 RIGHT\.$/],
  [
    'hits with less',
    -4,
    '0',
    /^Sideways, a weaker wind than you entered, of about 6 km\/h, asked for 3 RIGHT\.$/,
  ],
  ['hits with none', -7, '0', / asked for no wind clicks\.$/],
  ['hits as calculated', 0, '0', undefined],
  ['hits with a click more', 1, '0', undefined],
])(
  'what a wind was that a group was dialled for stands beside the next clicks while it may blow, where that %s',
  (_, more, impactHorizontal, told) => {
    // Kept by name because the end of the test changes it, and the next calculation has to see the
    // new speed.
    const conditions = { windSpeedKmh: 11, windFromClock: 4 };
    // Calculations have the time of now, and their shots need it, too.
    const shooter = createShooter({ conditions, now: nowIso });
    shooter.rifle = { ...shooter.rifle, ...TENTHS };
    const { windClicks } = shooter.calculate(700).solution;
    const shot = shooter.fire(700, undefined, `${windClicks + more}`);
    // The calculation gives 7 clicks here, so 4 more are 11. A click of 0.1 mil is 7 cm at 700 m:
    // a group 12 cm to the right needed about 1.7 clicks fewer, hence 9 RIGHT.
    shooter.enterResult(shot, { impactHorizontal: sidedTextOf(impactHorizontal), impactVertical: '0' });
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
    };
    const next = () => quietMiss(document, shooter.calculate(700).solution);
    // No extra click, or a single one, ends here: that is less than the 1.5 clicks from which a
    // dial surely differs from the calculated one.
    if (!told) return expect(next()).toBeNull();
    expect(next()).toMatchObject({ why: expect.stringMatching(told), isWindWrong: true });
    expect(nextClicksText(document, shot.id)).toMatch(told);
    // Somebody has entered it by now.
    conditions.windSpeedKmh = 18;
    // The shot was calculated with 11 km/h and this solution with 18, so mayStillBlow no longer
    // holds. Another reason may still be told, hence no check for null.
    expect(next()?.isWindWrong).toBeUndefined();
  },
);

test('a wind that was dialled for is told beside what the same group asks for up and down', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 11, windFromClock: 4 }, now: nowIso });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  const { windClicks } = shooter.calculate(700).solution;
  const shot = shooter.fire(700, undefined, `${windClicks + 4}`);
  // Dead centre sideways, but 30 cm low is about 4 clicks at 700 m: the elevation is told as a
  // miss, and the wind has to follow it in the same text.
  shooter.enterResult(shot, { impactHorizontal: '0', impactVertical: '-30' });
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
  };
  expect(nextClicksText(document, shot.id)).toMatch(
    /^Next at 700 m: \d+ UP\. .*Sideways, a stronger wind .* asked for \d+ RIGHT\.$/,
  );
});

test('what the load misses to the side at the zero is no wind’s farther away', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 10, windFromClock: 3 }, now: nowIso });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  const shoot = (distanceM: number, impactHorizontal: string, impactVertical: string) => {
    const { windClicks } = shooter.calculate(distanceM).solution;
    const shot = shooter.fire(distanceM, undefined, `${windClicks}`);
    shooter.enterResult(shot, { impactHorizontal, impactVertical, shotCount: '5' });
  };
  // Three clicks to the left, at either distance.
  shoot(300, '-9', '-11');
  const told = () => {
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
    };
    const { solution } = shooter.calculate(300);
    // The wind may be told beside a miss or as the quiet reason, so both are searched. In join, an
    // undefined reason becomes empty text.
    return [windBeside(learnedMisses(document, solution)), quietMiss(document, solution)?.why];
  };
  expect(told().join()).toContain('a stronger wind than you entered');
  // 3 cm at 100 m is the same angle as 9 cm at 300 m, so the zero now accounts for the whole
  // sideways miss.
  shoot(100, '-3', '0');
  expect(told().join()).not.toContain('wind');
});
