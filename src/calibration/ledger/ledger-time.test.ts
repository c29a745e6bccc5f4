/*
 * Runs outings on a faked clock that runs backwards or jumps back a year, and checks that steps
 * keep their order and that shots still belong to the right day. Whenever the shooter asks for a
 * time, the clock moves first and the answer then goes through timeOfNextStep with the ledger as
 * it stands.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { firedAt } from '../../records/shot-time';
import { isLeftOpen } from '../shots/entry/before-it-counts';
import { createShooter } from '../testing/outing';
import { isOfToday, timeOfNextStep } from './ledger-time';

afterEach(() => vi.useRealTimers());

/** Goes by the phone's clock, which moves by so much with every step. */
function shooterAt(start: Date, everyStepMs = 0) {
  vi.useFakeTimers({ toFake: ['Date'], now: start });
  const shooter: ReturnType<typeof createShooter> = createShooter({
    now() {
      // At -3_600_000 the phone is an hour earlier at every call, so only timeOfNextStep keeps the
      // steps in order.
      vi.setSystemTime(Date.now() + everyStepMs);
      return timeOfNextStep(shooter.ledger);
    },
  });
  return shooter;
}

test('a phone whose clock goes back with every step has a whole Range Day', () => {
  const shooter = shooterAt(new Date(2026, 4, 2, 12), -3_600_000);
  shooter.calibrate();
  expect(shooter.card().status).toBe('applied');
});

test('after a clock that was a year ahead, one day still follows the other', () => {
  const shooter = shooterAt(new Date(2027, 4, 2, 12));
  const whatIsOfToday = () => shooter.ledger.shotEvents.map((shot) => isOfToday(firedAt(shot)));
  shooter.fire(300);
  expect(whatIsOfToday()).toEqual([true]);
  vi.setSystemTime(new Date(2026, 4, 2, 12));
  const day = shooter.startDay();
  shooter.fire(300);
  // The second shot is sealed behind the one of 2027, yet has to count as fired today.
  expect([...whatIsOfToday(), isLeftOpen(shooter.ledger, day)]).toEqual([false, true, false]);
  vi.setSystemTime(new Date(2026, 4, 3, 9));
  expect([...whatIsOfToday(), isLeftOpen(shooter.ledger, day)]).toEqual([false, false, true]);
});
