/*
 * Makes a batch of the wanted length for tests, appending pages to a new one and then copying them
 * with a value in each cell.
 */
import type { ReloadRecordBatch } from '../batch/batch-types';
import { appendIndividualRoundsPage } from '../batch/create-batch';
import { PHOTO_TABLE_TEMPLATE } from '../worksheet/own-templates';
import { newBatch } from './batches';

/** A batch with twelve rounds of eight values on each page. */
export function fullBatch(id: string, pageCount: number, loadId = 'load-1'): ReloadRecordBatch {
  let batch = newBatch({
    id,
    loadId,
    lot: `Lot ${id}`,
    powderChargeGrains: 41.5,
    notes: 'Seated on a warm afternoon',
    template: PHOTO_TABLE_TEMPLATE,
  });
  // Pages are only added: a `pageCount` below what the new batch has removes none.
  while (batch.pages.length < pageCount) batch = appendIndividualRoundsPage(batch);
  const pages = batch.pages.map((page) => ({
    ...page,
    rows: page.rows.map((row) => ({
      ...row,
      cells: row.cells.map((cell, field) => {
        // The field at index 2 in the row with `rowIndex` 5 gets 41 + 6 + 0.05 = 47.05, so
        // neighbouring cells differ.
        const value = 41 + field * 3 + row.rowIndex / 100;
        return { ...cell, raw: String(value), proposed: value, review: 'manual' as const };
      }),
    })),
  }));
  return { ...batch, pages };
}
