import { afterEach, expect, test, vi } from 'vitest';
import { createShooter } from '../../calibration/testing/outing';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { firedAt, isOnlyDayKnown } from '../../records/shot-time';
import { localDateOnly, nowIso } from '../../shared/times';
import { withTimesPutRight } from './written-ahead';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const START = Date.parse('2026-05-01T08:00:00.000Z');

afterEach(() => void vi.useRealTimers());

/** A calibrated range day, a minute a step, shot with a clock that is ahead. */
function shootAhead(before: LocalData, aheadMs: number): LocalData {
  vi.setSystemTime(Date.now() + aheadMs);
  const now = () => {
    vi.setSystemTime(Date.now() + 60_000);
    return nowIso();
  };
  const shooter = createShooter({ now, ledger: before.calibration });
  shooter.startDay();
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  shooter.propose();
  shooter.enterResult(shooter.fire(500));
  shooter.completeDay();
  const record = { id: 'dope', observedAt: localDateOnly(), createdAt: now() };
  const shot = { ...before, calibration: shooter.ledger, dopeRecords: [record], updatedAt: now() };
  vi.setSystemTime(Date.now() - aheadMs);
  return normalizePersonalItemData(shot);
}

test.each([
  ['seen to be put right', DAY, 0],
  ['put right while the app was closed', 0, 30 * 60_000],
])(
  'what a clock a day ahead has dated is put right before it leaves, where that was %s',
  (_, aheadMs, lateMs) => {
    vi.useFakeTimers({ toFake: ['Date'], now: START });
    const server = normalizePersonalItemData({
      ...createDefaultData(),
      dopeRecords: [{ id: 'sent', observedAt: '2026-05-09', createdAt: '2026-05-09T08:00:00.000Z' }],
      updatedAt: nowIso(),
    });
    vi.setSystemTime(START + HOUR);
    const wrong = shootAhead(server, DAY);
    const endedMs = Date.now();
    vi.setSystemTime(endedMs + 30 * 60_000);
    const right = withTimesPutRight(wrong, server, { nowMs: Date.now(), aheadMs }, 'account');

    const { shotEvents, dopeObservations, rangeDays, calibrationProposals } = right.calibration;
    expect([shotEvents.length, dopeObservations.length, calibrationProposals.length]).toEqual([3, 3, 1]);
    expect(rangeDays[0]?.events).toHaveLength(3);
    const { usedAt } = wrong.calibration.shotEvents[0]!;
    expect(Date.parse(firedAt(shotEvents[0]!))).toBe(Date.parse(usedAt) - DAY + lateMs);
    expect(shotEvents.map(isOnlyDayKnown)).toEqual([false, false, false]);
    expect(right.dopeRecords[0]?.observedAt).toBe('2026-05-01');
    const times = JSON.stringify(right).match(/2026-05-\d\dT[\d:.]+Z/g)!;
    expect(times.filter((time) => time > nowIso())).toEqual([]);
  },
);
