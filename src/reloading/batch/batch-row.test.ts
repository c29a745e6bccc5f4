/*
 * Checks both directions between a batch's flat main values and the worksheet record stored beside
 * them. `storedBatchFromRecord` works the flat values out of the record and takes the rest from
 * the row that it replaces; `editReloadBatchRow` carries edited flat values back into the record.
 * Several tests chain the two, because an edit has to outlast the next save, and a mean must not
 * turn into an entered value on the way.
 */
import { expect, test } from 'vitest';
import { batchCardTexts } from '../book/card-texts';
import { createReloadBatchReportHtml } from '../documents/batch-report';
import { batchSheets } from '../documents/batch-sheets';
import { formOf, newBatch } from '../testing/batches';
import { type ReloadBatchRow, storedBatchFromRecord } from './batch-row';
import { editReloadBatchRow } from './edit-flat-values';
import { setManualReloadBatchValue, setManualReloadRoundValue } from './manual-entry';
import { normalizeReloadRecordBatch } from './repair-batch';
import { recordBatchOf } from './stored-batches';

const LATER = '2026-05-02T06:00:00.000Z';
/**
 * It has no `recordV2`, so the batch has to be built from the flat values alone.
 */
const OLD_ROW = {
  id: 'reload-1',
  loadId: 'load-1',
  loadedAt: '2026-05-01',
  lot: 'Lot 1',
  rounds: 50,
  powderChargeGrains: 41.5,
  coalMm: 71.1,
  cbtoMm: null,
  photoUri: 'file:///1.jpg',
  photoMediaId: 'media-1',
  notes: '',
  createdAt: '2026-05-01T06:00:00.000Z',
  updatedAt: '2026-05-01T06:00:00.000Z',
};

test('a row of an older release becomes a batch whose values need no review', () => {
  const batch = normalizeReloadRecordBatch(OLD_ROW)!;
  expect(batch).toMatchObject({ intendedRoundCount: 50, template: { id: 'legacy-reload-batch-v1' } });
  expect(batch.artifactRefs).toMatchObject([{ id: 'media-1', kind: 'photo', uri: 'file:///1.jpg' }]);
  // `not_required` is among the counted reviews, so old values take part without being confirmed.
  // `cbtoMm` is null here and gives no such cell.
  const values = batch.cells.filter(({ review }) => review === 'not_required');
  expect(values.map(({ fieldKey, proposed }) => [fieldKey, proposed])).toEqual([
    ['coal', 71.1],
    ['powder_charge', 41.5],
  ]);
});

test('a later save keeps the photo as it was linked, and what only the row knows', () => {
  const lifecycle = { state: 'archived' };
  const batch = normalizeReloadRecordBatch(OLD_ROW)!;
  // The record knows no lifecycle: it can only come from the second argument. As that row has a
  // `photoUri`, the photo link isn't built anew, which would set `photoMediaId` to null and add a
  // `photoDraftId`.
  const row = storedBatchFromRecord({ ...batch, notes: 'Dry' }, { ...OLD_ROW, lifecycle });
  expect(row).toMatchObject({ ...OLD_ROW, notes: 'Dry', lifecycle });
  expect(row).not.toHaveProperty('photoDraftId');
});

test('the row tells the mean of the rounds, until a value is entered for the whole batch', () => {
  const address = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const two = setManualReloadRoundValue(
    setManualReloadRoundValue(newBatch({ lot: '' }), address, '71'),
    { ...address, rowIndex: 1 },
    '72',
  );
  // The mean is (71 + 72) / 2 = 71.5. Without an intended count the measured rounds are counted,
  // an empty lot gives way to the display number, and a missing charge is stored as 0, not as
  // null.
  expect(storedBatchFromRecord(two)).toMatchObject({
    lot: two.displayNumber,
    rounds: 2,
    coalMm: 71.5,
    cbtoMm: null,
    powderChargeGrains: 0,
  });
  expect(storedBatchFromRecord(setManualReloadBatchValue(two, 'coal', '70')).coalMm).toBe(70);
});

test('main values that are edited elsewhere change the worksheet record too', () => {
  const template = formOf('basic_summary');
  const stored = storedBatchFromRecord(setManualReloadBatchValue(newBatch({ template }), 'coal', '71'));
  const values = {
    loadedAt: '2026-06-01',
    rounds: 20,
    powderChargeGrains: 0,
    coalMm: 70.5,
    cbtoMm: 55,
    notes: '',
  };
  // A flat charge of 0 stands for none and becomes null in the record. The new date also changes
  // the display number, whose second half comes from the id.
  const edited = editReloadBatchRow(stored, values, LATER);
  expect(edited).toMatchObject({ ...values, lot: 'Lot 1', updatedAt: LATER });
  expect(edited.recordV2).toMatchObject({
    displayNumber: '20260601-ELOAD1',
    intendedRoundCount: 20,
    powderChargeGrains: null,
    cells: [{ fieldKey: 'coal', raw: '70.5', proposed: 70.5, review: 'manual' }, {}],
    updatedAt: LATER,
  });
  // The form has no field for this one: the row alone keeps it.
  expect(storedBatchFromRecord(edited.recordV2 as never, edited).cbtoMm).toBe(55);
});

test('a mean that nobody edited goes on following its rounds', () => {
  const measured = setManualReloadRoundValue(
    newBatch(),
    { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' },
    '71',
  );
  const stored = storedBatchFromRecord(measured);
  // 71 is the mean that the row already told, so it must stay out of the batch's own cell. There
  // it would win over the rounds, and later measurements would no longer move `coalMm`.
  const { recordV2 } = editReloadBatchRow(stored, { coalMm: 71, rounds: null, lot: 'Lot 2' }, LATER);
  expect(recordV2).toMatchObject({ lot: 'Lot 2', intendedRoundCount: null, cells: measured.cells });
});

test('of measured rounds, cards and reports tell their own length, whatever was said of the whole batch', () => {
  const first = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const measured = setManualReloadRoundValue(newBatch(), first, '71.2464');
  const edit = (row: ReloadBatchRow, coalMm: number) =>
    editReloadBatchRow(row, { coalMm }, LATER) as ReloadBatchRow;
  const told = (row: ReloadBatchRow) => {
    const batch = recordBatchOf(row)!;
    const [, length] = batchSheets(batch, {})[0]!.rows.slice(20);
    return [
      batchCardTexts(row).lines.at(-1)!.split(' | ')[0],
      length?.[2],
      createReloadBatchReportHtml(batch),
    ];
  };
  // 71.3 lands in the batch's own cell, which the flat value prefers to the mean. The round keeps
  // its 71.2464, and paper goes by the round.
  const spoken = edit(storedBatchFromRecord(measured), 71.3);
  expect(spoken.coalMm).toBe(71.3);
  expect(told(spoken)).toEqual(['COAL 71.2464', 71.2464, expect.not.stringContaining('71.3')]);
  const corrected = storedBatchFromRecord(
    setManualReloadRoundValue(recordBatchOf(spoken)!, first, '71.25'),
    spoken,
  );
  expect(told(corrected).slice(0, 2)).toEqual(['COAL 71.25', 71.25]);
  // Whoever enters their mean lets the batch follow them again.
  const { coalMm, recordV2 } = edit(corrected, 71.25);
  // 71.25 equals the mean of the one round, so the cell that held 71.3 is emptied.
  expect([coalMm, recordV2!.cells[0]!.proposed]).toEqual([71.25, null]);
});
