/*
 * Plays a hit at the zero and a miss there a day later on a simulated clock, and compares the
 * documents from before and after that miss. Both tests see the zero turn to a miss; what the
 * hit's written day allows decides whether a question comes with it.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { createShooter } from '../../testing/outing';
import { zeroOfLoad } from '../zero/zero-of-load';
import { overturnedZero } from './overturned-zero';

/** A hit at the zero, of which its shooter has written that day, and a miss there on 2 May. */
function missedAfterHit(writtenDay?: string) {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  const now = () => {
    ms += 60_000;
    return new Date(ms).toISOString();
  };
  const shooter = createShooter({ now });
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const [hit] = shooter.ledger.shotEvents;
  const document = (): LocalData => {
    const [, ...others] = shooter.ledger.shotEvents;
    // The written day goes only into this copy, and the ledger keeps the hit as it was.
    const shotEvents = [{ ...hit!, snapshot: { ...hit!.snapshot, writtenDay } }, ...others];
    return {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load] },
      calibration: { ...shooter.ledger, shotEvents },
    };
  };
  ms += 24 * 3_600_000;
  const shot = shooter.fire(100);
  // Each call reads the ledger anew, so this has to come before the miss is entered: later, the
  // zero would no longer count as hit and nothing would be asked.
  const before = document();
  shooter.enterResult(shot, { impactVertical: '+4' });
  const stateIn = (now: LocalData) => zeroOfLoad(now, shot.snapshot.calculation)?.state;
  return { question: overturnedZero(before, document(), shot.id), document, stateIn };
}

test('only beside a zero of a half-known day is a miss asked whether it is older, and leaves that confirmed then', () => {
  const { question, document, stateIn } = missedAfterHit('2026');
  expect(question?.message).toMatch(
    /0 clicks hit 4 cm high at 100 m\. By that, the load misses at the zero, which was confirmed in 2026\./,
  );
  expect([document(), question!.withYes(document())].map(stateIn)).toEqual(['misses', 'hits']);
});

// Without a written day there is no doubt, and April ends before 2 May, so that hit can't be the
// later one.
test.each([undefined, 'April 2026'])(
  'where the days tell which was first, nobody is asked: %s',
  (writtenDay) => {
    const { question, document, stateIn } = missedAfterHit(writtenDay);
    expect(stateIn(document())).toBe('misses');
    expect(question).toBeNull();
  },
);
