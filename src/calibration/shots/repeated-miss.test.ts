import { expect, test } from 'vitest';
import { createShooter } from '../testing/outing';
import { repeatedMiss } from './repeated-miss';
import { missText } from './shot-texts';

/** A shooter whose shot at 500 m went 20 cm too high. */
function afterMiss() {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(500), { impactVertical: '20' });
  const toldAt = (distanceM: number) => {
    const miss = repeatedMiss(shooter.ledger, shooter.calculate(distanceM).solution);
    return miss && missText(miss);
  };
  return { shooter, toldAt };
}

test('clicks that missed are told beside the same ones at about that distance', () => {
  const { toldAt } = afterMiss();
  expect(toldAt(490)).toMatch(/^On 1 May.*, \d+ UP hit 20 cm high at 500 m\.$/);
  expect(toldAt(400)).toBeNull();
});

test('a miss is told no longer once a later shot hit, once the clicks make up for it, or the scope was zeroed anew', () => {
  const hit = afterMiss();
  hit.shooter.enterResult(hit.shooter.fire(500), { impactVertical: '1' });
  expect(hit.toldAt(500)).toBeNull();

  const corrected = afterMiss();
  corrected.shooter.load = { ...corrected.shooter.load, muzzleVelocityFps: 3000 };
  expect(corrected.toldAt(500)).toBeNull();

  const { shooter } = afterMiss();
  const { solution } = shooter.calculate(500);
  expect(repeatedMiss(shooter.ledger, solution, shooter.ledger.shotEvents[0]!.usedAt)).toBeNull();
});
