/*
 * Pins the rules that a worksheet batch keeps while values are typed, patched and read back from
 * storage. The setters take a batch and return the next one, with the counts and statistics worked
 * out again from its rounds; where nothing can change they return the very object they got.
 * `normalizeReloadRecordBatch` does the same for stored data: a sound batch passes through as it
 * is, a damaged one is rebuilt, and what can't be a batch gives null.
 */
import { expect, test } from 'vitest';
import { cellOfRound, newBatch } from '../testing/batches';
import type { ReloadCellPatch } from './cell';
import { reloadBatchDisplayNumber } from './create-batch';
import {
  appendManualReloadRoundsPage,
  hasImportedReloadEvidence,
  manualReloadCellText,
  setManualReloadBatchValue,
  setManualReloadRoundValue,
  UNREADABLE_NUMBER,
} from './manual-entry';
import { normalizeReloadRecordBatch } from './repair-batch';
import { calculateReloadStatistics } from './statistics';
import { updateReloadRecordCell } from './update-cells';

// The second half is the last six letters or digits of the id in capitals: "reload-1" gives
// ELOAD1. A copy's suffix is left out, so a copy keeps the number of its original. A date in
// another form than year-month-day with two-digit parts counts as none.
test.each([
  ['2024-03-15', 'reload-lq3k9z-ab12cd34', '20240315-12CD34'],
  ['2024-03-15', 'reload-lq3k9z-ab12cd34-copy-0A1B2C3', '20240315-12CD34'],
  ['2024/3/15', 'x', 'UNDATED-X'],
  ['15-03-2024', 'reload-1', 'UNDATED-ELOAD1'],
  ['', '', 'UNDATED-NOID'],
])('the batch of %j with the id %j is called %s', (loadedAt, id, number) => {
  expect(reloadBatchDisplayNumber(loadedAt, id)).toBe(number);
});

// NaN is dropped before counting, hence n = 4. The squared distances from 2.5 add up to 5, and the
// root of 5 / 3 is 1.29099: the divisor is n - 1, so a single value has no deviation, though it
// has a spread of 0.
test.each([
  [[], { n: 0, mean: null, sampleStandardDeviation: null, extremeSpread: null, min: null, max: null }],
  [[7], { n: 1, mean: 7, sampleStandardDeviation: null, extremeSpread: 0, min: 7, max: 7 }],
  [
    [1, 2, Number.NaN, 3, 4],
    {
      n: 4,
      mean: 2.5,
      sampleStandardDeviation: expect.closeTo(1.2909944, 7),
      extremeSpread: 3,
      min: 1,
      max: 4,
    },
  ],
])('the statistics of %j', (values, statistics) => {
  expect(calculateReloadStatistics(values)).toEqual(statistics);
});

/**
 * Pages count from 1 and rows from 0, so this is round 1.
 */
const FIRST = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };

// A decimal comma, an open end and a bare fraction are numbers; exponents, inner spaces and units
// are not.
test.each([
  ['5,5', 5.5],
  ['-3.', -3],
  ['.5', 0.5],
  ['1e3', null],
  ['5 5', null],
  ['55 mm', null],
])('typed %j means %j', (typed, value) => {
  const batch = setManualReloadRoundValue(newBatch(), FIRST, typed);
  const warnings = value === null ? [UNREADABLE_NUMBER] : [];
  // Text that can't be read as a number stays in `raw` beside a warning, so nothing typed is lost.
  // Its `proposed` is null, which keeps it out of the statistics although `manual` is a counted
  // review.
  expect(cellOfRound(batch, 1)).toMatchObject({ raw: typed, proposed: value, review: 'manual', warnings });
  expect(batch.aggregate.statisticsByField.coal!.n).toBe(value === null ? 0 : 1);
  // Blank input resets the whole cell, with its review and warnings, not just the text.
  const cleared = setManualReloadRoundValue(batch, FIRST, '  ');
  expect(cellOfRound(cleared, 1)).toEqual(cellOfRound(newBatch(), 1));
});

test('a text is kept as it was typed, and makes its round a measured one', () => {
  const batch = setManualReloadRoundValue(newBatch(), { ...FIRST, fieldKey: 'remark' }, ' tight ');
  expect(cellOfRound(batch, 1, 'remark')).toMatchObject({ raw: 'tight', proposed: ' tight ' });
  expect(batch.aggregate).toMatchObject({ measuredRoundCount: 1, statisticsByField: { coal: { n: 0 } } });
});

test('only values that were typed or confirmed count', () => {
  // Each value gets a round of its own. If a 99 counted, it would show in the maximum as well as
  // in the mean, which is (55.12 + 55.1) / 2 = 55.11.
  const values: [number, ReloadCellPatch['review']][] = [
    [55.12, 'manual'],
    [55.1, 'approved'],
    [99, 'unreviewed'],
    [99, 'rejected'],
  ];
  const batch = values.reduce(
    (current, [proposed, review], rowIndex) =>
      updateReloadRecordCell(current, { ...FIRST, rowIndex }, { proposed, review }),
    newBatch(),
  );
  expect(batch.aggregate).toMatchObject({
    measuredRoundCount: 2,
    statisticsByField: { coal: { n: 2, mean: expect.closeTo(55.11, 9), max: 55.12 } },
  });
});

test('what names no value changes nothing', () => {
  const batch = newBatch();
  // `toBe` asks for the same object, so callers can tell by identity that nothing changed. The
  // page doesn't exist here, and in the next check the key differs in its capitals.
  expect(updateReloadRecordCell(batch, { ...FIRST, pageIndex: 2 }, { proposed: 1 })).toBe(batch);
  expect(setManualReloadBatchValue(batch, 'COAL', '1')).toBe(batch);
  const summary = newBatch({ template: { ...batch.template, layout: 'basic_summary' } });
  expect(appendManualReloadRoundsPage(summary)).toBe(summary);
});

// Out of range is clamped, while a confidence that is no number becomes null. An unknown review
// leaves the one that the cell had, here that of an empty cell.
test.each([
  [{ confidence: 1.7 }, { confidence: 1 }],
  [{ confidence: '0,85' }, { confidence: 0.85 }],
  [{ confidence: 'high' }, { confidence: null }],
  [{ review: 'maybe' }, { review: 'unreviewed' }],
  [{ warnings: [' smudged ', ' '] }, { warnings: ['smudged'] }],
])('a patch with %j is read as %j', (patch, cell) => {
  expect(cellOfRound(updateReloadRecordCell(newBatch(), FIRST, patch as ReloadCellPatch), 1)).toMatchObject(
    cell,
  );
});

test('a batch belongs to the review once a photo or a judged value is in it', () => {
  const typed = setManualReloadRoundValue(newBatch(), FIRST, '55');
  expect(hasImportedReloadEvidence(typed)).toBe(false);
  // Rejecting counts as judging, even for a value that was typed.
  expect(hasImportedReloadEvidence(updateReloadRecordCell(typed, FIRST, { review: 'rejected' }))).toBe(true);
  const photo = { id: 'photo', kind: 'photo', uri: 'file:///1.jpg', createdAt: '', caption: null } as const;
  expect(hasImportedReloadEvidence(newBatch({ artifactRefs: [photo] }))).toBe(true);
});

/**
 * Goes through JSON, as storage would, and gives a separate object.
 */
const stored = (value: unknown) => JSON.parse(JSON.stringify(value));

test('a sound batch comes back as the same object, also from storage', () => {
  const batch = setManualReloadRoundValue(appendManualReloadRoundsPage(newBatch()), FIRST, '55,1');
  const read = stored(batch);
  // Identity matters here: an equal copy would mean that the batch was rebuilt needlessly.
  expect(normalizeReloadRecordBatch(read)).toBe(read);
  expect(read).toEqual(batch);
});

test('pages get twelve rounds each, in their places', () => {
  const batch = stored(newBatch());
  const [page] = batch.pages;
  // Fourteen rows under a wrong page number: the two extra rows are cut and the page becomes
  // number 1.
  const long = { ...page, pageIndex: 7, rows: [...page.rows, ...page.rows.slice(0, 2)] };
  const short = {
    rows: [
      {
        cells: [
          { fieldKey: 'COAL', proposed: 1 },
          { fieldKey: 'remark', proposed: 'ok' },
        ],
      },
    ],
  };
  // Even the null entry keeps its place, as an empty third page.
  const repaired = normalizeReloadRecordBatch({ ...batch, pages: [long, short, null] })!;
  expect(repaired.pages.map(({ pageIndex, rows }) => [pageIndex, rows.length])).toEqual([
    [1, 12],
    [2, 12],
    [3, 12],
  ]);
  expect(repaired.pages[1]!.rows[11]!.id).toBe('reload-1-page-2-row-12');
  // Round 13 is the first of page 2. Its "COAL" isn't taken for `coal`, while `remark` is found by
  // its key.
  expect(cellOfRound(repaired, 13).proposed).toBeNull();
  expect(cellOfRound(repaired, 13, 'remark').proposed).toBe('ok');
});

// The last one has both ids, but a blank date is as good as none.
test.each([[null], [[]], [{ id: 'x', loadId: 'load', loadedAt: ' ' }]])('%j is no batch', (value) => {
  expect(normalizeReloadRecordBatch(value)).toBeNull();
});

test('statistics are worked out again, whatever was stored', () => {
  const batch = stored(newBatch());
  const wrong = { ...batch, aggregate: { measuredRoundCount: 99 } };
  expect(normalizeReloadRecordBatch(wrong)?.aggregate).toEqual(batch.aggregate);
});

test('a value without its text shows as a number', () => {
  // The cell has no `raw`, so the text is made from `proposed`.
  expect(manualReloadCellText({ ...cellOfRound(newBatch(), 1), proposed: 55.1 })).toBe('55.1');
  expect(manualReloadCellText(undefined)).toBe('');
});
