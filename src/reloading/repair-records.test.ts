/*
 * These tests run the two list repairs on rows shaped as storage would return them. For batches
 * they check object identity as well as content, since a list with nothing to repair has to come
 * back as the very same array. The draft test passes the result of one repair into a second,
 * because a draft may be finished only on a later run.
 */
import { expect, test } from 'vitest';
import { storedBatchFromRecord } from './batch/batch-row';
import { createReloadPhotoDraft } from './photo/draft';
import { repairReloadBatches, repairReloadPhotoDrafts } from './repair-records';
import { newBatch } from './testing/batches';

/**
 * A trip through JSON drops undefined properties and shares no objects with the source, as with
 * rows that were really stored.
 */
const read = (value: unknown) => JSON.parse(JSON.stringify(value));

test('a sound list comes back as the same object, and one changed row costs the others nothing', () => {
  const rows = read([newBatch(), newBatch({ id: 'reload-2' })].map((batch) => storedBatchFromRecord(batch)));
  expect(repairReloadBatches(rows)).toBe(rows);
  const [first, second] = repairReloadBatches([
    rows[0],
    { ...rows[1], trashedAt: '2026-05-02T06:00:00.000Z' },
  ]);
  expect(first).toBe(rows[0]);
  expect(second).toMatchObject({ lifecycle: { state: 'trashed' }, recordV2: rows[1].recordV2 });
});

// Both dates are blank here, the row's and the record's, so the record doesn't count as whole and
// the last choice in dated(), UNDATED, is what remains.
test('a batch whose date was emptied keeps its rounds', () => {
  const row = read(storedBatchFromRecord(newBatch()));
  const [repaired] = repairReloadBatches([
    { ...row, loadedAt: '', recordV2: { ...row.recordV2, loadedAt: '' } },
  ]);
  expect(repaired!.recordV2).toMatchObject({ loadedAt: 'Undated', pages: row.recordV2.pages });
});

test('a row that makes no batch stays as it is', () => {
  const rows = [{ id: 'reload-1', lot: 'A', recordV2: { id: 'x' } }];
  expect(repairReloadBatches(rows)).toBe(rows);
});

// A blank id counts as none. The second row has the same values in another key order, so the new
// id must depend on the values and not on their order.
test('a batch without an id gets one, the same on every phone', () => {
  const [row] = repairReloadBatches([{ lot: 'A', rounds: 50, id: ' ' }]);
  expect(row!.id).toMatch(/^reload-\w{8}$/);
  expect(repairReloadBatches([{ rounds: 50, id: ' ', lot: 'A' }])).toEqual([row]);
});

// With activeLoadId '' a draft without a load counts as finished; with 'load' the same draft no
// longer does and is repaired again. The entry that has nothing but an id yields no draft and
// drops out.
test('a draft without a load takes the active one as soon as there is one', () => {
  const draft = createReloadPhotoDraft({
    id: 'a',
    ownerUserId: '',
    loadId: '',
    localImageUri: 'file:///1.jpg',
  });
  const drafts = repairReloadPhotoDrafts([draft, { id: 'b' }], { ownerUserId: 'anna', activeLoadId: '' });
  expect(drafts).toMatchObject([{ id: 'a', ownerUserId: 'anna', loadId: '' }]);
  expect(repairReloadPhotoDrafts(drafts, { ownerUserId: 'anna', activeLoadId: 'load' })).toMatchObject([
    { loadId: 'load' },
  ]);
});
