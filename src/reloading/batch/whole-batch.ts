import { textOf } from '../../shared/stored-values';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { LEGACY_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { measuredMean, reportedCell } from './aggregate';
import type { ReloadBatchRow } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import { emptyReloadCell, isCounted, isFilled, patchReloadCell, type ReloadCell } from './cell';
import { FLAT_MEASUREMENT_NAMES, FLAT_MEASUREMENTS, POWDER_CHARGE_KEY } from './flat-values';
import { recordBatchOf } from './stored-batches';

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

const isTold = ({ cell }: BatchValue): boolean => cell !== undefined && isFilled(cell) && isCounted(cell);
const withUnit = (value: unknown, { unit }: ReloadWorksheetField): string =>
  [textOf(value), unit].filter(Boolean).join('\u00a0');

/** What the form of a batch has no field for: "Shoulder bump 0.05 mm". A form for single rounds has none for the whole batch. */
export function toldBesideForm(row: ReloadBatchRow, batch: ReloadRecordBatch): string[] {
  const isHidden = (value: BatchValue) => isTold(value) && measuredMean(batch, value.field.key) === null;
  const hidden = batch.template.layout === 'individual_rounds' ? valuesOnSheet(batch).filter(isHidden) : [];
  return [...hidden, ...valuesBesideSheet(row, batch)].map(({ field, cell }) =>
    [field.label, withUnit(cell?.proposed, field)].join(' '),
  );
}

/** All that was measured of a batch but its charge, and of single rounds their mean: "COAL: 71.2 mm". */
export function toldMeasurements(row: ReloadBatchRow): string[] {
  const batch = recordBatchOf(row);
  if (!batch) return [];
  return [...valuesOnSheet(batch), ...valuesBesideSheet(row, batch)].flatMap((value) => {
    const { field, cell } = value;
    const measured = measuredMean(batch, field.key) ?? (isTold(value) ? cell?.proposed : null);
    return field.key === POWDER_CHARGE_KEY || measured === null
      ? []
      : `${field.label}: ${withUnit(measured, field)}`;
  });
}
