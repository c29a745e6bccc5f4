/*
 * Checks how withTimesPutRight corrects a document that was partly edited while its phone's clock
 * ran a day ahead. Each test sets a server copy against a local one, says what the real time is
 * and how far ahead the clock was seen to be, and looks at which times moved and which stayed.
 * Times are offsets from START, so a day too many shows as 2026-05-02 instead of 2026-05-01. Where
 * shots matter, a shooter makes them under the faked clock, which is set back before the
 * correction.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { normalizeCalibrationLedger } from '../../calibration/ledger/ledger';
import { joinCalibrationLedgers } from '../../calibration/ledger/ledger-merge';
import { entriesIn, timeOfNextEntry } from '../../calibration/ledger/ledger-time';
import { nextClicksText } from '../../calibration/shots/entry/next-steps';
import { withSavedResult } from '../../calibration/shots/entry/save-result';
import { flightLedger } from '../../calibration/shots/flight-ledger';
import { withWordOnZero } from '../../calibration/shots/zero/word-on-zero';
import { zeroOfLoad } from '../../calibration/shots/zero/zero-of-load';
import { createShooter } from '../../calibration/testing/outing';
import { createDefaultData } from '../../document/defaults';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { firedAt, isOnlyDayKnown } from '../../records/shot-time';
import { madeAt } from '../../shared/ids';
import { nowIso } from '../../shared/times';
import { withTimesPutRight } from './written-ahead';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const START = Date.parse('2026-05-01T08:00:00.000Z');
const at = (ms: number) => new Date(START + ms).toISOString();

// Only Date is faked, so promises and timers run as usual. Tests move the time on by themselves,
// and each begins at START again.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: START }));
afterEach(() => void vi.useRealTimers());

const saying = (id: string, updatedAt: string) => ({ ...exampleLoad, id, createdAt: at(-DAY), updatedAt });

/**
 * What the server has: three loads last edited an hour before START, and a sync one minute before
 * it. Only times after that sync count as unsent.
 */
const sent = (): LocalData =>
  normalizePersonalItemData({
    ...createDefaultData(),
    rifles: [exampleRifle],
    loads: [saying('sent', at(-HOUR)), saying('right', at(-HOUR)), saying('wrong', at(-HOUR))],
    settings: { ...createDefaultData().settings, lastSyncAt: at(-MINUTE) },
    updatedAt: at(-HOUR),
  });

/** Edited before the clock was set a day ahead, and after. */
const editedAhead = (change: Partial<LocalData> = {}): LocalData =>
  normalizePersonalItemData({
    ...sent(),
    loads: [saying('sent', at(-HOUR)), saying('right', at(HOUR)), saying('wrong', at(DAY + 2 * HOUR))],
    updatedAt: at(DAY + 2 * HOUR),
    pendingSync: true,
    ...change,
  });

const editTimes = ({ loads }: LocalData) => loads.map(({ updatedAt }) => updatedAt);

// The correction happens 3 hours after START, when the last change, at 26 hours, is still 23 hours
// off. A clock seen to be a day ahead moves it to 26 - 24 = 2 hours; with nothing seen, those 23
// hours are all that is certain, and it lands on 3, which is now. The load edited at 1 hour stays,
// because the gap of 25 hours behind it marks where the wrong clock began. A session's times are
// no edits, so the year 2030 has no say in this.
test.each<[how: string, aheadMs: number, wrongMs: number, change?: object]>([
  ['seen to be put right', DAY, 2 * HOUR],
  ['put right while the app was closed', 0, 3 * HOUR],
  [
    'seen, and a session was imported whose chronograph is years ahead',
    DAY,
    2 * HOUR,
    {
      chronographSessions: [
        { id: 's', loadId: 'sent', capturedAt: '2030-01-01T08:00:00.000Z', updatedAt: at(DAY + HOUR) },
      ],
    },
  ],
])(
  'what was edited by a clock a day ahead is put right by no more than that, and alone: %s',
  (_, aheadMs, wrongMs, change) => {
    const right = withTimesPutRight(
      editedAhead(change),
      sent(),
      { nowMs: START + 3 * HOUR, aheadMs },
      'account',
    );
    expect(editTimes(right)).toEqual([at(-HOUR), at(HOUR), at(wrongMs)]);
    expect(right.updatedAt).toBe(at(3 * HOUR));
  },
);

test('what another phone’s clock has put ahead stays as all phones have it', () => {
  const server = editedAhead();
  const known = { nowMs: START + 3 * HOUR, aheadMs: 0 };
  // The server's last change has the same time as the document's, so that time has been shared
  // already and the document comes back as it was, although it lies 23 hours ahead.
  expect(withTimesPutRight(editedAhead(), server, known, 'account')).toEqual(editedAhead());
});

test('shots tell their true day, and nothing else of them changes, nor what came before them', () => {
  vi.setSystemTime(START + DAY);
  // Moves the clock on by a minute at each call, so that no two entries share a time.
  const now = () => {
    vi.setSystemTime(Date.now() + MINUTE);
    return nowIso();
  };
  const shooter = createShooter({ now, ledger: sent().calibration });
  shooter.startDay();
  const saved = [300, 400].map((distanceM) => shooter.enterResult(shooter.fire(distanceM)));
  const [sentLoad, ...others] = editedAhead().loads;
  // A velocity measured by the wrong clock: velocityAt tells what came before what, updatedAt only
  // whose edit was later. The two must part ways below.
  const measured = { velocityAt: at(DAY + HOUR), updatedAt: at(DAY + HOUR) };
  const wrong = editedAhead({
    calibration: shooter.ledger,
    dopeRecords: saved.reduce<StoredRecord[]>(withSavedResult, []),
    loads: [{ ...sentLoad!, ...measured }, ...others],
  });
  vi.setSystemTime(START + 3 * HOUR);
  // The seen day is too much here. The first shots follow the edit at 1 hour by less than 24
  // hours, so the search for the first wrong time would run back to that edit, and a day off it
  // ends before the last sync. The smaller shift of 23 hours is taken instead: 25 hours becomes 2,
  // and 26 becomes 3.
  const right = withTimesPutRight(wrong, sent(), { nowMs: Date.now(), aheadMs: DAY }, 'account');

  // Sealed entries may gain a corrected time but lose or change nothing, which is why this matches
  // members instead of asking for equality.
  const { shotEvents, legacyEvidence, ...history } = wrong.calibration;
  expect(right.calibration).toMatchObject(history);
  expect(right.calibration.shotEvents).toMatchObject(shotEvents);
  // No older edit than these beats what another phone has written meanwhile.
  expect(editTimes(right)).toEqual([at(2 * HOUR), at(HOUR), at(3 * HOUR)]);
  // With shots fired since the clock went wrong, only members that rank edits are moved. Moving
  // this one too could put the measurement before shots that it followed.
  expect(right.loads[0]?.velocityAt).toBe(measured.velocityAt);
  expect(right.calibration.shotEvents.map(isOnlyDayKnown)).toEqual([false, false]);
  const days = right.calibration.shotEvents.map((shot) => firedAt(shot).slice(0, 10));
  expect(days).toEqual(['2026-05-01', '2026-05-01']);
  // Half a day after START lies between the right times and the wrong ones, so no entry may be
  // left beyond it.
  expect(entriesIn(right.calibration).filter((entry) => madeAt(entry) > at(DAY / 2))).toEqual([]);
  // Only the day differs: the records keep createdAt and updatedAt, which are those of sealed
  // results and tell their order.
  expect(right.dopeRecords).toEqual(
    wrong.dopeRecords.map((record) => ({ ...record, observedAt: '2026-05-01' })),
  );
  expect(() => normalizeCalibrationLedger(JSON.parse(JSON.stringify(right.calibration)))).not.toThrow();
  // A phone that was set up from this one's data still has the former copy.
  for (const [own, others] of [
    [wrong, right],
    [right, wrong],
  ] as const) {
    // Whichever copy is the phone's own, the corrected times must win, or an old copy would bring
    // the wrong day back.
    const joined = joinCalibrationLedgers(own.calibration, others.calibration);
    // The document makes these anew of its DOPE records.
    expect({ ...joined, legacyEvidence }).toEqual({ ...right.calibration, legacyEvidence });
  }
});

test('a spoken DOPE record tells its true day, and edits of it by a wrong clock are no later than they were', () => {
  const spoken = (id: string, createdAt: string, updatedAt = createdAt) => ({
    ...{ id, createdAt, updatedAt, observedAt: createdAt.slice(0, 10) },
  });
  const server = { ...sent(), dopeRecords: [spoken('old', at(-DAY))] };
  // One record is new and one only edited ahead. Both times at 25 hours lie exactly a day after
  // the load's edit at 1 hour, which is just enough of a gap for them to count as the first wrong
  // ones.
  const wrong = editedAhead({
    dopeRecords: [spoken('new', at(DAY + HOUR)), spoken('old', at(-DAY), at(DAY + HOUR))],
  });
  const right = withTimesPutRight(wrong, server, { nowMs: START + 3 * HOUR, aheadMs: DAY }, 'account');
  // Without any shots createdAt moves as well, and the day follows it. The old record was made
  // before the clock went wrong, so it keeps its day and only its edit moves.
  expect(right.dopeRecords).toMatchObject([spoken('new', at(HOUR)), spoken('old', at(-DAY), at(HOUR))]);
});

test('a word on the zero tells its true day, and what is shot after another zero was entered counts from that', () => {
  vi.setSystemTime(START + DAY);
  let document = sent();
  // Reads the document anew at each call, so shots after the correction are timed by the corrected
  // ledger.
  const now = () => {
    vi.setSystemTime(Date.now() + MINUTE);
    return timeOfNextEntry(document);
  };
  const shooter = createShooter({ now, ledger: document.calibration });
  const stored = () => ({ ...document, rifles: [shooter.rifle], calibration: shooter.ledger });
  const shot = shooter.fire(100);
  shooter.enterResult(shot, { impactVertical: '+6' });
  document = withWordOnZero({ ...stored(), loads: [shooter.load] }, shot.snapshot.calculation, true);
  document = { ...document, updatedAt: now(), pendingSync: true };

  vi.setSystemTime(START + HOUR);
  document = withTimesPutRight(document, sent(), { nowMs: Date.now(), aheadMs: DAY }, 'account');
  const zero = zeroOfLoad(document, shot.snapshot.calculation);
  // Two minutes past the wrong day becomes two minutes past START.
  expect(zero).toMatchObject({ state: 'hits', since: at(2 * MINUTE) });

  shooter.ledger = document.calibration;
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200, updatedAt: at(HOUR) };
  const later = shooter.fire(100);
  const zeros = flightLedger(stored()).shotEvents.map(({ snapshot }) => snapshot.rifle.zeroDistanceM);
  // The clock says 1 hour again, yet the new shot is timed after the sealed ones, which are a day
  // ahead, because their order must hold. Each shot still has the zero that was entered when it
  // was fired: 100 for the first, 200 for the later one.
  expect([later.usedAt > at(DAY), zeros]).toEqual([true, [100, 200]]);
  shooter.enterResult(later, { impactVertical: '+13' });
  expect(nextClicksText({ ...stored(), loads: [shooter.load] }, later.id)).toMatch(/^Next at 100 m: /);
});
