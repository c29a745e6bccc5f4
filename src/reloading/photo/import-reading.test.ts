import { expect, test } from 'vitest';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { updateReloadRecordCell } from '../batch/update-cells';
import { cellOfRound, formOf, newBatch } from '../testing/batches';
import {
  applyReloadWorksheetPhotoExtraction as apply,
  countReplacedValues,
  withBlankSheetNumbered,
} from './import-reading';
import { normalizeReloadWorksheetPhotoExtraction } from './worksheet-reading';

const FIRST = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
const form = formOf();

/** What the server read: a length for each round, null where it couldn't. */
const reading = (lengths: (string | null)[], more: object = {}) =>
  normalizeReloadWorksheetPhotoExtraction(
    {
      rows: lengths.map((length) => ({ cells: [{ columnId: 'coal', raw: length, proposedValue: length }] })),
      ...more,
    },
    form,
    null,
    'QNR1',
  );

test.each([
  [
    { columnId: 'coal', proposedValue: '12,5', confidence: 1.7 },
    { proposed: 12.5, confidence: 1 },
  ],
  [
    { id: 'coal', raw: ' 7l ', proposed: 'seven', confidence: '0,5' },
    { rawText: '7l', proposed: null, confidence: null },
  ],
  [
    { fieldKey: 'COAL', proposed: 1 },
    { rawText: null, proposed: null },
  ],
])('the server’s cell %j is read', (cell, expected) => {
  const { rows } = normalizeReloadWorksheetPhotoExtraction({ rows: [{ cells: [cell] }] }, form, null, '');
  expect(rows[0]!.cells[0]).toMatchObject({ fieldKey: 'coal', review: 'unreviewed', ...expected });
  expect(rows[0]!.cells).toHaveLength(2);
});

test('a page has twelve rounds, and what was stored of it comes back as the same object', () => {
  const extraction = reading(Array(15).fill('71'), { handwrittenIdentifiers: { sheet: 2 } });
  expect(extraction).toMatchObject({ handwrittenPageNumber: '2', rows: { length: 12 } });
  expect(normalizeReloadWorksheetPhotoExtraction(extraction, form, null, 'QNR1')).toBe(extraction);
});

test('values fill the first blank page and count only after their review', () => {
  const batch = apply(newBatch(), reading(['71.1', '71,2']));
  expect(cellOfRound(batch, 2)).toMatchObject({ raw: '71,2', proposed: 71.2, review: 'unreviewed' });
  expect(batch.aggregate.measuredRoundCount).toBe(0);
  const next = apply(batch, reading(['70']));
  expect(next.pages).toHaveLength(2);
  expect(cellOfRound(next, 13).proposed).toBe(70);
});

test('a page with a number goes to that page, or to a new one', () => {
  const begun = withBlankSheetNumbered(newBatch(), '1');
  expect(apply(begun, reading(['71'], { handwrittenPageNumber: '1' })).pages).toHaveLength(1);
  const second = apply(newBatch(), reading(['71'], { handwrittenPageNumber: '2' }));
  expect(second.pages.map(({ handwrittenPageNumber }) => handwrittenPageNumber)).toEqual([null, '2']);
  expect(apply(second, reading(['72'], { handwrittenPageNumber: '2' })).pages).toHaveLength(2);
});

test('a second photo leaves alone what it couldn’t read, and what it confirms', () => {
  const page = { handwrittenPageNumber: '1' };
  const first = apply(withBlankSheetNumbered(newBatch(), '1'), reading(['71', '72', '73'], page));
  const reviewed = [0, 1, 2].reduce(
    (batch, rowIndex) => updateReloadRecordCell(batch, { ...FIRST, rowIndex }, { review: 'approved' }),
    first,
  );
  const again = reading([null, '72', '75'], page);
  const replaced = apply(reviewed, again);
  expect([1, 2, 3].map((round) => cellOfRound(replaced, round))).toMatchObject([
    { proposed: 71, review: 'approved' },
    { proposed: 72, review: 'approved' },
    { proposed: 75, review: 'unreviewed' },
  ]);
  expect(countReplacedValues(reviewed, replaced)).toBe(1);
  const kept = apply(reviewed, again, { keepValues: true });
  expect(cellOfRound(kept, 3)).toMatchObject({ proposed: 73, review: 'approved' });
  expect(countReplacedValues(reviewed, kept)).toBe(0);
});

test('values that nobody reviewed yet are replaced or kept like the others; rejected ones give way', () => {
  const page = { handwrittenPageNumber: '1' };
  const first = apply(withBlankSheetNumbered(newBatch(), '1'), reading(['71', '72', '73', '74', null], page));
  const judged = [2, 3].reduce(
    (batch, rowIndex) => updateReloadRecordCell(batch, { ...FIRST, rowIndex }, { review: 'rejected' }),
    first,
  );
  const again = reading(['71', '79', '75', '74', '76'], page);
  expect(countReplacedValues(judged, apply(judged, again))).toBe(1);
  const kept = apply(judged, again, { keepValues: true });
  expect([1, 2, 3, 4, 5].map((round) => cellOfRound(kept, round))).toMatchObject([
    { proposed: 71 },
    { proposed: 72 },
    { proposed: 75, review: 'unreviewed' },
    { proposed: 74, review: 'rejected' },
    { proposed: 76 },
  ]);
});

test('a value that was emptied or changed before it was rejected stays so when its sheet is read again', () => {
  const sheet = reading(['71', '72'], { handwrittenPageNumber: '1' });
  const rejected = [null, 74].reduce(
    (batch, proposed, rowIndex) =>
      updateReloadRecordCell(batch, { ...FIRST, rowIndex }, { proposed, review: 'rejected' }),
    apply(withBlankSheetNumbered(newBatch(), '1'), sheet),
  );
  expect(apply(rejected, sheet, { keepValues: true }).pages).toEqual(rejected.pages);
});

test('a form of the whole batch takes the first row', () => {
  const template = formOf('basic_summary');
  const batch = newBatch({ template });
  expect(apply(batch, reading(['71'])).cells[0]).toMatchObject({ proposed: 71, review: 'unreviewed' });
  expect(apply(batch, reading([], { handwrittenBatchNumber: 7 }))).toMatchObject({
    handwrittenBatchNumber: '7',
    cells: batch.cells,
  });
});

test('a value typed for a round is no blank page', () => {
  const typed = setManualReloadRoundValue(newBatch(), FIRST, '70');
  expect(cellOfRound(apply(typed, reading(['71'])), 1).proposed).toBe(70);
});
