/*
 * Checks that a single group at 800 m still decides the clicks there after twelve later groups
 * from 200 to 350 m.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { learnedMisses } from './learned-miss';

test('what a load did at 800 m is known, however much was shot nearer since', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const neededAt800 = () => {
    const { rifle, load, ledger } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
    return learnedMisses(document, shooter.calculate(800).solution)[0]?.neededClicks;
  };
  const shoot = (distanceM: number) => shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' });
  // Its drag is another one than its box says, which is hardly seen nearer.
  shoot(800);
  const [asked = 0] = neededAt800() ?? [];
  expect(asked).toBeGreaterThan(0);
  // Twelve groups are more than the ten results that get read, so picking just the latest would
  // drop the one at 800 m.
  for (const distanceM of [200, 230, 260, 290, 320, 350]) {
    shoot(distanceM);
    shoot(distanceM);
  }
  // If nothing were told any more, 0 would be compared instead.
  expect(Math.abs((neededAt800()?.[0] ?? 0) - asked)).toBeLessThan(3);
});
