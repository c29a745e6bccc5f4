/*
 * Checks which powder charge card, report and workbook tell for a batch, and which warnings go
 * with it. A charge can come from the batch itself, from its rounds, from a cell for the whole
 * sheet or from a column of the owner's own, in grains or grams. The helpers below build one batch
 * for each such mix, and a single table runs them through the three outputs, so that these can't
 * drift apart. The later tests cover published limits, disputes between phones and rounds that
 * differ from their batch.
 */
import { expect, test } from 'vitest';
import { batchCardTexts } from '../book/card-texts';
import { createReloadBatchReportHtml } from '../documents/batch-report';
import { batchSheets } from '../documents/batch-sheets';
import { chargeRemarks } from '../documents/charge-remarks';
import { newBatch } from '../testing/batches';
import { QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { storedBatchFromRecord } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import type { ReloadReview } from './cell';
import { greatestCharge, unlikeRounds } from './charge';
import { setManualReloadBatchValue, setManualReloadRoundValue } from './manual-entry';
import { updateReloadBatchCell, updateReloadRecordCell } from './update-cells';

const CHARGE = 'powder_charge';
const weighed = createReloadWorksheetTemplate({ layout: 'individual_rounds', builtInFieldKeys: [CHARGE] });
const summary = createReloadWorksheetTemplate({ layout: 'basic_summary', builtInFieldKeys: [CHARGE] });
/**
 * A custom field measured in grams, so typed charges have to be converted before they are told:
 * 2.5 g are 38.581 gr.
 */
const inGrams = createReloadWorksheetTemplate({
  layout: 'individual_rounds',
  builtInFieldKeys: [],
  customFields: [{ label: 'Powder charge', unit: 'g' }],
});

/** Begun with the load's charge, as the app does. */
const begun = (template = weighed) => newBatch({ template, powderChargeGrains: 41.5 });
const placeOf = (rowIndex: number) => ({ pageIndex: 1, rowIndex, fieldKey: CHARGE });
/**
 * Fills rounds in order from the first of page 1. An empty string leaves its round without a
 * charge.
 */
const typed = (batch: ReloadRecordBatch, ...charges: string[]) =>
  charges.reduce((current, charge, i) => setManualReloadRoundValue(current, placeOf(i), charge), batch);
/**
 * A confidence of 0.9 lies above the mark for doubtful readings, so the review alone decides the
 * outcome.
 */
const reading = (review: ReloadReview) => ({ raw: '38.0', proposed: 38, confidence: 0.9, review });
/**
 * Uses the fourth round, which leaves the first three free for typed charges.
 */
const photographed = (batch: ReloadRecordBatch, review: ReloadReview) =>
  updateReloadRecordCell(batch, placeOf(3), reading(review));
const readOfSheet = (review: ReloadReview) => updateReloadBatchCell(begun(summary), CHARGE, reading(review));

const ownColumn = createReloadWorksheetTemplate({
  layout: 'individual_rounds',
  builtInFieldKeys: [],
  customFields: [
    { label: 'Neck', unit: 'mm', kind: 'number' },
    { label: 'Ladung', unit: 'gr', kind: 'number' },
  ],
});
/** One value in a column of the owner's own, in a batch that was begun without its load's charge. */
const inColumn = (label: string, unit: string, charge: string) => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: [],
    customFields: [{ label, unit }],
  });
  const [field] = template.fields;
  const batch = newBatch({ template });
  return setManualReloadRoundValue(batch, { ...placeOf(0), fieldKey: field!.key }, charge);
};
/**
 * Neck gets 41, a figure that could pass for a charge and stands in the first column. Telling 42.3
 * shows that the column is chosen by its unit, not by its place or by how likely its value looks.
 */
const inOwnColumn = ownColumn.fields.reduce(
  (batch, { key, unit }) =>
    setManualReloadRoundValue(batch, { ...placeOf(0), fieldKey: key }, unit === 'gr' ? '42.3' : '41'),
  begun(ownColumn),
);

// The same column without a unit reads 42.3 as grains but 2.7 as grams, which gives 41.667 gr.
// With 2 of 50 rounds weighed, the others still hold the batch's 41.5, hence a range. An
// unreviewed reading holds back the 41.5 as well, since it may contradict it; a rejected one lets
// it return. Where a cell for the whole sheet disagrees with the batch's charge, both are told,
// because neither can be ruled out.
test.each<[string, ReloadRecordBatch, string | null, string?]>([
  ['its owner has a name of his own for it', inOwnColumn, '42.3'],
  ['only its column’s name says so', inColumn('Ladung', '', '42.3'), '42.3'],
  ['that has its unit in its name', inColumn('Charge (gr)', '', '42.3'), '42.3'],
  ['it was weighed in grams, as its name says', inColumn('Pulver [g]', '', '2.7'), '41.667'],
  ['it was weighed in grams, in any language', inColumn('Ladung', 'Gramm', '2,7'), '41.667'],
  ['it was weighed in grams, and nothing says so', inColumn('Ladung', '', '2.7'), '41.667'],
  ['something else was measured', { ...inColumn('Ladung', 'mm', '42.3'), powderChargeGrains: 41.5 }, '41.5'],
  ['no round has a charge', begun(), '41.5'],
  ['all rounds agree', typed(begun(), '38.0', '38', ''), '38'],
  [
    'a few rounds of many were weighed',
    typed({ ...begun(), intendedRoundCount: 50 }, '38', '38.2'),
    '38 to 41.5',
  ],
  ['only some rounds hold more', { ...begun(QUICK_BATCH_TEMPLATE), grainsOfSome: 43.5 }, '41.5 to 43.5'],
  ['the rounds are a ladder', typed(begun(), '41', '42.5', '41.7'), '41 to 42.5'],
  ['a reading waits for review', photographed(begun(), 'unreviewed'), null, '1 charge not reviewed'],
  ['a reading was confirmed', photographed(begun(), 'approved'), '38'],
  ['a reading was rejected', photographed(begun(), 'rejected'), '41.5'],
  [
    'some rounds wait for review',
    photographed(typed(begun(), '41'), 'unreviewed'),
    '41',
    '1 charge not reviewed',
  ],
  [
    'the sheet has one for the whole batch',
    setManualReloadBatchValue(begun(summary), CHARGE, '38'),
    'measured 38, batch charge 41.5',
  ],
  ['the sheet says the same', setManualReloadBatchValue(begun(summary), CHARGE, '41.50'), '41.5'],
  ['a sheet was photographed', readOfSheet('approved'), 'measured 38, batch charge 41.5'],
  ['its reading was rejected', readOfSheet('rejected'), '41.5'],
  ['it waits for review', readOfSheet('unreviewed'), 'batch charge 41.5', '1 charge not reviewed'],
  [
    'one of the quick form’s two places was corrected',
    setManualReloadBatchValue(begun(QUICK_BATCH_TEMPLATE), CHARGE, '38'),
    'measured 38, batch charge 41.5',
  ],
  ['the form measures in grams', typed(begun(inGrams), '2.5'), '38.581'],
])('card, report and workbook tell the charge that was loaded: %s', (_case, batch, told, remark) => {
  // Without a charge to tell, the card puts the remark in its place, with no figure before it.
  expect(batchCardTexts(storedBatchFromRecord(batch)).lines[1]).toContain(
    told ? `| ${told} gr` : '| (1 charge not reviewed)',
  );
  const onPaper = `${told ?? '-'} gr${remark ? ` (${remark})` : ''}`;
  expect(createReloadBatchReportHtml(batch)).toContain(`<dt>Powder charge</dt><dd>${onPaper}</dd>`);
  // A single charge has to be a number in the workbook. Ranges and pairs contain a space and stay
  // text, as `Number` would turn them into NaN. The remark gets a cell of its own, and there is no
  // such cell without one.
  expect(batchSheets(batch, {})[0]!.rows[10]).toEqual([
    'Powder charge (gr)',
    told === null || / /.test(told) ? told : Number(told),
    ...(remark ? [remark] : []),
  ]);
});

test('a charge above the published maximum is told on every page, also before anybody has reviewed it', () => {
  // Long enough to push the report onto a second page.
  const notes = 'Annealed.\n'.repeat(40);
  // With no charge for the batch, the unreviewed reading of 38 is the only figure that can exceed
  // the limit.
  const read = photographed({ ...begun(), notes, powderChargeGrains: null }, 'unreviewed');
  // Cuts the report at the names block that heads a page; what stands before the first one is
  // dropped.
  const pages = (publishedMaxGrains: number) =>
    createReloadBatchReportHtml(read, { publishedMaxGrains }).split('class="names"').slice(1);
  expect(
    pages(37.5).map((page) => page.startsWith('><b class="warning">ABOVE THE PUBLISHED 37.5 gr<')),
  ).toEqual([true, true]);
  // A charge equal to the maximum isn't above it.
  expect(pages(38).join()).not.toContain('ABOVE');
});

test('paper says where another phone’s version of the batch has another charge', () => {
  const context = { toldByOthers: '43.6 gr' };
  const disputed = 'ANOTHER PHONE SAYS 43.6 gr';
  expect(createReloadBatchReportHtml(begun(), context)).toContain(`gr (${disputed})</dd>`);
  expect(batchSheets(begun(), context)[0]!.rows[10]).toContain(disputed);
});

test('a lot or a note that tells of more than is published is no charge to load by', () => {
  // The batch's own 38 stays below 38.5, so a remark can only come from the words.
  const remarks = (words: object) =>
    chargeRemarks({ ...begun(), powderChargeGrains: 38, ...words }, { publishedMaxGrains: 38.5 });
  const told = (written: string) => [`“${written}” IN LOT OR NOTES IS ABOVE THE PUBLISHED 38.5 gr`];
  // The amount is quoted as it was written, with its comma. From the note, just "39 gr" is taken,
  // not the 140 of the powder's name.
  expect(remarks({ lot: 'S1 39,0 gr' })).toEqual(told('39,0 gr'));
  expect(remarks({ notes: 'alle 39 gr N140' })).toEqual(told('39 gr'));
  expect(remarks({ lot: 'S1 38,5 gr' })).toEqual([]);
});

test('the charge that a batch was begun with counts only for rounds that nobody weighed', () => {
  // If two rounds were intended, both are weighed and 41.5 applies to none of them. Of fifty, 48
  // are unweighed and still hold it, so it is the greatest.
  const weighedTwo = typed(begun(), '40.5', '40.6');
  expect(greatestCharge({ ...weighedTwo, intendedRoundCount: 2 })).toBe(40.6);
  expect(greatestCharge({ ...weighedTwo, intendedRoundCount: 50 })).toBe(41.5);
});

test('rounds within what a scale shows have the charge of their batch', () => {
  const batch = { ...begun(), intendedRoundCount: 2 };
  // 41.48 and 41.52 are each 0.02 away from 41.5 and count as the same charge; 41.7 is 0.2 away
  // and is told. The intended count of 2 leaves no unweighed round that would bring 41.5 into the
  // range.
  expect(unlikeRounds(typed(batch, '41.48', '41.52'))).toBe('');
  expect(unlikeRounds(typed(batch, '41.7', '41.8'))).toBe(
    'Measured: 41.7 to 41.8 gr. Cards and reports say that, not the 41.5 gr above.',
  );
});
