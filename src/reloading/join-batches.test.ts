/*
 * Checks that two phones' versions of one reload batch join into the same list whichever phone
 * does the joining. Both versions descend from `begun`: `saved` applies changes to a row and
 * stores it at a given minute, and `join` plays the part of the lineage by telling which marks
 * both phones already knew. `joined` runs the join in both directions and hands back rows together
 * with their readable batches. The tables then cover changes that fit into one batch and
 * contradictions that leave a second record, followed by single cases for rows without
 * `fieldTimes` and for removed pages.
 */
import { expect, test } from 'vitest';
import { contentMark, markOf } from '../document/join/lineage';
import type { ChangedBy } from '../document/join/sides';
import type { StoredRecord } from '../document/local-data';
import { type ReloadBatchRow, storedBatchFromRecord } from './batch/batch-row';
import type { ReloadRecordBatch } from './batch/batch-types';
import { loadedChargeText } from './batch/charge';
import { appendIndividualRoundsPage } from './batch/create-batch';
import { setManualReloadRoundValue } from './batch/manual-entry';
import { recordBatchOf } from './batch/stored-batches';
import { reloadBatches } from './document-parts';
import { cellOfRound, newBatch } from './testing/batches';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from './worksheet/own-templates';

/**
 * Minutes are padded to two digits so that the text stays a valid ISO time: `at(5)` gives 08:05.
 * It holds for 0 to 59 only.
 */
const at = (minute: number) => `2026-05-01T08:${String(minute).padStart(2, '0')}:00.000Z`;
/**
 * Stands in the stored row beside the batch's own values; the first table checks that a join
 * doesn't lose it.
 */
const ROUNDS = { cartridge: '308 Winchester', powder: 'Varget', bullet: '168 HPBT' };
/**
 * The common ancestor, stored at minute 0. Its charge of 41 and its lot and notes "First" are what
 * the expected values below fall back on wherever neither phone changed them.
 */
const begun = storedBatchFromRecord(
  newBatch({
    powderChargeGrains: 41,
    lot: 'First',
    notes: 'First',
    template: INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE,
    createdAt: at(0),
  }),
  ROUNDS,
);

/**
 * Changes return a new batch and leave the given one alone, so both phones can start from the same
 * `begun`.
 */
type Change = (batch: ReloadRecordBatch) => ReloadRecordBatch;
const saying =
  (words: Partial<ReloadRecordBatch>): Change =>
  (batch) => ({ ...batch, ...words });
const charge = (powderChargeGrains: number) => saying({ powderChargeGrains });
/**
 * Rounds count from 1 and a page holds twelve: round 12 is page 1, row 11, and round 13 is page 2,
 * row 0. A round beyond the first page needs `appendIndividualRoundsPage` first.
 */
const coal =
  (round: number, value: string): Change =>
  (batch) =>
    setManualReloadRoundValue(
      batch,
      { pageIndex: Math.ceil(round / 12), rowIndex: (round - 1) % 12, fieldKey: 'coal' },
      value,
    );
/**
 * Enters a weighed charge for round 1 only, as text, whereas `charge` sets the number for the
 * whole batch.
 */
const weighed =
  (value: string): Change =>
  (batch) =>
    setManualReloadRoundValue(batch, { pageIndex: 1, rowIndex: 0, fieldKey: 'powder_charge' }, value);
/**
 * Adds to the files that are already there, while `photographed` puts its one photo in place of
 * the whole list.
 */
const printed =
  (id: string): Change =>
  (batch) => ({
    ...batch,
    artifactRefs: [
      ...batch.artifactRefs,
      { id, kind: 'pdf', uri: `file:///${id}`, createdAt: at(1), caption: null },
    ],
  });
const photographed =
  (id: string): Change =>
  (batch) => ({
    ...batch,
    artifactRefs: [{ id, kind: 'photo', uri: `file:///${id}`, createdAt: at(1), caption: null }],
  });

/** What a phone's storage holds after somebody has saved the batch there. */
function saved(row: StoredRecord, minute: number, ...changes: Change[]): StoredRecord {
  // Changes apply from left to right, each to the result of the one before.
  const batch = changes.reduce((current, change) => change(current), recordBatchOf(row as ReloadBatchRow)!);
  // The old row goes in as the second argument, as `ROUNDS` does for `begun`.
  const next = storedBatchFromRecord({ ...batch, updatedAt: at(minute) }, row);
  // `edited` gets the list before and after the save, because a row's `fieldTimes` can only come
  // from comparing the two.
  return reloadBatches.edited!([row], [next])[0]!;
}

/** The same on a phone whose release doesn't note what was changed. */
function savedByOlder(row: StoredRecord, minute: number, change: Change): StoredRecord {
  // Saves in the usual way and then drops `fieldTimes`, so the join can't tell from this row which
  // fields were touched.
  const { fieldTimes, ...older } = saved(row, minute, change);
  return older;
}

/** Both phones know the versions that were there before they parted. */
function join(local: StoredRecord[], remote: StoredRecord[], before: StoredRecord[] = [begun]) {
  // Known are the content of the earlier rows and their ids at minutes 0 and 1. A change that
  // should count as new must therefore be saved at minute 2 or later.
  const known = new Set(
    before.flatMap((row) => [contentMark(row), ...[0, 1].map((minute) => markOf(row.id, at(minute)))]),
  );
  // With one mark known and the other not, the unknown one is the newer: a known `own` beside an
  // unknown `others` gives "remote". If both or neither are known, neither side can be called the
  // older, which gives "both".
  const changedBy: ChangedBy = (own, others) => {
    if (own === others) return null;
    if (known.has(own) === known.has(others)) return 'both';
    return known.has(own) ? 'remote' : 'local';
  };
  return reloadBatches.join({ local, remote, changedBy });
}

/** The joined list, which has to be the same on either phone. */
function joined(one: StoredRecord, other: StoredRecord) {
  const rows = join([one], [other]);
  // Swapping the sides must not alter even the order of the rows, or two phones would go on
  // correcting each other.
  expect(join([other], [one])).toEqual(rows);
  return rows.map((row) => ({ row, batch: recordBatchOf(row as ReloadBatchRow)! }));
}

test.each<[string, Change, Change, (batch: ReloadRecordBatch) => unknown, unknown]>([
  [
    'a lowered charge and a later note',
    charge(39.5),
    saying({ notes: 'Windy' }),
    (batch) => [loadedChargeText(batch), batch.notes],
    ['39.5', 'Windy'],
  ],
  [
    'a lowered charge and a later print',
    charge(39.5),
    printed('report'),
    (batch) => [loadedChargeText(batch), batch.artifactRefs.length],
    ['39.5', 1],
  ],
  [
    'prints on both phones',
    printed('one'),
    printed('two'),
    ({ artifactRefs }) => artifactRefs.map(({ id }) => id).sort(),
    ['one', 'two'],
  ],
  [
    'notes on both phones, one of which corrected what stood there',
    saying({ notes: 'Corrected\nA' }),
    saying({ notes: 'First\nB' }),
    ({ notes }) => notes,
    'Corrected\nA\nB',
  ],
  [
    'photographed sheets on both phones',
    photographed('one'),
    photographed('two'),
    ({ artifactRefs }) => artifactRefs.map(({ id }) => id).sort(),
    ['one', 'two'],
  ],
  [
    'rounds measured here and there, some on a new page on each',
    (batch) => coal(13, '71.3')(coal(1, '71.1')(appendIndividualRoundsPage(batch))),
    (batch) => coal(14, '71.4')(coal(2, '71.2')(appendIndividualRoundsPage(batch))),
    (batch) => [
      ...[1, 2, 13, 14].map((round) => cellOfRound(batch, round).proposed),
      batch.aggregate.measuredRoundCount,
    ],
    [71.1, 71.2, 71.3, 71.4, 4],
  ],
  [
    'one charge and one length, each written in another way',
    (batch) => coal(1, '71.20')(weighed('40.5')(charge(40.5)(batch))),
    (batch) => coal(1, '71,2')(weighed('40,50')(charge(40.5)(batch))),
    (batch) => [batch.powderChargeGrains, cellOfRound(batch, 1).proposed],
    [40.5, 71.2],
  ],
])('%s make one batch', (_, first, second, told, all) => {
  const [one, ...copies] = joined(saved(begun, 5, first), saved(begun, 6, second));
  expect(copies).toEqual([]);
  expect(told(one!.batch)).toEqual(all);
  // The row repeats the charge outside the batch, and the two must agree after a join.
  expect(one!.row).toMatchObject({ ...ROUNDS, powderChargeGrains: one!.batch.powderChargeGrains });
});

// The last column lists charge and lot of the kept record first and of its copy second. In the
// last case 39.5 stands in both, since only one phone touched the charge, while the contested lot
// gives B, the later, and then A.
test.each<[string, Change[], Change[], [string, string][]]>([
  [
    'the lower charge stands, whoever was later',
    [charge(39.5)],
    [charge(40)],
    [
      ['39.5', 'First'],
      ['40', 'First'],
    ],
  ],
  [
    'of one round’s weighed charges, too',
    [weighed('40.9')],
    [weighed('41.2')],
    [
      ['40.9', 'First'],
      ['41.2', 'First'],
    ],
  ],
  [
    'the later name stands',
    [saying({ lot: 'A' })],
    [saying({ lot: 'B' })],
    [
      ['41', 'B'],
      ['41', 'A'],
    ],
  ],
  [
    'a charge that only one has changed is in both',
    [charge(39.5), saying({ lot: 'A' })],
    [saying({ lot: 'B' })],
    [
      ['39.5', 'B'],
      ['39.5', 'A'],
    ],
  ],
])('of what contradicts each other both accounts are kept: %s', (_, first, second, told) => {
  const accounts = [saved(begun, 5, ...first), saved(begun, 6, ...second)] as const;
  const rows = joined(...accounts);
  expect(rows.map(({ batch }) => [loadedChargeText(batch), batch.lot])).toEqual(told);
  const [kept, copy] = rows.map(({ row }) => row);
  // A copy points to the record it was split from, and the batch inside it carries the copy's own
  // id instead of the original's.
  expect(copy).toMatchObject({ copyOf: kept!.id, recordV2: { id: copy!.id } });
  // A phone or server that was set up from an older copy brings nothing new.
  for (const account of accounts) expect(join([kept!, copy!], [account])).toEqual([kept, copy]);
});

test('beside the later note of an older release, which doesn’t say what it changed, the lowered charge stands', () => {
  // This row still says 41 grains, though nobody entered that anew. Without `fieldTimes` it can't
  // be told from a deliberate 41, so a copy keeps it.
  const older = savedByOlder(begun, 6, saying({ notes: 'Windy' }));
  const rows = joined(saved(begun, 5, charge(39.5)), older);
  expect(rows.map(({ batch }) => [loadedChargeText(batch), batch.notes])).toEqual([
    ['39.5', 'Windy'],
    ['41', 'Windy'],
  ]);
});

test('a sheet that one phone has taken out of the batch stays out, whatever else the other one has changed', () => {
  // Saved at minute 1, which `join` counts as known to both phones. The second page and the photo
  // are thus common ground, and their absence from `takenOut` is a removal, not something that
  // phone has yet to hear of.
  const sheet = saved(
    begun,
    1,
    (batch) => coal(13, '71')(appendIndividualRoundsPage(batch)),
    photographed('p'),
  );
  // Round 13 is on the second page, so cutting back to one page removes a measured round as well.
  const takenOut = saved(sheet, 2, (batch) => ({
    ...batch,
    pages: batch.pages.slice(0, 1),
    artifactRefs: [],
  }));
  const noted = saved(sheet, 3, saying({ notes: 'Windy' }));
  const [{ batch } = { batch: newBatch() }, ...copies] = joined(takenOut, noted);
  expect(copies).toEqual([]);
  expect(batch).toMatchObject({ notes: 'Windy', pages: { length: 1 }, artifactRefs: [] });
});
