/*
 * Checks the printed report of a batch by searching its HTML for exact pieces of text and markup:
 * doubts and reviews of cells, numbers of pages and rounds, and the charge. The batches start from
 * newBatch and are filled by the functions that patch or type a single cell. One case also looks
 * at the workbook’s sheets, which have to number pages and rounds as the paper does.
 */
import { expect, test } from 'vitest';
import type { ReloadCellPatch } from '../batch/cell';
import { appendManualReloadRoundsPage, setManualReloadRoundValue } from '../batch/manual-entry';
import { updateReloadRecordCell } from '../batch/update-cells';
import { newBatch } from '../testing/batches';
import { PHOTO_TABLE_TEMPLATE } from '../worksheet/own-templates';
import { createReloadBatchReportHtml } from './batch-report';
import { batchSheets } from './batch-sheets';

test('a place that couldn’t be read says so in the report', () => {
  const smudge = { confidence: 0, warnings: ['Nothing could be read here.'] };
  const place = { pageIndex: 1, rowIndex: 3, fieldKey: 'coal' };
  const html = createReloadBatchReportHtml(updateReloadRecordCell(newBatch(), place, smudge));
  expect(html).toMatch(/>-<\/span><sup>\* 0%<\/sup><small>Warning: Nothing could be read here\.</);
  // Only this place carries a mark; those that were never filled print none.
  expect(html.match(/<sup>/g)).toHaveLength(1);
});

// A corrected reading is told as a misreading, an approved one as the same value in other writing,
// 38,0 gr for 38. Both were reviewed, so the mark between value and note stays empty.
test.each<[ReloadCellPatch, string]>([
  [{ raw: '41.5', review: 'corrected' }, 'Corrected. Misread as: 41.5'],
  [{ raw: '38,0 gr', review: 'approved' }, 'OCR: 38,0 gr'],
])('beneath a value of 38 stands what became of the reading %j', (reading, told) => {
  const place = { pageIndex: 1, rowIndex: 3, fieldKey: 'coal' };
  const batch = updateReloadRecordCell(newBatch(), place, { ...reading, proposed: 38 });
  expect(createReloadBatchReportHtml(batch)).toContain(`>38</span><sup></sup><small>${told}</small>`);
});

test('the two pages agree on what was looked at, and tell no doubts that are settled', () => {
  const doubt = { confidence: 0.58, warnings: ['One digit is unclear.'] };
  const smudge = { confidence: 0, warnings: ['Nothing could be read here.'], review: 'rejected' } as const;
  // The second cell has the same 0.58 as the third, but its correction settles that. The summary
  // therefore counts one cell below 80%, and leaves out the rejected ones with their 0, too.
  const cells: ReloadCellPatch[] = [
    { raw: '165.0', proposed: 165, confidence: 0.96, review: 'approved' },
    { raw: '363.7', proposed: 363.1, ...doubt, review: 'corrected' },
    { raw: '41.6', proposed: 41.6, ...doubt },
    smudge,
    smudge,
  ];
  const batch = cells.reduce(
    (filled, cell, rowIndex) =>
      updateReloadRecordCell(filled, { pageIndex: 1, rowIndex, fieldKey: 'coal' }, cell),
    newBatch(),
  );
  // Tags become blanks, and runs of blanks a single one, so that cards and table read as one line
  // of words.
  const told = createReloadBatchReportHtml(batch)
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ');
  expect(told).toContain(' 1 unreviewed import cell; 1 below 80% confidence; 2 rejected.');
  expect(told).toContain(
    [
      ' 1 165.0 2 363.1 Corrected. Misread as: 363.7 3 41.6 * 58% Warning: One digit is unclear.',
      '4 - rejected Warning: Nothing could be read here. 5 - rejected',
    ].join(' '),
  );
});

test('two sheets that both begin with 1 are told apart on paper as on the screen', () => {
  const place = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const filled = setManualReloadRoundValue(newBatch(), place, '71.5');
  const [first, second] = appendManualReloadRoundsPage(filled).pages;
  // Five rows get a number by hand and no value, which is enough for them to be printed.
  const rows = second!.rows.map((row, i) => ({ ...row, handwrittenRoundNumber: i < 5 ? `${i + 1}` : null }));
  const batch = { ...newBatch(), pages: [first!, { ...second!, handwrittenPageNumber: '1', rows }] };
  const html = createReloadBatchReportHtml(batch);
  expect(html.match(/WORKSHEET [^<]+/g)).toEqual(['WORKSHEET 1', 'WORKSHEET 2 (ON THE SHEET: 1)']);
  const rounds = [...html.matchAll(/<td class="round">(\d+)/g)].map(([, round]) => Number(round));
  // The first page has twelve places, so the second goes on with 13. Empty places, such as 2 to
  // 12, are left out on paper.
  expect(rounds).toEqual([1, 13, 14, 15, 16, 17]);
  expect(html).toContain('13<small>sheet: 1</small>');
  const [, inWorkbook] = batchSheets(batch, {});
  // The workbook keeps the empty places. With the heading in row 0, round 13 stands in row 13.
  expect(inWorkbook!.rows[13]!.slice(0, 3)).toEqual(['2 (on the sheet: 1)', 1, '13 (on the sheet: 1)']);
});

test('the report of five weighed rounds tells what they were meant to hold, on one page without blanks', () => {
  const form = newBatch({
    template: PHOTO_TABLE_TEMPLATE,
    powderChargeGrains: 43,
    intendedRoundCount: 5,
  });
  const batch = ['43.0', '43.1', '43.0', '42.9', '43.0'].reduce(
    (filled, charge, rowIndex) =>
      setManualReloadRoundValue(filled, { pageIndex: 1, rowIndex, fieldKey: 'powder_charge' }, charge),
    form,
  );
  const html = createReloadBatchReportHtml(batch);
  // The batch charge is told because 43 lies between 42.9 and 43.1; the 41 further down doesn’t.
  expect(html).toContain('<dt>Powder charge</dt><dd>42.9 to 43.1 gr</dd><dt>Batch charge</dt><dd>43 gr</dd>');
  expect(html).toContain('Page 1 of 1');
  expect(html).not.toMatch(/<dd>-|<td class="none">|Batch-level values|<td class="round">6</);
  // A load’s charge that none of the rounds has isn’t theirs.
  expect(createReloadBatchReportHtml({ ...batch, powderChargeGrains: 41 })).not.toContain('Batch charge');
});
