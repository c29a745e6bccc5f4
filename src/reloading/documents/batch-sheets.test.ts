/*
 * These tests build a batch through the manual entry functions and look at what its export makes
 * of it. The first follows four kinds of input, a good number, a typing error, a rejected value
 * and an empty field, through the four sheets in their fixed order. The second opens the packed
 * workbook again and reads the text out of its parts.
 */
import { expect, test } from 'vitest';
import { openArchive } from '../../shared/archive';
import {
  appendManualReloadRoundsPage,
  setManualReloadBatchValue,
  setManualReloadRoundValue,
} from '../batch/manual-entry';
import { updateReloadBatchCell } from '../batch/update-cells';
import { formOf, newBatch } from '../testing/batches';
import { batchSheets } from './batch-sheets';
import { createReloadBatchXlsxBytes } from './workbooks';

/**
 * Page indexes start at 1 and row indexes at 0, so this is round 1 of the first page.
 */
const FIRST = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };

test('what is confirmed stands in the first sheets, everything with its evidence in the last', () => {
  let batch = appendManualReloadRoundsPage(newBatch());
  batch = setManualReloadRoundValue(batch, FIRST, '71,5');
  // With a letter l for the digit 1 this is no number: the round stays blank in Rounds, and only
  // the audit shows the raw text.
  batch = setManualReloadRoundValue(batch, { ...FIRST, rowIndex: 1 }, '7l');
  batch = updateReloadBatchCell(batch, 'coal', {
    raw: '70',
    proposed: 70,
    confidence: 0.6,
    review: 'rejected',
  });
  // Taken by position, so the order of the sheets matters here.
  const [summary, rounds, statistics, audit] = batchSheets(batch, { rifleName: 'Tikka' });

  expect(summary!.rows.slice(20)).toEqual([
    ['Selected batch measurement', 'Unit', 'Confirmed value', 'Evidence status'],
    ['COAL', 'mm', null, 'rejected'],
    ['Remark', null, null, undefined],
  ]);
  expect(rounds!.rows).toHaveLength(1 + 24);
  expect(rounds!.rows.slice(0, 3)).toEqual([
    ['Sheet', 'Row', 'Round reference', 'Confirmed COAL (mm)', 'Confirmed Remark'],
    [1, 1, 1, { value: 71.5, decimals: 1 }, null],
    [1, 2, 2, null, null],
  ]);
  // Twelve rounds fill page 1 below the header, so row 13 opens page 2 and the numbering runs on.
  expect(rounds!.rows[13]!.slice(0, 3)).toEqual([2, 1, 13]);
  // One value has no sample SD, hence null, but its spread is 0.
  expect(statistics!.rows[1]).toEqual(['COAL', 'mm', 1, 71.5, null, 0, 71.5, 71.5]);
  expect(audit!.rows).toHaveLength(1 + 2 + 48);
  expect(audit!.rows[1]).toEqual(['Batch', '', '', 'COAL', '70', 70, 0.6, 'rejected', '']);
  // Below the header come two batch rows and two for round 1, so index 5 is the COAL of round 2.
  expect(audit!.rows[5]).toEqual([
    1,
    2,
    2,
    'COAL',
    '7l',
    null,
    null,
    'manual',
    'Enter a valid number before this value can be included in statistics.',
  ]);
});

test('a note with control characters leaves the workbook sound', () => {
  const batch = setManualReloadBatchValue(
    newBatch({ template: formOf('basic_summary') }),
    'remark',
    'a\u0007 & b',
  );
  // XML 1.0 doesn't allow the character U+0007, so it has to be gone while the ampersand arrives
  // escaped.
  const parts = openArchive(createReloadBatchXlsxBytes(batch), { entries: 20, unpackedBytes: 1e6 });
  const summary = parts.find(({ name }) => name === 'xl/worksheets/sheet1.xml')!.text();
  expect(summary).toContain('a &amp; b');
  expect(parts).toHaveLength(10);
});
