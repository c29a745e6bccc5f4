/*
 * Checks how a batch is named and how its charge is worded, mostly on rows made by
 * `storedBatchFromRecord`, the form in which the book reads them.
 */
import { expect, test } from 'vitest';
import { storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { newBatch } from '../testing/batches';
import { batchName, loadedText, nameOfBatch } from './card-texts';

/**
 * The number changes with the id: `reload-1` gives ELOAD1 and `reload-2` gives ELOAD2.
 */
const NUMBER = '20260501-ELOAD1';
const named = (lot: string, handwrittenBatchNumber: string | null, id = 'reload-1'): ReloadRecordBatch => ({
  ...newBatch({ id, lot }),
  handwrittenBatchNumber,
});

// The lot goes before the handwritten number, and the batch's own number is the last resort.
test.each([
  [named('Winter', '12'), 'Winter'],
  [named('', '12'), '12'],
  [named('', null), NUMBER],
])('a batch goes by the name or number that its owner gave it: %#', (batch, name) => {
  const row = storedBatchFromRecord(batch);
  expect([batchName(row, { reloadBatches: [row] }), nameOfBatch(batch)]).toEqual([name, name]);
});

test('batches of one name are told apart by the number on their paper', () => {
  const reloadBatches = [named('Winter', null), named('Winter', null, 'reload-2')].map((batch) =>
    storedBatchFromRecord(batch),
  );
  expect(reloadBatches.map((row) => batchName(row, { reloadBatches }))).toEqual([
    `Winter (${NUMBER})`,
    'Winter (20260501-ELOAD2)',
  ]);
});

// 43.98 gr × 0.0648 is 2.85 g, so the grams are told too; 44 gr would be about 2.851 g and stays
// in grains alone.
test.each([
  [43.98, '43.98 gr (2.85\u00a0g)'],
  [44, '44 gr'],
])('whoever weighs in grams reads both: %d gr', (powderChargeGrains, told) => {
  const row = storedBatchFromRecord(newBatch({ powderChargeGrains }));
  expect(loadedText({ ...row, powder: '' })).toBe(told);
});
