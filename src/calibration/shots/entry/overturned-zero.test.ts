import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { zeroOfLoad } from '../zero/zero-of-load';
import { overturnedZero } from './overturned-zero';

test('a shot that is entered late leaves the zero confirmed, if it was fired before that', () => {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  const now = () => {
    ms += 60_000;
    return new Date(ms).toISOString();
  };
  const shooter = createShooter({ now });
  const document = () => ({
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  });
  const enter = (impactVertical: string) => {
    const shot = shooter.fire(100);
    const before = document();
    shooter.enterResult(shot, { impactVertical });
    return { shot, question: overturnedZero(before, document(), shot.id) };
  };
  expect(enter('-4').question).toBeNull();
  expect(enter('0').question).toBeNull();
  // On one day, shots are recorded in the order in which they are fired.
  expect(enter('+4').question).toBeNull();
  enter('0');
  ms += 24 * 3_600_000;
  const { shot, question } = enter('+4');
  expect(question?.message).toMatch(
    /0 clicks hit 4 cm high at 100 m\. By that, the load misses at the zero, which was confirmed on 1 May/,
  );
  const stateIn = (now: ReturnType<typeof document>) => zeroOfLoad(now, shot.snapshot.calculation)?.state;
  expect([document(), question!.withYes(document())].map(stateIn)).toEqual(['misses', 'hits']);
});
