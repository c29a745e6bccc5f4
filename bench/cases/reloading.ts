import { storedBatchFromRecord } from '../../src/reloading/batch/batch-row';
import type { ReloadRecordBatch } from '../../src/reloading/batch/batch-types';
import { appendIndividualRoundsPage, createReloadRecordBatch } from '../../src/reloading/batch/create-batch';
import { statisticsTable } from '../../src/reloading/batch/statistics-table';
import { createReloadBatchReportHtml } from '../../src/reloading/documents/batch-report';
import { createReloadBatchXlsxBytes } from '../../src/reloading/documents/workbooks';
import { entryProblems, entryValueInput } from '../../src/reloading/editor/entry-form';
import { repairReloadBatches } from '../../src/reloading/repair-records';
import { PHOTO_TABLE_TEMPLATE } from '../../src/reloading/worksheet/own-templates';
import type { BenchCase } from '../harness';

const TIME = '2026-05-01T06:07:08.000Z';

/** A batch with twelve rounds of eight values on each page. */
function batchOf(id: string, pageCount: number): ReloadRecordBatch {
  let batch = createReloadRecordBatch({
    id,
    loadId: 'load-1',
    loadedAt: '2026-05-01',
    lot: `Lot ${id}`,
    intendedRoundCount: null,
    powderChargeGrains: 41.5,
    notes: 'Seated on a warm afternoon',
    template: PHOTO_TABLE_TEMPLATE,
    createdAt: TIME,
  });
  while (batch.pages.length < pageCount) batch = appendIndividualRoundsPage(batch);
  const pages = batch.pages.map((page) => ({
    ...page,
    rows: page.rows.map((row) => ({
      ...row,
      cells: row.cells.map((cell, field) => {
        const value = 41 + field * 3 + row.rowIndex / 100;
        return { ...cell, raw: String(value), proposed: value, review: 'manual' as const };
      }),
    })),
  }));
  return { ...batch, pages };
}

const stored = Array.from({ length: 1000 }, (_, i) => storedBatchFromRecord(batchOf(`reload-${i}`, 5)));
const text = JSON.stringify(stored.slice(0, 100));
const repaired = repairReloadBatches(JSON.parse(text));
const known = repairReloadBatches(stored);
const long = batchOf('reload-long', 20);

/** Types on and on into one value, and checks what the screen checks. */
function typing(): () => unknown {
  const save = { dirty: true, saving: false, conflict: false, error: null };
  const coal = entryValueInput(PHOTO_TABLE_TEMPLATE.fields[1]!, { pageIndex: 10, rowIndex: 5 });
  let batch = long;
  let count = 0;
  return () => {
    count += 1;
    batch = coal.enter(batch, `55.${count % 100}`);
    return [statisticsTable(batch), entryProblems({ batch, save, typed: new Map() })];
  };
}

export const cases: BenchCase[] = [
  {
    name: 'reloading: an unrelated edit beside 1,000 batches of 5 pages',
    run: () => repairReloadBatches(known),
  },
  {
    name: 'reloading: 100 batches of 5 pages read at the start',
    run: () => repairReloadBatches(JSON.parse(text)),
  },
  { name: 'reloading: their text parsed alone', run: () => JSON.parse(text) },
  {
    name: 'reloading: one of 100 batches changed',
    run: () => repairReloadBatches(repaired.map((row, i) => (i === 7 ? { ...row, notes: 'New' } : row))),
  },
  { name: 'reloading: a key in a batch of 20 pages', run: typing() },
  { name: 'reloading: the report of a batch of 20 pages', run: () => createReloadBatchReportHtml(long) },
  { name: 'reloading: the workbook of a batch of 20 pages', run: () => createReloadBatchXlsxBytes(long) },
];
