/*
 * Plays out shots on a made-up shooter whose load misses at its 100 m zero, then checks which
 * clicks are offered for the next distance. The helper returns two closures over that one shooter:
 * one calculates a solution with its corrections and dials, the other fires with one of those
 * dials and enters where the group landed. Each shot changes the ledger that the next calculation
 * reads, so the order of calls within a test matters.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { fireSolution } from '../calibration/shots/entry/fire';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { learnedText } from '../calibration/shots/result-texts';
import { isMissOnlyDialled, zeroText } from '../calibration/shots/zero/zero-texts';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import {
  type Correction,
  correctionsOf,
  dialsBeside,
  isIncluded,
  largeClicks,
  solvedDial,
} from './beside-clicks';

/** A shooter whose load missed at the zero, and who dials one of the sums that the page tells. */
function afterMissAtZero(missed: { impactVertical?: string; impactHorizontal?: string }) {
  // Without wind, the corrections that remain come from the load itself, which lets a test expect
  // spin drift as the only one included.
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // The spread comes after the default, so a vertical miss replaces the '0', while a sideways miss
  // leaves the height at zero.
  shooter.enterResult(shooter.fire(100), { impactVertical: '0', ...missed, shotCount: '5' });
  const at = (distanceM: number) => {
    // Read anew on each call, since a shot fired in between leaves another ledger behind.
    const { rifle, load, ledger } = shooter;
    const { solution } = shooter.calculate(distanceM);
    const document = {
      ...createDefaultData(),
      ...{ rifles: [rifle], loads: [load], calibration: ledger, lastSolution: solution },
    };
    const corrections = correctionsOf(document, solution);
    const dials = dialsBeside(solution, corrections);
    const large = (turret: Correction['turret']) => largeClicks(turret, solution, corrections).clicks;
    return { document, solution, corrections, dials, large };
  };
  return {
    at,
    hit(distanceM: number, isMissDialled: boolean, impactVertical = '0', shotCount = '2') {
      const { solution, dials } = at(distanceM);
      // The last dial is the one with the miss at the zero added; the other choice is the plain
      // solved dial.
      const dial = isMissDialled ? dials.at(-1)! : solvedDial(solution);
      const fired = {
        ...{
          solution,
          rifle: shooter.rifle,
          load: exampleLoad,
          staleReasons: [],
          currentTargetId: 'QNT-000000000000',
        },
        ...{
          elevationDial: `${dial.elevationClicks}`,
          windDial: `${dial.windClicks}`,
          usedAt: shooter.now(),
        },
      };
      shooter.take(fireSolution(shooter.ledger, fired));
      // The shot has to be in the ledger before its result can be entered, and the one just fired
      // is the last event.
      shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical, shotCount });
    },
  };
}

test.each([
  ['elevation', { impactVertical: '-5' }],
  ['wind', { impactHorizontal: '-5' }],
] as const)(
  'who dials what a load misses at the zero, and hits, finds it in the large number: %s',
  (turret, missed) => {
    const { at, hit } = afterMissAtZero(missed);
    // Kept from before the hit: its last dial is the number that the large clicks must equal
    // afterwards.
    const open = at(600);
    // The miss at the zero isn't included yet; it only stands in the second dial.
    expect(open.corrections.filter(isIncluded).map(({ why }) => why)).toEqual(['spin drift']);
    hit(400, true);
    const next = at(600);
    expect(next.large(turret)).toBe(Math.abs(open.dials.at(-1)![`${turret}Clicks`]));
    // With the miss taken into the large number, no other dial is left beside it.
    expect(next.dials).toHaveLength(1);
    // Nobody has said so, and the next clicks are not called surely right.
    expect(isMissOnlyDialled(next.document, next.solution)).toBe(true);
    expect(zeroText(next.document, next.solution)).toMatch(
      / at 100 m\. By what you dialled and hit at 400 m on 1 May, the scope wasn’t zeroed since\. Was it\?$/,
    );
  },
);

test('who hits at the zero with these clicks, or later without them, may have zeroed the scope', () => {
  const { at, hit } = afterMissAtZero({ impactVertical: '-5' });
  const isOpen = () => at(600).dials.length === 2;
  // The shots add up. A hit at the zero distance itself settles nothing, one at 400 m with the
  // added clicks closes the question, and one at 300 m without them opens it again.
  hit(100, true);
  expect(isOpen()).toBe(true);
  hit(400, true);
  expect(isOpen()).toBe(false);
  hit(300, false);
  expect(isOpen()).toBe(true);
});

test('what a group missed by beside these clicks is the reason that is told for others', () => {
  const { at, hit } = afterMissAtZero({ impactVertical: '-5' });
  // Eight shots, 25 cm low, although the miss at the zero was already dialled.
  hit(600, true, '-25', '8');
  const { document, solution } = at(600);
  expect(learnedMisses(document, solution).map((miss) => learnedText(miss))).toEqual([
    expect.stringMatching(
      /^On 1 May, \d+ UP hit 25 cm low at 600 m\. \d+ UP would centre such a group now\.$/,
    ),
  ]);
});
