/*
 * Checks which values read from a sheet must be compared one by one, and which may be approved
 * together. Batches are built by patching readings into the rounds of page 1, and `valuesToCheck`
 * then picks the doubtful ones. The keys of those are handed to `clearValues`, whose result goes
 * to `approveValues`.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import type { ReloadCellPatch } from '../batch/cell';
import { updateReloadRecordCell } from '../batch/update-cells';
import { cellOfRound, newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { approveValues, clearValues, valuesToCheck } from './to-check';

const CLEAR: ReloadCellPatch = { raw: '71.2', proposed: 71.2, confidence: 0.96 };

/** A sheet on which these lengths were read, a round each. */
const sheetOf = (...readings: ReloadCellPatch[]) =>
  readings.reduce<ReturnType<typeof newBatch>>(
    (batch, reading, rowIndex) =>
      updateReloadRecordCell(batch, { pageIndex: 1, rowIndex, fieldKey: 'coal' }, reading),
    newBatch(),
  );

// Each case changes the fourth round beside three clear ones. A smudge has no text but carries a
// warning and a confidence of 0, so it still counts as read, unlike a blank. The 7.12 is read with
// confidence 0.96 and stands out only against the 71.2 of the others. Values already corrected or
// rejected wait for nobody.
test.each<[string, ReloadCellPatch, boolean]>([
  ['read clearly', {}, false],
  ['hardly readable', { confidence: 0.58 }, true],
  ['read without saying how well', { confidence: null }, true],
  ['read with a warning', { warnings: ['One digit is unclear.'] }, true],
  ['no number', { raw: '7l', proposed: null }, true],
  ['a smudge', { raw: null, proposed: null, confidence: 0, warnings: ['Nothing could be read.'] }, true],
  ['blank', { raw: null, proposed: null, confidence: null }, false],
  ['a slip of the point beside the other rounds', { raw: '7.12', proposed: 7.12 }, true],
  ['hardly readable, and corrected', { confidence: 0.58, review: 'corrected' }, false],
  ['hardly readable, and rejected', { confidence: 0.58, review: 'rejected' }, false],
])('a value that is %s', (_, reading, isToCheck) => {
  const batch = sheetOf(CLEAR, CLEAR, CLEAR, { ...CLEAR, ...reading });
  // Row 3 alone is expected, so a slip mustn't cast doubt on the good rounds around it.
  expect(valuesToCheck(batch).map(({ place }) => place?.rowIndex)).toEqual(isToCheck ? [3] : []);
});

test('a charge that was read clearly is compared with the sheet where its load has less', () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const reading = { raw: '47.1', proposed: 47.1, confidence: 0.96 };
  const place = { pageIndex: 1, rowIndex: 0, fieldKey: 'powder_charge' };
  const batch = updateReloadRecordCell(newBatch({ template, powderChargeGrains: 41.7 }), place, reading);
  // The batch itself says 41.7, yet 47.1 raises no doubt: the known charge of the load, 47, goes
  // before it.
  expect(valuesToCheck(batch, { ofLoad: 47 })).toEqual([]);
  expect(valuesToCheck(batch, { ofLoad: 41.7 })).toHaveLength(1);
  const published = { mostGrains: 46 } as PublishedCharge;
  // The load still agrees here, but 47.1 lies above the published 46, and that is enough for a
  // doubt.
  expect(valuesToCheck(batch, { ofLoad: 47, published })).toHaveLength(1);
});

test('what was read clearly is approved together, sheet by sheet, and leaves the rest as it is', () => {
  const batch = sheetOf(CLEAR, { ...CLEAR, confidence: 0.5 }, { ...CLEAR, review: 'rejected' }, CLEAR);
  const toCheck = new Set(valuesToCheck(batch).map(({ key }) => key));
  // All readings are on page 1, so page 2 has nothing to approve.
  expect(clearValues(batch, 2, toCheck)).toEqual([]);
  const approved = approveValues(batch, clearValues(batch, 1, toCheck));
  // Round 2 is in `toCheck`, round 3 was rejected earlier, and round 5 was never read, which
  // leaves rounds 1 and 4.
  expect([1, 2, 3, 4, 5].map((round) => cellOfRound(approved, round).review)).toEqual([
    'approved',
    'unreviewed',
    'rejected',
    'approved',
    'unreviewed',
  ]);
  // The count shows that round 2 stays out; its value is also 71.2, so the mean couldn't tell.
  expect(approved.aggregate.statisticsByField.coal).toMatchObject({ n: 2, mean: 71.2 });
});
