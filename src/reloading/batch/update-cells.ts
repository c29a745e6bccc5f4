import { nowIso } from '../../shared/times';
import { reloadFieldKey } from '../worksheet/fields';
import { recalculateReloadBatchAggregate } from './aggregate';
import type { ReloadRecordBatch } from './batch-types';
import { patchReloadCell, type ReloadCell, type ReloadCellPatch, type ReloadReview } from './cell';

/** Names one value of one round. */
export interface ReloadCellAddress {
  pageIndex: number;
  rowIndex: number;
  fieldKey: string;
}

/** A list in which the entries that match are changed; the very list when none does. */
function withChanged<Entry>(
  entries: readonly Entry[],
  matches: (entry: Entry) => boolean,
  change: (entry: Entry) => Entry,
): readonly Entry[] {
  let isChanged = false;
  const changed = entries.map((entry) => {
    const next = matches(entry) ? change(entry) : entry;
    isChanged ||= next !== entry;
    return next;
  });
  return isChanged ? changed : entries;
}

function withCells<Holder extends { cells: readonly ReloadCell[] }>(
  holder: Holder,
  key: string,
  patch: ReloadCellPatch,
): Holder {
  const cells = withChanged(
    holder.cells,
    ({ fieldKey }) => fieldKey === key,
    (cell) => patchReloadCell(cell, patch),
  );
  return cells === holder.cells ? holder : { ...holder, cells };
}

export function updateReloadRecordCell(
  batch: ReloadRecordBatch,
  { pageIndex, rowIndex, fieldKey }: ReloadCellAddress,
  patch: ReloadCellPatch,
): ReloadRecordBatch {
  const key = reloadFieldKey(fieldKey);
  const pages = withChanged(
    batch.pages,
    (page) => page.pageIndex === pageIndex,
    (page) => {
      const rows = withChanged(
        page.rows,
        (row) => row.rowIndex === rowIndex,
        (row) => withCells(row, key, patch),
      );
      return rows === page.rows ? page : { ...page, rows };
    },
  );
  return pages === batch.pages ? batch : recalculateReloadBatchAggregate({ ...batch, pages });
}

export const reviewReloadRecordCell = (
  batch: ReloadRecordBatch,
  address: ReloadCellAddress,
  review: ReloadReview,
): ReloadRecordBatch => updateReloadRecordCell(batch, address, { review });

/** Changes a value of the batch as a whole. */
export function updateReloadBatchCell(
  batch: ReloadRecordBatch,
  fieldKey: string,
  patch: ReloadCellPatch,
): ReloadRecordBatch {
  const updated = withCells(batch, reloadFieldKey(fieldKey), patch);
  return updated === batch ? batch : { ...updated, updatedAt: nowIso() };
}
