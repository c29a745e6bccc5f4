/*
 * Measures the reloading records at three moments: their repair when they are read or edited, a
 * key typed into a long batch, and the making of its report and workbook. Repair is measured on
 * parsed text, on records that were repaired before, and on a list with a single new row, which
 * shows what unchanged records cost.
 */
import { storedBatchFromRecord } from '../../src/reloading/batch/batch-row';
import { statisticsTable } from '../../src/reloading/batch/statistics-table';
import { createReloadBatchReportHtml } from '../../src/reloading/documents/batch-report';
import { createReloadBatchXlsxBytes } from '../../src/reloading/documents/workbooks';
import { entryProblems, entryValueInput } from '../../src/reloading/editor/entry-form';
import { repairReloadBatches } from '../../src/reloading/repair-records';
import { fullBatch } from '../../src/reloading/testing/full-batch';
import { PHOTO_TABLE_TEMPLATE } from '../../src/reloading/worksheet/own-templates';
import type { BenchCase } from '../harness';

const stored = Array.from({ length: 1000 }, (_, i) => storedBatchFromRecord(fullBatch(`reload-${i}`, 5)));
const text = JSON.stringify(stored.slice(0, 100));
const repaired = repairReloadBatches(JSON.parse(text));
/**
 * Already the outcome of a repair, so the case that passes it in again has nothing left to mend.
 */
const known = repairReloadBatches(stored);
const long = fullBatch('reload-long', 20);

/** Types on and on into one value, and checks what the screen checks. */
function typing(): () => unknown {
  const save = { dirty: true, saving: false, conflict: false, error: null };
  const coal = entryValueInput(PHOTO_TABLE_TEMPLATE.fields[1]!, { pageIndex: 10, rowIndex: 5 });
  let batch = long;
  let count = 0;
  return () => {
    count += 1;
    // Types 55.1, 55.2 and so on up to 55.99, then 55.0, so the value differs from the one before
    // it.
    batch = coal.enter(batch, `55.${count % 100}`);
    return [
      statisticsTable(batch),
      entryProblems({
        batch,
        save,
        typed: new Map(),
        isBegun: false,
        held: null,
        entered: new Set(),
        hasStayed: false,
        isMeant: false,
      }),
    ];
  };
}

export const cases: BenchCase[] = [
  {
    name: 'reloading: an unrelated edit beside 1,000 batches of 5 pages',
    run: () => repairReloadBatches(known),
  },
  {
    name: 'reloading: 100 batches of 5 pages read at the start',
    // Parses within the run, so the repair meets new objects each time. The next case measures the
    // parsing alone, to be taken off this one.
    run: () => repairReloadBatches(JSON.parse(text)),
  },
  { name: 'reloading: their text parsed alone', run: () => JSON.parse(text) },
  {
    name: 'reloading: one of 100 batches changed',
    // Only the row at index 7 is a new object, and the other 99 are the very ones that the repair
    // returned.
    run: () => repairReloadBatches(repaired.map((row, i) => (i === 7 ? { ...row, notes: 'New' } : row))),
  },
  { name: 'reloading: a key in a batch of 20 pages', run: typing() },
  { name: 'reloading: the report of a batch of 20 pages', run: () => createReloadBatchReportHtml(long) },
  { name: 'reloading: the workbook of a batch of 20 pages', run: () => createReloadBatchXlsxBytes(long) },
];
