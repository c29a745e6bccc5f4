/*
 * Follows how groups at 300 m put the zero of a rifle in doubt, and what ends that doubt. A hunter
 * first hits at 100 m with two loads, then further groups are added, and isZeroLost and zeroText
 * are asked for both loads, as a knocked scope concerns whatever the rifle shoots. Groups count in
 * the order they are shot, so a case that needs a fresh start creates a new hunter.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { unmeasuredText, velocityDoubt } from '../learned/velocity-doubt';
import { withWordOnZero } from './word-on-zero';
import { isZeroLost, zeroText } from './zero-texts';

const MATCH = { ...exampleLoad, verified: false };
/**
 * Apart from id and name this equals the other load, so a difference between the two can’t come
 * from their flight.
 */
const HUNTING = { ...MATCH, id: 'load-2', name: 'Hunting load' };

/** Somebody with two loads that both hit at 100 m. */
function createHunter() {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  // The shooter holds one load at a time, so it is switched before firing here, and before
  // calculating in solutionFor.
  const shoot = (load: typeof MATCH, distanceM: number, high: string, right = '0', shotCount = '5') => {
    shooter.load = load;
    const shot = shooter.fire(distanceM);
    const hit = { impactVertical: sidedTextOf(high), impactHorizontal: sidedTextOf(right) };
    shooter.enterResult(shot, { ...hit, shotCount });
    return shot.id;
  };
  // Built anew at each call, so that it holds the results entered up to then.
  const record = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [MATCH, HUNTING], calibration: shooter.ledger },
  });
  const solutionFor = (load: typeof MATCH) => {
    shooter.load = load;
    return shooter.calculate(300).solution;
  };
  // Both loads need a known hit at the zero first, or a later group would have nothing to put in
  // doubt.
  for (const load of [MATCH, HUNTING]) shoot(load, 100, '0');
  return { shoot, record, solutionFor };
}

// Negative numbers are low and left. At 300 m, 25 cm are about 2.9 MOA, far more than the 8 cm, or
// 0.9 MOA, that wind may explain.
test.each([
  ['-20', '-25', true],
  ['0', '-25', true],
  ['-25', '0', true],
  // A wind or the load’s flight may have done these.
  ['0', '-8', false],
  ['-4', '0', false],
])(
  'a group %s cm high and %s cm right at 300 m puts the zero of each load of its rifle in doubt: %s',
  (high, right, isKnocked) => {
    const { shoot, record, solutionFor } = createHunter();
    shoot(HUNTING, 300, high, right);
    for (const load of [MATCH, HUNTING]) {
      expect(isZeroLost(record(), solutionFor(load))).toBe(isKnocked);
      expect(zeroText(record(), solutionFor(load))).toMatch(
        isKnocked
          ? /Since then Hunting load went elsewhere than calculated at 300 m: .* The scope may have been knocked\.$/
          : /^$/,
      );
    }
  },
);

test('a load that still hits at the zero, or went as calculated since, ends that doubt for all of them', () => {
  // It is the other load that hits here, at the zero or farther away, and it clears the one that
  // missed as well.
  for (const distanceM of [100, 300]) {
    const { shoot, record, solutionFor } = createHunter();
    shoot(HUNTING, 300, '-20', '-25');
    shoot(MATCH, distanceM, '0');
    expect([MATCH, HUNTING].map((load) => zeroText(record(), solutionFor(load)))).toEqual(['', '']);
  }
  const { shoot, record, solutionFor } = createHunter();
  const missed = shoot(HUNTING, 300, '-20', '-25');
  const saysKnocked = (document: ReturnType<typeof record>) => {
    const doubt = velocityDoubt(document, missed);
    return !!doubt && unmeasuredText(doubt).includes('knocked');
  };
  expect(saysKnocked(record())).toBe(true);
  // Confirming one load at the zero, without a new zeroing, is enough to take the knock out of
  // what is said of the other load’s miss.
  expect(saysKnocked(withWordOnZero(record(), solutionFor(MATCH), false))).toBe(false);
});

// Keys are heights in cm and values are shot counts. Two shots that agree raise the doubt, in one
// group or in two. One hit against two misses doesn’t lift it, two against two do, and two against
// five don’t.
test.each<[shots: Readonly<Record<string, string>>, isKnocked: boolean]>([
  [{ '-25': '2' }, true],
  // It may be the shooter’s, and is told at its distance.
  [{ '-25': '1' }, false],
  [{ '-25': '1', '-23': '1' }, true],
  [{ '-25': '2', '0.1': '1' }, true],
  [{ '-25': '2', '0.1': '2' }, false],
  [{ '-25': '5', '0.1': '2' }, true],
])('after so many shots that high at 300 m, no load is known to hit: %j %s', (shots, isKnocked) => {
  const { shoot, record, solutionFor } = createHunter();
  // Groups are shot in the order of the keys. A key of 0 would break that, because JavaScript
  // lists integer keys first and the hit would come before the miss; 0.1 stays in its place.
  for (const [high, shotCount] of Object.entries(shots)) shoot(HUNTING, 300, high, '0', shotCount);
  const areLost = [MATCH, HUNTING].map((load) => isZeroLost(record(), solutionFor(load)));
  expect(areLost).toEqual([isKnocked, isKnocked]);
});

// From 25 cm low to 15 cm high, neither group went as calculated, so the second is no proof that
// the scope is right.
test('a later group that misses to the other side settles nothing', () => {
  const { shoot, record, solutionFor } = createHunter();
  shoot(HUNTING, 300, '-25');
  shoot(HUNTING, 300, '15');
  expect(isZeroLost(record(), solutionFor(MATCH))).toBe(true);
});
