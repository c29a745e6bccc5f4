/*
 * Plays two phones and a server through a spell without reception in which one phone's clock is
 * wrong, and checks that the value written last in real time wins on both. The household's world
 * moves the true time on, while clockErrorMs sets how far one phone's own clock is off. Both tests
 * begin with a shared record, edit it on each phone while one is offline, then sync and compare.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../../calibration/testing/outing';
import { HOUR, household, MINUTE } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const DAY = 24 * HOUR;

// Without a third value the clock stays as far off as it was. The other rows change it while the
// phone is offline: two put it right, two make it wrong.
test.each<[offMs: number, first: 'right' | 'wrong', setTo?: number]>([
  [DAY, 'wrong'],
  [-DAY, 'right'],
  [DAY, 'right', 0],
  [-DAY, 'wrong', 0],
  [0, 'right', -DAY],
  [0, 'wrong', DAY],
])(
  'the later of two values stands where a phone without reception is %i ms off, and the %s one wrote first',
  async (offMs, first, setTo = offMs) => {
    const { world, buy } = household();
    const [right, wrong] = [buy('a'), buy('b', offMs)];
    right.put('rifle', 'r', { name: 'Long range', zeroDistanceM: 100 });
    await world.pass(3000);
    await wrong.sync();
    wrong.phone.weather = OFFLINE;
    wrong.restart();
    await world.pass(MINUTE);
    // The result isn't needed: the app has to read its clock once before the setting changes.
    wrong.app.nowIso();
    wrong.phone.clockErrorMs = setTo;
    await world.pass(MINUTE);
    const phones = first === 'right' ? [right, wrong] : [wrong, right];
    for (const [i, one] of phones.entries()) {
      // The first phone writes 200 and the second 300, ten minutes later, so 300 must stand
      // whatever the clocks said.
      one.put('rifle', 'r', { zeroDistanceM: 200 + 100 * i });
      await world.pass(10 * MINUTE);
    }
    wrong.phone.weather = FAIR;
    for (const one of [wrong, right]) await one.sync();
    for (const one of phones) expect(one.find('rifle', 'r')?.zeroDistanceM).toBe(300);
  },
);

// The older value, 818, is stamped a day later than the newer 809, and would win if the stamps
// were taken as they are.
test.each([
  { restMs: 0, isShot: false },
  { restMs: 3 * HOUR, isShot: false },
  { restMs: 3 * HOUR, isShot: true },
])(
  'an older change doesn’t beat a newer one because its phone was opened with a clock a day ahead: %j',
  async ({ restMs, isShot }) => {
    const { world, buy } = household();
    const [right, wrong] = [buy('a'), buy('b')];
    right.put('load', 'l', { name: 'Match', muzzleVelocityFps: 800 });
    await world.pass(3000);
    await wrong.sync();
    wrong.phone.weather = OFFLINE;
    await world.pass(restMs);
    wrong.phone.clockErrorMs = DAY;
    wrong.restart();
    await world.pass(MINUTE);
    wrong.put('load', 'l', { muzzleVelocityFps: 818 });
    wrong.put('load', 'own', { name: 'Hunting' });
    if (isShot) {
      // The shooter goes by the phone's own clock, so the shots are a day ahead too.
      const shooter = createShooter({ now: wrong.app.nowIso, ledger: wrong.document().calibration });
      shooter.startDay();
      shooter.enterResult(shooter.fire(300));
      wrong.edit((document) => ({ ...document, calibration: shooter.ledger }));
    }
    await world.pass(10 * MINUTE);
    right.put('load', 'l', { muzzleVelocityFps: 809 });
    await world.pass(10 * MINUTE);
    wrong.phone.weather = FAIR;
    await world.pass(10 * MINUTE);
    // The wrong phone syncs twice, to take in what the other one sends in between.
    for (const one of [wrong, right, wrong]) await one.sync();
    for (const one of [right, wrong]) {
      expect(one.find('load', 'l')?.muzzleVelocityFps).toBe(809);
      const { loads, updatedAt, settings } = one.document();
      const times = loads.map(({ updatedAt, fieldTimes }) => [updatedAt, fieldTimes?.fields]);
      // After a shot only the times that rank edits are put right, so the other times in the loads
      // are left out of the comparison.
      expect(JSON.stringify([isShot ? times : loads, updatedAt, settings])).not.toContain('2026-05-02');
    }
    // And goes on in the right time.
    wrong.edit((document) => ({ ...document, settings: { ...document.settings, distanceUnit: 'yd' } }));
    expect(wrong.document().updatedAt).toContain('2026-05-01');
  },
);
