/*
 * Fires once at 700 m with six clicks more than calculated, enters a group that still went a
 * little high, and checks that the text names that distance but leaves open whether the scope was
 * turned since.
 */
import { expect, test } from 'vitest';
import { createShooter, taken } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { learnedText } from '../result-texts';
import { repeatedMiss } from './repeated-miss';

test('what was right at a distance is told where the scope may have been turned since, also if it hit a little to the other side', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const { solution, ...pair } = shooter.calculate(700);
  const elevationDial = `${solution.elevationClicks + 6}`;
  const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
  // The returned ledger has to be stored first: the result below is entered for its last shot
  // event.
  shooter.ledger = taken(
    fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0', usedAt: shooter.now() }),
  ).ledger;
  shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical: '+4', shotCount: '8' });
  const miss = repeatedMiss(shooter.ledger, solution, shooter.load, { turnedAt: shooter.now() });
  expect(miss && learnedText(miss)).toMatch(
    / would have hit at 700 m\. The scope may have been turned since: /,
  );
});
