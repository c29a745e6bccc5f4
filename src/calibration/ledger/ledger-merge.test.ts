import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import {
  appliedCalibration,
  at,
  observation,
  profileVersion,
  proposal,
  rangeDay,
  shot,
  storedLedger,
} from '../testing/ledger-fixture';
import { createEmptyCalibrationLedger, normalizeCalibrationLedger } from './ledger';
import { joinCalibrationLedgers, mergeCalibrationLedgerStates as merge } from './ledger-merge';
import type { CalibrationLedger, CalibrationWorkflowEvent, RangeDayEvent } from './ledger-types';
import { isContradicted } from './legacy-evidence';

function ledgerOf(lists: Partial<CalibrationLedger>): CalibrationLedger {
  return normalizeCalibrationLedger({ ...createEmptyCalibrationLedger(), ...lists });
}

const [a, b, c] = [shot('a', 100), shot('b', 200), shot('c', 300)];

const started: RangeDayEvent = { id: 'started', type: 'started', at: at(1), actorId: 'owner' };
const completed: RangeDayEvent = { id: 'completed', type: 'completed', at: at(9), actorId: 'owner' };

/** A calibration that one phone proposed and applied on its own. */
const appliedAlone = (name: string, minute: number, loadId?: string): CalibrationLedger =>
  ledgerOf(appliedCalibration(name, [at(minute), at(minute + 1), at(minute + 2)], undefined, loadId));

/** The same proposal, turned down on the other phone. */
function rejected({ calibrationWorkflowEvents, ...lists }: CalibrationLedger): Partial<CalibrationLedger> {
  const events = calibrationWorkflowEvents.map((event) => {
    if (event.type !== 'applied') return event;
    const { profileVersion: _, ...decision } = event;
    return { ...decision, id: 'rejected', type: 'rejected' } as CalibrationWorkflowEvent;
  });
  return { ...lists, calibrationWorkflowEvents: events };
}

/** What of a ledger is in another one, as evidence or in its own list. */
function isKept(ledger: CalibrationLedger, { id }: { id: string }): boolean {
  const { legacyEvidence, rangeDays, schemaVersion: _, ...lists } = ledger;
  const steps = rangeDays.flatMap(({ events }) => events);
  const snapshots = legacyEvidence.map(({ snapshot }) => snapshot);
  const records: { id?: unknown }[] = [...Object.values(lists).flat(), ...rangeDays, ...steps, ...snapshots];
  return records.some((record) => record.id === id);
}

describe('two phones that tell different stories', () => {
  test.each<[message: string, local: Partial<CalibrationLedger>, server: Partial<CalibrationLedger>]>([
    [
      'Shot event a has conflicting immutable content.',
      { shotEvents: [a] },
      { shotEvents: [{ ...a, targetId: 'other' }] },
    ],
    [
      'Calibration profile version base has conflicting immutable content.',
      { profileVersions: [profileVersion('base')] },
      { profileVersions: [profileVersion('base', { values: { bcG7: 0.31 } })] },
    ],
    [
      'Range Day day has conflicting immutable plan content.',
      { rangeDays: [rangeDay('day')] },
      { rangeDays: [rangeDay('day', { name: 'Autumn' })] },
    ],
    [
      'Range Day day contains duplicate lifecycle transitions.',
      { rangeDays: [rangeDay('day', { events: [started, completed] })] },
      { rangeDays: [rangeDay('day', { events: [started, { ...completed, id: 'other' }] })] },
    ],
    [
      'Shot event a has an ambiguous observation correction chain.',
      { shotEvents: [a], dopeObservations: [observation('mine', a)] },
      { shotEvents: [a], dopeObservations: [observation('yours', a)] },
    ],
    [
      'Calibration APPLY event applied-later creates a fork instead of advancing the current profile head.',
      appliedAlone('later', 10),
      appliedAlone('first', 5),
    ],
    [
      'Calibration proposal proposal-one cannot be both applied and rejected.',
      appliedAlone('one', 5),
      rejected(appliedAlone('one', 5)),
    ],
  ])('are refused, or joined with the server’s standing: %s', (message, local, server) => {
    const [own, others] = [ledgerOf(local), ledgerOf(server)];
    expect(() => merge(own, others)).toThrow(new Error(message));

    const joined = joinCalibrationLedgers(own, others);
    expect(merge(joined, others)).toEqual(joined);
    const steps = own.rangeDays.flatMap(({ events }) => events);
    for (const record of [
      own.shotEvents,
      own.dopeObservations,
      own.calibrationWorkflowEvents,
      steps,
    ].flat()) {
      expect(isKept(joined, record)).toBe(true);
    }
    expect(joined.legacyEvidence.filter(isContradicted).length).toBeGreaterThan(0);
    // Meeting again adds nothing.
    expect(joinCalibrationLedgers(joined, others)).toEqual(joined);
  });

  test('keep all that one contradiction doesn’t touch', () => {
    const own = ledgerOf({
      shotEvents: [a, b, c],
      dopeObservations: [observation('mine', a), observation('of b', b), observation('of c', c)],
      rangeDays: [rangeDay('day', { events: [started, completed] })],
    });
    const others = ledgerOf({ shotEvents: [a], dopeObservations: [observation('yours', a)] });
    const joined = joinCalibrationLedgers(own, others);
    expect(joined.dopeObservations.map(({ id }) => id).sort()).toEqual(['of b', 'of c', 'yours']);
    expect(joined.rangeDays).toEqual(own.rangeDays);
    expect(joined.legacyEvidence.map(({ snapshot }) => snapshot.id)).toEqual(['mine']);
  });
});

test('the records of the first phone come first, then those that only the other has', () => {
  const merged = merge(ledgerOf({ shotEvents: [a, b] }), ledgerOf({ shotEvents: [b, c] }));
  expect(merged.shotEvents).toEqual([a, b, c]);
});

test('a Range Day that was started here and completed there has both events in order', () => {
  const merged = merge(
    ledgerOf({ rangeDays: [rangeDay('day', { events: [completed, started] })] }),
    ledgerOf({ rangeDays: [rangeDay('day', { events: [started] })] }),
  );
  expect(merged.rangeDays[0]?.events).toEqual([started, completed]);
});

test('the steps of both phones come in the order they happened', () => {
  const merged = merge(appliedAlone('x', 11), appliedAlone('y', 10, 'load-2'));
  expect(merged.calibrationWorkflowEvents.map(({ id }) => id)).toEqual([
    'proposed-y',
    'proposed-x',
    'review_started-y',
    'applied-y',
    'review_started-x',
    'applied-x',
  ]);
});

test('of two copies of older evidence the one captured later stays', () => {
  const copy = (capturedAt: string, notes: string) =>
    normalizeCalibrationLedger(null, { dopeRecords: [{ id: 'old', capturedAt, notes }] });
  const notesOf = (merged: CalibrationLedger) => merged.legacyEvidence.map(({ snapshot }) => snapshot.notes);
  expect(notesOf(merge(copy(at(1), 'mine'), copy(at(2), 'yours')))).toEqual(['yours']);
  expect(notesOf(merge(copy(at(1), 'mine'), copy(at(1), 'yours')))).toEqual(['mine']);
});

describe('the same profile version made on two phones', () => {
  const versionAt = (minute: number) => profileVersion('base', { createdAt: at(minute) });
  const proposed = (name: string, minute: number): Partial<CalibrationLedger> => {
    const record = proposal(name, [], { baseProfile: versionAt(minute) });
    const event = {
      id: `${name}-proposed`,
      proposalId: name,
      type: 'proposed',
      at: at(30),
      actorId: 'owner',
    };
    return {
      profileVersions: [versionAt(minute)],
      calibrationProposals: [record],
      calibrationWorkflowEvents: [
        { ...event, proposalFingerprint: record.reviewFingerprint } as CalibrationWorkflowEvent,
      ],
    };
  };

  test.each<
    [kept: number, case_: string, local: Partial<CalibrationLedger>, server: Partial<CalibrationLedger>]
  >([
    [
      1,
      'no proposal stands on either',
      { profileVersions: [versionAt(2)] },
      { profileVersions: [versionAt(1)] },
    ],
    [2, 'one phone has a proposal', proposed('mine', 2), { profileVersions: [versionAt(1)] }],
    [1, 'both have a proposal', proposed('mine', 2), proposed('yours', 1)],
  ])('stays once, in the copy of minute %i, when %s', (minute, _case, local, server) => {
    for (const merged of [
      merge(ledgerOf(local), ledgerOf(server)),
      merge(ledgerOf(server), ledgerOf(local)),
    ]) {
      expect(merged.profileVersions).toEqual([versionAt(minute)]);
    }
  });
});

describe('whatever the phones hold', () => {
  const shots = [a, b, c, shot('d', 400)];
  const observations = shots.map((fired) => observation(`seen-${fired.id}`, fired));
  const evidence = [1, 2, 3].map((minute) => ({ id: 'old', capturedAt: at(minute), notes: minute }));
  /** Any part of one history, as it can reach a phone. */
  const phone = fc
    .record({
      fired: fc.subarray(shots),
      seen: fc.subarray(observations),
      events: fc.constantFrom([], [started], [started, completed]),
      versionMinute: fc.nat(3),
      old: fc.subarray(evidence, { maxLength: 1 }),
    })
    .map(({ fired, seen, events, versionMinute, old }) =>
      normalizeCalibrationLedger(
        {
          shotEvents: fired,
          dopeObservations: seen.filter(({ shotEventId }) => fired.some(({ id }) => id === shotEventId)),
          rangeDays: [rangeDay('day', { events })],
          profileVersions: [profileVersion('base', { createdAt: at(versionMinute) })],
        },
        { dopeRecords: old },
      ),
    );

  /** The records without the order in which a phone keeps them. */
  const contentOf = (ledger: CalibrationLedger) =>
    Object.values(ledger).map((list) =>
      Array.isArray(list) ? new Map(list.map((item) => [item.id, item])) : list,
    );

  test('all end with the same records, in whatever order they meet', () => {
    fc.assert(
      fc.property(phone, phone, phone, (first, second, third) => {
        const content = contentOf(merge(merge(first, second), third));
        expect(contentOf(merge(third, merge(second, first)))).toEqual(content);
        expect(contentOf(merge(merge(third, first), second))).toEqual(content);
      }),
    );
  });

  test('meeting again changes nothing', () => {
    fc.assert(
      fc.property(phone, phone, (first, second) => {
        const merged = merge(first, second);
        expect(merge(merged, second)).toEqual(merged);
        expect(merge(merged, merged)).toEqual(merged);
      }),
    );
    const whole = normalizeCalibrationLedger(storedLedger());
    expect(merge(whole, whole)).toEqual(whole);
  });
});
