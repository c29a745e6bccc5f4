import { NOTHING_KNOWN } from '../../records/charges/known-charge';
import { remembered } from '../../shared/remembered';
import { recalculateReloadBatchAggregate } from '../batch/aggregate';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isLowConfidence, isRead, isValueGiven, patchReloadCell, type ReloadCell } from '../batch/cell';
import { chargeDoubt } from '../editor/charge-of-rounds';
import { type CellPlace, placeKey } from '../editor/inputs';
import { powderByWeightDoubt } from '../editor/powder-by-weight';
import { besideUsualDoubt, valueDoubt } from '../editor/value-doubts';
import { powderIn } from '../worksheet/charge-column';
import type { ReloadWorksheetField } from '../worksheet/fields';

/** A value with its place on the sheet. */
export interface PlacedValue {
  key: string;
  place: CellPlace;
  field: ReloadWorksheetField;
  cell: ReloadCell;
}

const isUnreviewed = ({ cell }: PlacedValue): boolean => cell.review === 'unreviewed' && isRead(cell);

/** What was read and waits for the user's word, in the order of the sheets. */
const unreviewedValues = remembered(({ template, cells, pages }: ReloadRecordBatch): PlacedValue[] => {
  const placed = (ofRow: readonly ReloadCell[], place: CellPlace) =>
    template.fields.flatMap((field) => {
      const cell = ofRow.find(({ fieldKey }) => fieldKey === field.key);
      return cell ? { key: placeKey(place, field.key), place, field, cell } : [];
    });
  const all =
    template.layout === 'basic_summary'
      ? placed(cells, null)
      : pages
          .flatMap(({ rows }) => rows)
          .flatMap((row) => placed(row.cells, { pageIndex: row.pageIndex, rowIndex: row.rowIndex }));
  return all.filter(isUnreviewed);
});

function withApproved(
  batch: ReloadRecordBatch,
  values: readonly Pick<PlacedValue, 'cell'>[],
): ReloadRecordBatch {
  const chosen = new Set(values.map(({ cell }) => cell));
  const judged = (cells: readonly ReloadCell[]) =>
    cells.map((cell) => (chosen.has(cell) ? patchReloadCell(cell, { review: 'approved' }) : cell));
  return {
    ...batch,
    cells: judged(batch.cells),
    pages: batch.pages.map((page) => ({
      ...page,
      rows: page.rows.map((row) => ({ ...row, cells: judged(row.cells) })),
    })),
  };
}

/** Approves values together, each by its own state. */
export const approveValues = (
  batch: ReloadRecordBatch,
  values: readonly Pick<PlacedValue, 'cell'>[],
): ReloadRecordBatch => recalculateReloadBatchAggregate(withApproved(batch, values));

const hasValue = ({ cell }: PlacedValue): boolean => isValueGiven(cell.proposed);

/** With all that was read, a slip shows beside the other rounds before any of them counts. */
const withAllRead = remembered((batch: ReloadRecordBatch) =>
  withApproved(batch, unreviewedValues(batch).filter(hasValue)),
);

/** Why a value that was read looks like a slip. */
export function slipDoubt(
  { field, cell, place }: Omit<PlacedValue, 'key'>,
  batch: ReloadRecordBatch,
  known = NOTHING_KNOWN,
): string | undefined {
  const grains = powderIn(field, cell.proposed);
  const read = withAllRead(batch);
  const doubt =
    valueDoubt(field, cell.proposed, read) ??
    (grains
      ? chargeDoubt(grains, known, batch.powderChargeGrains)
      : (besideUsualDoubt(field, cell.proposed, known) ??
        powderByWeightDoubt(field.key, read, place, known)));
  return doubt?.message;
}

/** What wasn't read with confidence or can hardly be right: each of these is compared with the sheet by itself. */
export const valuesToCheck = (batch: ReloadRecordBatch, known = NOTHING_KNOWN): PlacedValue[] =>
  unreviewedValues(batch).filter((value) => {
    const { confidence, warnings } = value.cell;
    const isClear = confidence !== null && !isLowConfidence(value.cell) && warnings.length === 0;
    return !isClear || !hasValue(value) || slipDoubt(value, batch, known) !== undefined;
  });

/** The others of a sheet, which are approved together; of the batch as a whole without a page. */
export const clearValues = (
  batch: ReloadRecordBatch,
  pageIndex: number | undefined,
  toCheck: ReadonlySet<string>,
): PlacedValue[] =>
  unreviewedValues(batch).filter(
    (value) => hasValue(value) && value.place?.pageIndex === pageIndex && !toCheck.has(value.key),
  );
