/*
 * Checks how the register of older evidence is made from a document's sources and an earlier
 * register. `register` calls the normalizer with the sources first, and `asStored` sends its
 * result through JSON, which shortens entries of standing sources to mentions. Tests that chain
 * the two act out a save and a reload; those that hand a register straight back act out an update
 * in memory.
 */
import { describe, expect, test } from 'vitest';
import { recordFingerprint } from '../../shared/record-integrity';
import { at } from '../testing/ledger-fixture';
import type { LegacyEvidenceRecord } from './ledger-types';
import { type LegacySources, normalizeLegacyEvidenceRecords } from './legacy-evidence';

const register = (sources: LegacySources, stored?: unknown) =>
  normalizeLegacyEvidenceRecords(stored, sources);
/**
 * JSON calls the hidden `toJSON` of an entry whose source is in the document, which leaves its id,
 * source kind, source id and time. Other entries are written with their getters worked out.
 */
const asStored = (entries: readonly LegacyEvidenceRecord[]) => JSON.parse(JSON.stringify(entries));

test('holds DOPE records first, then chronograph sessions, each with why it is excluded', () => {
  // An empty trace will do, since a shot needs just a string `shotId` and an array as `trace`. A
  // single shot without one, as in 'untraced', turns the whole session to `requires_reimport`.
  const shots = [{ shotId: '1', trace: [] }];
  const session = (id: string, source: string, labradarImport?: object) => ({ id, source, labradarImport });
  const entries = register({
    chronographSessions: [
      session('structured', 'labradar', { shots }),
      session('flat', 'labradar'),
      session('empty', 'labradar', { shots: [] }),
      session('untraced', 'labradar', { shots: [...shots, { shotId: '2' }] }),
      session('garmin', 'garmin', { shots }),
    ],
    dopeRecords: [{ id: 'dope' }],
  });
  expect(entries.map(({ sourceRecordId, status }) => [sourceRecordId, status])).toEqual([
    ['dope', 'record_only_legacy'],
    ['structured', 'structured_record_only'],
    ['flat', 'requires_reimport'],
    ['empty', 'requires_reimport'],
    ['untraced', 'requires_reimport'],
    ['garmin', 'record_only_legacy'],
  ]);
  expect(entries.every((entry) => entry.eligibleForCalibrationFit === false)).toBe(true);
});

test('follows its source while that exists and keeps the last copy afterwards', () => {
  const first = register({ dopeRecords: [{ id: 'a', notes: 'old' }, { id: 'b' }] });
  const edited = register({ dopeRecords: [{ id: 'a', notes: 'new' }] }, first);
  expect(edited.map(({ snapshot }) => snapshot)).toEqual([{ id: 'a', notes: 'new' }, { id: 'b' }]);
  expect(edited[0]?.sourceFingerprint).toBe(recordFingerprint({ id: 'a', notes: 'new' }));
  expect(register({ dopeRecords: [] }, edited)).toEqual(edited);
});

test('is written without what stands beside it, and whole once that has gone', () => {
  const dopeRecords = [{ id: 'a', notes: 'Gusts' }, { id: 'b' }];
  // A dropped session has no place in the document, so its entry is written whole while 'a' and
  // 'b' become mentions.
  const sources = { dopeRecords, droppedSessions: [{ id: 'c', meanFps: 2700 }], fallbackCapturedAt: at(1) };
  const written = asStored(register(sources));
  const readAgain = register({ dopeRecords, fallbackCapturedAt: at(2) }, written);
  expect(written.map(({ snapshot }: LegacyEvidenceRecord) => snapshot)).toEqual([
    undefined,
    undefined,
    { id: 'c', meanFps: 2700 },
  ]);
  expect(readAgain).toEqual(register(sources));
  // With 'a' gone from the sources, its entry is copied without `toJSON` and so written whole. 'b'
  // is still a mention, which the next line loses for want of a source.
  const withoutNotes = asStored(register({ dopeRecords: dopeRecords.slice(1) }, readAgain));
  expect(register({}, withoutNotes)).toEqual([readAgain[0], readAgain[2]]);
});

test('drops a stored entry that names no source or has no fingerprint, and rebuilds it from its source', () => {
  const [a, b] = register({ dopeRecords: [{ id: 'a' }, { id: 'b' }] });
  const damaged = [{ ...a, sourceFingerprint: '' }, { ...b, sourceRecordId: ' ' }, null, b];
  // 'b' leads because its intact entry came from the stored list; 'a' is made anew and appended.
  expect(register({ dopeRecords: [{ id: 'a' }] }, damaged)).toEqual([b, a]);
});

describe('the time of an entry', () => {
  // Times are tried as observed, captured, updated, created, then the fallback. The bare date and
  // the null are passed over, and 10:02 at +02:00 comes out as 08:02 UTC.
  test.each<[source: object, time: string]>([
    [{ observedAt: at(1), createdAt: at(2) }, at(1)],
    [{ observedAt: '2026-05-01', capturedAt: null, updatedAt: '2026-05-01T10:02:00+02:00' }, at(2)],
    [{}, at(9)],
  ])('of %j is %s', (source, time) => {
    expect(register({ dopeRecords: [source], fallbackCapturedAt: at(9) })[0]?.capturedAt).toBe(time);
  });

  test('is the beginning of time when nothing tells', () => {
    expect(register({ dopeRecords: [{}], fallbackCapturedAt: 'never' })[0]?.capturedAt).toBe(
      '1970-01-01T00:00:00.000Z',
    );
  });

  test('stays when the source has none of its own, though the document and the source change', () => {
    const first = register({ dopeRecords: [{ id: 'a' }], fallbackCapturedAt: at(1) });
    const stored = asStored(first);
    // The stored time at(1) is tried before the fallback at(2); otherwise the entry would move
    // with each save of the document.
    const later = register({ dopeRecords: [{ id: 'a', notes: 'new' }], fallbackCapturedAt: at(2) }, stored);
    expect(later[0]).toMatchObject({ capturedAt: at(1), snapshot: { notes: 'new' } });
  });
});

test('ids stay apart and stay the same for sources whose ids read alike', () => {
  // The first two both clean to `dope-1-a`, and the long ones share their first 80 characters,
  // where the id is cut. The later of each pair gets eight characters of a digest appended.
  const dopeRecords = [
    { id: 'dope 1/a' },
    { id: 'dope-1-a' },
    { id: 'x'.repeat(81) },
    { id: 'x'.repeat(82) },
  ];
  const first = register({ dopeRecords });
  const ids = first.map(({ id }) => id);
  expect(ids[0]).toBe('legacy-dope-dope-1-a');
  expect(new Set(ids).size).toBe(4);
  const others = { dopeRecords: dopeRecords.slice(1) };
  // The entry of 'dope 1/a' outlives its source and still holds the plain id, so 'dope-1-a' keeps
  // its digest when ids are worked out again.
  const readAgain = register(others, asStored(register(others, first)));
  expect(readAgain.map(({ id }) => id)).toEqual(ids);
});
