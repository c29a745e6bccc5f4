/*
 * Enters one shot as a miss and expects freshMissAtZero to name it while the device clock and the
 * right time are a day apart.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { rightTime } from '../shared/right-time';
import { nowIso } from '../shared/times';
import { freshMissAtZero } from './check-zero';

// Other files share this clock, which never forgets what a server has told.
afterEach(() => void vi.restoreAllMocks());

test('a miss at the zero is a fresh one by the right time, also on a phone whose clock is a day ahead', () => {
  // Read by the device clock, a shot stamped in right time would seem 24 hours old, past the 12 of
  // FRESH_MS.
  vi.spyOn(rightTime, 'now').mockImplementation(() => Date.now() - 24 * 3_600_000);
  const shooter = createShooter({ now: nowIso, conditions: { windSpeedKmh: 0 } });
  const shot = shooter.fire(100);
  shooter.enterResult(shot, { impactVertical: '4 high', shotCount: '3' });
  // The last solution is for 300 m, since near the zero distance freshMissAtZero gives undefined.
  const document = {
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
    lastSolution: shooter.calculate(300).solution,
  };
  expect(freshMissAtZero(document)).toBe(shot.id);
});
