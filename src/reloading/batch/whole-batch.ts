import { textOf } from '../../shared/stored-values';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { LEGACY_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { measuredMean, reportedCell } from './aggregate';
import type { ReloadBatchRow } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import { emptyReloadCell, isCounted, isFilled, patchReloadCell, type ReloadCell } from './cell';
import { FLAT_MEASUREMENT_NAMES, FLAT_MEASUREMENTS } from './flat-values';

/** A value of the whole batch, with what it measures. */
export interface BatchValue {
  field: ReloadWorksheetField;
  cell: ReloadCell | undefined;
}

/** Those that were recorded although the batch's worksheet has no column for them. */
export const valuesBesideSheet = (row: ReloadBatchRow, { template }: ReloadRecordBatch): BatchValue[] =>
  FLAT_MEASUREMENT_NAMES.flatMap((name) => {
    const proposed = row[name] ?? null;
    const key = FLAT_MEASUREMENTS[name];
    const field = LEGACY_BATCH_TEMPLATE.fields.find((each) => each.key === key);
    if (proposed === null || !field || template.fields.some((each) => each.key === key)) return [];
    return { field, cell: patchReloadCell(emptyReloadCell(key), { proposed, review: 'manual' }) };
  });

export const valuesOnSheet = (batch: ReloadRecordBatch): BatchValue[] =>
  batch.template.fields.map((field) => ({ field, cell: reportedCell(batch, field.key) }));

/** What the form of a batch has no field for: "Shoulder bump 0.05 mm". A form for single rounds has none for the whole batch. */
export function toldBesideForm(row: ReloadBatchRow, batch: ReloadRecordBatch): string[] {
  const isHidden = ({ field: { key }, cell }: BatchValue) =>
    cell !== undefined && isFilled(cell) && isCounted(cell) && measuredMean(batch, key) === null;
  const hidden = batch.template.layout === 'individual_rounds' ? valuesOnSheet(batch).filter(isHidden) : [];
  return [...hidden, ...valuesBesideSheet(row, batch)].map(({ field: { label, unit }, cell }) =>
    [label, [textOf(cell?.proposed), unit].filter(Boolean).join('\u00a0')].join(' '),
  );
}
