/*
 * Checks when a new result at 100 m raises the question whether a confirmed zero still holds, and
 * what a yes to it changes. Each shot goes into the same ledger, so the order of the three results
 * matters.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { createShooter } from '../testing/outing';
import { overturnedZero } from './overturned-zero';
import { zeroOfLoad } from './zero-of-load';

test('a shot that is entered late leaves the zero confirmed, if it was fired before that', () => {
  const shooter = createShooter();
  const document = () => ({
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  });
  const enter = (impactVertical: string) => {
    const shot = shooter.fire(100);
    // Taken after firing but before the result, so that the two documents differ by that result
    // alone.
    const before = document();
    shooter.enterResult(shot, { impactVertical });
    return { shot, question: overturnedZero(before, document(), shot.id) };
  };
  expect(enter('-4').question).toBeNull();
  expect(enter('0').question).toBeNull();
  const { shot, question } = enter('+4');
  expect(question?.message).toMatch(
    /0 hit 4 cm high at 100 m\. By that, the load misses at the zero, which was confirmed on 1 May/,
  );
  const stateIn = (now: ReturnType<typeof document>) => zeroOfLoad(now, shot.snapshot.calculation)?.state;
  // Unanswered, the high hit leaves the zero missed; withYes gives a document in which it hits.
  expect([document(), question!.withYes(document())].map(stateIn)).toEqual(['misses', 'hits']);
});
