/*
 * Checks how a ledger is read, reread, changed and proven, mostly on fixtures that are sent
 * through JSON to look like storage. Damaged input has to be refused with a readable message, and
 * what is accepted has to come out the same again. A spy on the digest function counts how much
 * hashing each path costs, so the tests clear it after their setup and before the calls they
 * measure. The last test follows a kept ledger from its quick opening to the full proof.
 */
import fc from 'fast-check';
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import * as sha256 from '../../shared/sha256';
import { listOf, membersOf } from '../../shared/stored-values';
import { at, profileVersion, rangeDay, storedLedger } from '../testing/ledger-fixture';
import { ledgerOfYears } from '../testing/ledger-of-years';
import {
  appendCalibrationProfileVersion,
  appendCalibrationRangeDay,
  createEmptyCalibrationLedger,
  ledgerFingerprint,
  normalizeCalibrationLedger,
  openedLedger,
  proveLedger,
  replaceCalibrationRangeDay,
} from './ledger';
import type { CalibrationLedger } from './ledger-types';
import { readablePart } from './readable-part';

/**
 * Without a mock implementation the spy still calls the real digest, so fingerprints stay correct
 * while the calls are counted.
 */
const digest = vi.spyOn(sha256, 'sha256Text');
afterAll(() => digest.mockRestore());

/**
 * The copy consists of new, unfrozen objects that the WeakSets of the ledger module don't know, so
 * reading it tests every rule again.
 */
const stored = (ledger: CalibrationLedger) => JSON.parse(JSON.stringify(ledger));

describe('reading a stored ledger', () => {
  test.each([[undefined], [null], [[]], ['ledger'], [6]])(
    '%j gives an empty one with the older evidence',
    (value) => {
      const ledger = normalizeCalibrationLedger(value, {
        dopeRecords: [{ id: 'a' }, { id: 'b' }, { id: 'a' }],
      });
      // The second 'a' adds nothing: a source record is taken over once.
      expect(ledger.legacyEvidence.map(({ sourceRecordId }) => sourceRecordId)).toEqual(['a', 'b']);
      expect({ ...ledger, legacyEvidence: [] }).toEqual(createEmptyCalibrationLedger());
    },
  );

  test('keeps the records as they are and repairs only what holds them', () => {
    const { shotEvents, profileVersions, ...others } = storedLedger();
    // Version 2 becomes 1, the text in place of a list becomes an empty list, and the unknown
    // member is dropped. The versions themselves must come through untouched.
    const value = { schemaVersion: 2, shotEvents: 'none', profileVersions, later: 1 };
    expect(normalizeCalibrationLedger(value)).toEqual({ ...createEmptyCalibrationLedger(), profileVersions });
    expect(normalizeCalibrationLedger({ ...others, shotEvents, profileVersions })).toEqual(storedLedger());
  });

  test('fails with a sentence whatever is damaged, and reads what is sound the same way twice', () => {
    const places = placesIn(storedLedger());
    // The round trip leaves only what storage can hold; -0, for one, becomes 0.
    const damage = fc.jsonValue({ maxDepth: 1 }).map((value) => JSON.parse(JSON.stringify(value)));
    fc.assert(
      fc.property(fc.constantFrom(...places), damage, (place, value) => {
        // Made anew for each run, because the damage is written into it.
        const ledger = storedLedger();
        // Walks to the object around the damaged member: for shotEvents, 0, id that is the first
        // shot, whose id is then replaced.
        const holder = place
          .slice(0, -1)
          .reduce((part, member) => part[member] as Holder, ledger as unknown as Holder);
        holder[place.at(-1)!] = value;
        let read: CalibrationLedger;
        try {
          read = normalizeCalibrationLedger(ledger);
        } catch (error) {
          // A TypeError would mean that the code stumbled over the value instead of refusing it.
          // The fixed example provokes one: an object whose toString is no function can't be put
          // into a message.
          expect(error).not.toBeInstanceOf(TypeError);
          const kept = JSON.stringify(atOnce(readablePart(ledger)));
          // Whatever is refused, no record may vanish from the readable part: each id that is
          // left, even a damaged one, must still be found in its text.
          for (const id of idsIn(ledger)) expect(kept).toContain(JSON.stringify(id));
          expect(normalizeCalibrationLedger(JSON.parse(kept).value)).toBeDefined();
          return;
        }
        expect(normalizeCalibrationLedger(stored(read))).toEqual(read);
      }),
      {
        numRuns: 500,
        examples: [[['calibrationWorkflowEvents', '1', 'evaluation', 'id'], { toString: '' }]],
      },
    );
  });
});

type Holder = Record<string, unknown>;

/** The path of every member at every depth. */
function placesIn(value: unknown): string[][] {
  // For { a: [5] } this gives the paths a and a, 0: lists and objects are places themselves,
  // besides what is in them.
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([member, part]) => [
    [member],
    ...placesIn(part).map((place) => [member, ...place]),
  ]);
}

/** Of the records as far as they still have one. */
const idsIn = (ledger: CalibrationLedger): unknown[] =>
  Object.values(ledger).flatMap((list) => listOf(list).flatMap((record) => membersOf(record).id ?? []));

describe('reading a ledger again', () => {
  const dopeRecords = [{ id: 'dope-1' }, { id: 'dope-2' }];
  const chronographSessions = [{ id: 'session-1' }];
  const sources = { dopeRecords, chronographSessions, fallbackCapturedAt: at(0) };
  const ledger = normalizeCalibrationLedger(storedLedger(), sources);
  beforeEach(() => void digest.mockClear());

  test('gives the same object while it and the older evidence are the same', () => {
    expect(normalizeCalibrationLedger(ledger, { ...sources, fallbackCapturedAt: at(1) })).toBe(ledger);
    // Another array with the same records must not count as a change, or every reading would test
    // the whole ledger again.
    expect(normalizeCalibrationLedger(ledger, { ...sources, dopeRecords: [...dopeRecords] })).toBe(ledger);
    expect(digest).not.toHaveBeenCalled();
  });

  test('digests only what is new', () => {
    const version = profileVersion('new');
    const record = { id: 'dope-3' };
    digest.mockClear();
    const next = normalizeCalibrationLedger(appendCalibrationProfileVersion(ledger, version), {
      ...sources,
      dopeRecords: [...dopeRecords, record],
    });
    expect(next.legacyEvidence).toHaveLength(5);
    // Both a version and a dope record are new, and one digest has to do; hashing older records
    // again would exceed it.
    expect(digest).toHaveBeenCalledTimes(1);
  });
});

describe('changing a ledger', () => {
  const ledger = normalizeCalibrationLedger(storedLedger());
  const [day] = ledger.rangeDays;

  test('appends what is new and knows what it has', () => {
    const added = profileVersion('new');
    // The very object that was passed in is stored, not a copy of it.
    expect(appendCalibrationProfileVersion(ledger, added).profileVersions.at(-1)).toBe(added);
    expect(appendCalibrationProfileVersion(ledger, profileVersion('base', { createdAt: at(9) }))).toBe(
      ledger,
    );
    const nextDay = rangeDay('day-2');
    expect(appendCalibrationRangeDay(ledger, nextDay).rangeDays).toEqual([day, nextDay]);
  });

  // The plan is the same and only later events are cut off, so it passes as a state of this day
  // but has another record fingerprint.
  const otherState = { ...day!, events: day!.events.slice(0, 1) };

  test('puts the next state of a Range Day in its place', () => {
    const more = appendCalibrationRangeDay(ledger, rangeDay('day-2'));
    expect(replaceCalibrationRangeDay(more, day!, otherState).rangeDays).toEqual([
      otherState,
      more.rangeDays[1],
    ]);
  });

  // Each case passes the checks that come before its own. The copy has a new id, so it gets as far
  // as the plan fingerprint; the last case has the right id and plan, and fails only because the
  // stored day differs from the expected one.
  test.each<[message: string, change: () => unknown]>([
    [
      'Range Day day already exists.',
      () => appendCalibrationRangeDay(ledger, rangeDay('day', { name: 'B' })),
    ],
    [
      'This exact Range Day plan is already stored.',
      () => appendCalibrationRangeDay(ledger, { ...day!, id: 'copy' }),
    ],
    [
      'Calibration profile base has conflicting immutable content.',
      () => appendCalibrationProfileVersion(ledger, profileVersion('base', { values: { bcG7: 0.31 } })),
    ],
    ['Range Day day-2 was not found.', () => replaceCalibrationRangeDay(ledger, rangeDay('day-2'), day!)],
    [
      'A Range Day transition cannot rewrite the locked plan identity.',
      () => replaceCalibrationRangeDay(ledger, day!, rangeDay('day', { name: 'B' })),
    ],
    [
      'Range Day changed since this transition was prepared.',
      () => replaceCalibrationRangeDay(ledger, otherState, day!),
    ],
  ])('%s', (message, change) => {
    // An Error is compared by its whole message, where a plain string would also match a part of
    // it.
    expect(change).toThrow(new Error(message));
  });
});

test('a ledger is known again after storage, and by nothing else that was recorded', () => {
  const { ledger } = ledgerOfYears(20);
  const again = normalizeCalibrationLedger(stored(ledger));
  expect(ledgerFingerprint(again)).toBe(ledgerFingerprint(ledger));
  const [shotEvents, dopeObservations] = [ledger.shotEvents.slice(1), ledger.dopeObservations.slice(1)];
  const others = [
    { ...ledger, shotEvents },
    { ...ledger, dopeObservations },
    { ...ledger, rangeDays: [] },
  ];
  // Leaving out one shot, one observation or the Range Days must each change the fingerprint.
  expect(others.map(ledgerFingerprint)).not.toContain(ledgerFingerprint(ledger));
});

test('a kept ledger opens, and takes new shots, before its history is digested; its proof finds what is damaged', () => {
  const kept = stored(ledgerOfYears(50).ledger);
  // Taken out here to be added later as the one new shot.
  const [shot] = kept.shotEvents.splice(-1);
  kept.dopeObservations.splice(-1);
  // The seal is left as it was, so it no longer fits the snapshot. Opening doesn't compare it; the
  // proof must.
  kept.shotEvents[40].snapshot.rifle.name = 'Another rifle';
  digest.mockClear();
  const opened = normalizeCalibrationLedger(kept, undefined, openedLedger);
  expect(normalizeCalibrationLedger(opened)).toBe(opened);
  // Spreading gives a ledger that isn't known yet, but its older records are still marked as
  // unproven, so only the seal of the added shot is compared.
  const withShot = (added: typeof shot) =>
    normalizeCalibrationLedger({ ...opened, shotEvents: [...opened.shotEvents, added] });
  const ledger = withShot(shot);
  // Fewer than one digest per kept shot shows that the history was left alone. This has to be
  // counted before the proofs below, which digest it.
  expect(digest.mock.calls.length).toBeLessThan(kept.shotEvents.length);
  expect(() => withShot({ ...shot, snapshotFingerprint: 'another' })).toThrow('snapshot fingerprint failed.');
  // The ledger with the added shot holds the same damaged record, so both proofs must name it.
  for (const unproven of [opened, ledger]) {
    const damage = `${kept.shotEvents[40].id} snapshot fingerprint failed.`;
    expect(() => atOnce(proveLedger(unproven))).toThrow(damage);
  }
});
