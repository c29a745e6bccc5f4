/*
 * Checks what one group at 500 m says against clicks worked out later. The helper fires it, enters
 * its result and hands back closures on one shooter. These read its ledger and load anew at each
 * call, so the order of steps within a test matters.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../testing/outing';
import { repeatedMiss } from './repeated-miss';
import type { ResultEntries } from './result-entries';
import { learnedText } from './shot-texts';

/** A shooter whose group went off at 500 m. */
function afterResult(entries: Partial<ResultEntries>) {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(500), entries);
  const missAt = (distanceM: number, zeroedAt = '') =>
    repeatedMiss(shooter.ledger, shooter.calculate(distanceM).solution, shooter.load, zeroedAt);
  const edit = (change: Partial<typeof shooter.load>) => {
    shooter.load = { ...shooter.load, ...change };
  };
  return { shooter, missAt, edit };
}
const HIGH = { impactVertical: '+20' };

test('clicks that missed are told at about that distance, with those that the group needed', () => {
  const { missAt } = afterResult(HIGH);
  // 20 cm at 500 m is 0.4 mrad or 1.375 MOA, so 5.5 clicks of ¼ MOA: 45 - 5.5 = 39.5.
  expect(learnedText(missAt(490)!)).toMatch(
    /^On 1 May.*, 45 UP hit 20 cm high at 500 m\. 39.5 UP would have centred that group\.$/,
  );
  expect(missAt(400)).toBeNull();
});

test.each([
  ['+20', '3', true],
  ['-20', '1', true],
  // 0.55 MOA, which a single shot may be off by itself.
  ['-8', '3', false],
  ['-8', '1', null],
  ['-5', '3', null],
])('%s cm with %s shots at 500 m is told as large: %s', (impactVertical, shotCount, isLarge) => {
  // Null stands for no miss told at all, false for one that is told but not as large.
  expect(afterResult({ impactVertical, shotCount }).missAt(500)?.isLarge ?? null).toBe(isLarge);
});

test('a miss is told no longer once a later group hit, or the scope was zeroed anew', () => {
  const { shooter, missAt } = afterResult(HIGH);
  expect(missAt(500, shooter.ledger.shotEvents[0]!.usedAt)).toBeNull();
  shooter.enterResult(shooter.fire(500), { impactVertical: '+1' });
  expect(missAt(500)).toBeNull();
});

test('a load that was changed since is judged by what its new clicks would have done, as long as it is the same ammunition', () => {
  const { missAt, edit } = afterResult(HIGH);
  edit({ muzzleVelocityFps: 2890 });
  expect(missAt(500)).toBeNull();
  edit({ muzzleVelocityFps: 3300 });
  expect(missAt(500)).toMatchObject({ isLarge: true });
  // Edits add up: 3300 fps stays set, so it is the other bullet that silences the miss.
  edit({ bullet: 'Other' });
  expect(missAt(500)).toBeNull();
});
