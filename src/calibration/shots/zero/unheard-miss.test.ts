/*
 * Checks what a word on the zero is worth once two phones merge their records, when one of them
 * spoke without knowing a shot on the other. Both phones live in one process over a single faked
 * clock, which moves on as they shoot and speak, and one of them may add a fixed lead to it. They
 * shoot, say a word and take over each other's ledger and zeroings; then the state that zeroOfLoad
 * gives is compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { nowIso } from '../../../shared/times';
import { mergeCalibrationLedgerStates } from '../../ledger/ledger-merge';
import { createShooter } from '../../testing/outing';
import { settledAtZero } from './settled-at-zero';
import { withWordOnZero } from './word-on-zero';
import { zeroOfLoad } from './zero-of-load';
import { joinZeroings } from './zeroing';

const HOUR_MS = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** A phone of a household that has one rifle and load; without reception until it meets another. */
function createPhone(aheadMs = 0) {
  // Moves the shared clock on by a minute before it is read, so entries keep their true order.
  // With a lead of five hours, the first call in a test returns 13:01 when it is 08:01.
  const now = () => {
    vi.setSystemTime(Date.now() + 60_000);
    return new Date(Date.now() + aheadMs).toISOString();
  };
  const shooter = createShooter({ now });
  let { zeroings } = createDefaultData();
  const solution = () => shooter.calculate(100).solution;
  const document = (): LocalData => ({
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
    zeroings,
  });
  return {
    document,
    shoot(impactVertical: string) {
      const shot = shooter.fire(100);
      shooter.enterResult(shot, { impactVertical });
      return shot;
    },
    say(isNew: boolean) {
      // The word gets its saidAt from nowIso and not from the shooter's clock, so the faked date
      // itself must carry the lead meanwhile. It is set back after that, or the other phone would
      // run ahead, too.
      const right = Date.now();
      vi.setSystemTime(right + aheadMs);
      ({ zeroings } = withWordOnZero(document(), solution(), isNew));
      vi.setSystemTime(right + 60_000);
    },
    take({ calibration, zeroings: others }: LocalData) {
      shooter.ledger = mergeCalibrationLedgerStates(shooter.ledger, calibration);
      zeroings = joinZeroings(zeroings, others);
    },
    state: () => zeroOfLoad(document(), solution())?.state,
  };
}

type Phone = ReturnType<typeof createPhone>;

function meet(one: Phone, other: Phone) {
  // Both documents are read before either phone takes anything; otherwise the second one would be
  // handed what the first had already merged.
  const [first, second] = [one.document(), other.document()];
  one.take(second);
  other.take(first);
}

test.each([true, false])(
  'a phone whose clock runs hours ahead settles no miss that it hadn’t heard of (scope turned: %s)',
  (isNew) => {
    const [ahead, right] = [createPhone(5 * HOUR_MS), createPhone()];
    ahead.shoot('-5');
    ahead.say(isNew);
    // Fired after the word, but stamped about 08:00, hours before the word's 13:00. By time alone,
    // the word would settle it.
    const miss = right.shoot('-4');
    meet(ahead, right);
    expect([ahead.state(), right.state()]).toEqual(['misses', 'misses']);
    expect(settledAtZero(right.document(), miss)).toBe('');

    // Once it is known, it is settled by the next word, whoever says that.
    right.say(isNew);
    meet(ahead, right);
    expect([ahead.state(), right.state()]).toEqual(['hits', 'hits']);
    expect(settledAtZero(ahead.document(), miss)).toMatch(/^Done/);
  },
);

test.each<[what: string, state: string, mend: (phone: Phone) => void]>([
  ['its own word', 'hits', (phone) => phone.say(true)],
  ['a hit', 'hits', (phone) => void phone.shoot('0')],
  ['another miss', 'misses', (phone) => void phone.shoot('-4')],
])('after %s on its own phone, a miss that the other one hadn’t heard of %s', (_, state, mend) => {
  const [ahead, right] = [createPhone(5 * HOUR_MS), createPhone()];
  ahead.say(true);
  right.shoot('-4');
  mend(right);
  meet(ahead, right);
  // Meeting again in the other order must change nothing, and leave both with the same words.
  meet(right, ahead);
  expect([ahead.state(), right.state()]).toEqual([state, state]);
  expect(ahead.document().zeroings).toEqual(right.document().zeroings);
});

test('a hit that a phone hadn’t heard of confirms nothing once that one has turned the scope for another load', () => {
  const [ahead, right] = [createPhone(5 * HOUR_MS), createPhone()];
  const other = { ...ahead.document().loads[0]!, id: 'other', name: 'Hunting load' };
  const [turned] = withWordOnZero(
    { ...ahead.document(), loads: [other] },
    { ...right.shoot('0').snapshot.calculation, loadId: other.id },
    true,
  ).zeroings;
  right.take({
    ...ahead.document(),
    zeroings: [{ ...turned!, at: new Date(Date.now() + HOUR_MS).toISOString() }],
  });
  expect(right.state()).toBe('unknown');
});

test('words of older releases go by their time', () => {
  const phone = createPhone();
  phone.shoot('-4');
  // The document is read before the second miss is fired, so this word never knew of it. Without
  // knownShots, only its time counts, and that is set to now, after both misses.
  const { knownShots: _, ...said } = withWordOnZero(
    phone.document(),
    phone.shoot('-4').snapshot.calculation,
    true,
  ).zeroings[0]!;
  phone.take({ ...phone.document(), zeroings: [{ ...said, at: nowIso() }] });
  expect(phone.state()).toBe('hits');
});
