/*
 * Turns a batch and the names around it into plain rows for four sheets, which the workbook writer
 * packs. Summary and Rounds take their measurements through one filter, so a value that doesn't
 * count becomes an empty cell there, while the audit passes the same cells on unfiltered. Columns
 * follow the template's fields, not the cells that happen to exist, and this keeps the rows
 * aligned. The remarks on the charge go into every sheet: beside the charge in Summary, at the end
 * of the header row in the others.
 */
import type { WorkbookSheet } from '../../paper/workbook/sheet';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { isCounted, type ReloadCell, toldReview, writtenDecimals } from '../batch/cell';
import { chargeWithinRange, loadedChargeText } from '../batch/charge';
import { numberFields, STATISTICS, statisticsOf } from '../batch/statistics-table';
import { type BatchValue, valuesOnSheet } from '../batch/whole-batch';
import { otherNumberOnSheet, roundNumber } from '../editor/inputs';
import { readNumberOrNull } from '../reading';
import { labelWithUnit, type ReloadWorksheetField } from '../worksheet/fields';
import type { ReloadBatchReportContext } from './batch-report';
import { chargeRemarks } from './charge-remarks';

/**
 * The report's context without its two fields on generation; an export has a time of its own.
 */
export interface ReloadBatchXlsxContext
  extends Omit<ReloadBatchReportContext, 'generatedAt' | 'generatedBy'> {
  /**
   * When it is missing or empty, the batch's last update stands in for it.
   */
  exportedAt?: string;
}

type Row = WorkbookSheet['rows'][number];

/** Confirmed values in the first two sheets, every value with its evidence in the last. */
export function batchSheets(batch: ReloadRecordBatch, context: ReloadBatchXlsxContext): WorkbookSheet[] {
  /** Each sheet may be read alone. */
  const warned = ([header = [], ...rows]: Row[]): Row[] => [
    [...header, ...chargeRemarks(batch, context)],
    ...rows,
  ];
  // Summary isn't wrapped in warned, as it puts the remarks into its own charge row. The tests
  // take the sheets by position.
  return [
    { name: 'Summary', rows: summary(batch, context) },
    { name: 'Rounds', rows: warned(rounds(batch)) },
    { name: 'Statistics', rows: warned(statistics(batch)) },
    { name: 'Review audit', rows: warned(audit(batch, context)) },
  ];
}

export const exportTime = (
  { updatedAt }: ReloadRecordBatch,
  { exportedAt }: ReloadBatchXlsxContext,
): string => exportedAt || updatedAt;

/**
 * Undefined where the field has no cell; of two cells with one key the first is taken.
 */
const cellOf = (cells: readonly ReloadCell[], { key }: ReloadWorksheetField): ReloadCell | undefined =>
  cells.find(({ fieldKey }) => fieldKey === key);

/**
 * Null leaves the cell empty but keeps its column. A rejected 70 comes out as null here, and still
 * shows as 70 in the audit.
 */
const confirmedValue = (cell: ReloadCell | undefined): Row[number] =>
  cell && isCounted(cell) ? asWritten(cell) : null;

/**
 * Keeps the precision of the paper: "71,5" becomes the value 71.5 with 1 decimal. Text, and
 * numbers without known decimals, pass through unchanged.
 */
function asWritten(cell: ReloadCell): Row[number] {
  const decimals = writtenDecimals(cell);
  return typeof cell.proposed === 'number' && decimals !== null
    ? { value: cell.proposed, decimals }
    : cell.proposed;
}

/**
 * Label and value pairs first, then a table of the measurements of the whole batch. The batch
 * charge and the charge warning add a row only when they exist, so the rows below them have no
 * fixed index. With neither, the heading of the table is at index 20, where the test looks for it.
 */
function summary(batch: ReloadRecordBatch, context: ReloadBatchXlsxContext): Row[] {
  const { template } = batch;
  const charge = loadedChargeText(batch);
  // Null when there is no such charge to tell, and then its row is left out altogether.
  const ofBatch = chargeWithinRange(batch);
  return [
    ['TallowVane reloading batch report'],
    ['Automatic batch number', batch.displayNumber],
    ['Handwritten batch number', batch.handwrittenBatchNumber],
    ['Loaded date', { time: batch.loadedAt }],
    ['Lot', batch.lot],
    ['Rifle', context.rifleName],
    ['Load', context.loadName],
    ['Cartridge', context.cartridgeName],
    ['Intended rounds', batch.intendedRoundCount],
    ['Confirmed measured rounds', batch.aggregate.measuredRoundCount],
    // One charge is a number, to be calculated with.
    ['Powder charge (gr)', readNumberOrNull(charge) ?? charge, ...chargeRemarks(batch, context)],
    ...(ofBatch === null ? [] : [['Batch charge (gr)', ofBatch]]),
    ['Powder', context.powderName],
    ['Primer', context.primerName],
    ['Bullet', context.bulletName],
    ['Brass', context.brassName],
    ['Template', `${template.name} R${template.revision}`],
    ['Exported', { time: exportTime(batch, context) }],
    ['Calculator effect', 'Record only - no calculator input is changed'],
    ['Batch notes', batch.notes],
    ...(context.chargeNotice ? [['Powder charge warning', context.chargeNotice]] : []),
    [],
    ['Selected batch measurement', 'Unit', 'Confirmed value', 'Evidence status'],
    ...[...valuesOnSheet(batch), ...(context.besideSheet ?? [])].map(({ field, cell }) => [
      field.label,
      field.unit,
      confirmedValue(cell),
      toldReview(cell),
    ]),
  ];
}

/** How a sheet names a round: its page, its line there, and its number. */
const placeOf = ({ pageIndex, handwrittenPageNumber }: ReloadWorksheetPage, row: ReloadRoundRow): Row => [
  numbered(pageIndex, handwrittenPageNumber),
  row.rowIndex + 1,
  numbered(roundNumber(row), row.handwrittenRoundNumber),
];

/**
 * Stays a number while the paper agrees, so that it can be sorted and calculated with. Where the
 * paper says otherwise it turns into text with both: 3 with a written 5 gives "3 (on the sheet:
 * 5)".
 */
function numbered(number: number, written: string | null): number | string {
  const onSheet = otherNumberOnSheet(number, written);
  return onSheet ? `${number} (on the sheet: ${onSheet})` : number;
}

/**
 * Header and rows run through the same fields in the same order, and a missing cell still yields
 * null, so no value slips into a neighbouring column.
 */
function rounds({ template: { fields }, pages }: ReloadRecordBatch): Row[] {
  return [
    ['Sheet', 'Row', 'Round reference', ...fields.map((field) => `Confirmed ${labelWithUnit(field)}`)],
    ...pages.flatMap((page) =>
      page.rows.map((row) => [
        ...placeOf(page, row),
        ...fields.map((field) => confirmedValue(cellOf(row.cells, field))),
      ]),
    ),
  ];
}

/**
 * The names in this header are written out by hand and must keep the order of STATISTICS, which
 * fills the columns from the third on.
 */
const statistics = (batch: ReloadRecordBatch): Row[] => [
  ['Field', 'Unit', 'N', 'Average', 'Sample SD', 'ES', 'Min', 'Max'],
  ...numberFields(batch).map((field) => {
    const figures = statisticsOf(batch, field);
    return [field.label, field.unit, ...STATISTICS.map((name) => figures[name])];
  }),
];

/**
 * Writes one row for each field of the batch and of each round, whether or not it has a cell. With
 * two fields and 24 rounds that is 1 + 2 + 48 rows.
 */
function audit(
  { template: { fields }, cells: batchCells, pages }: ReloadRecordBatch,
  { besideSheet = [] }: ReloadBatchXlsxContext,
): Row[] {
  // Starts from the fields, so a field without a cell still gets its row, and a cell whose key
  // isn't in the template gets none.
  const valuesIn = (cells: readonly ReloadCell[]) =>
    fields.map((field): BatchValue => ({ field, cell: cellOf(cells, field) }));
  // The place is repeated on each row, so a row still tells where it belongs after sorting or
  // filtering.
  const evidence = (place: Row, values: readonly BatchValue[]): Row[] =>
    values.map(({ field, cell }) => {
      // Without a cell all four are undefined, and the row shows just its place, its field and the
      // review told for it.
      const { raw, proposed, confidence, warnings } = cell ?? {};
      return [...place, field.label, raw, proposed, confidence, toldReview(cell), warnings?.join(' ')];
    });
  // A place fills three columns, which is why the batch rows carry two empty strings after
  // "Batch".
  return [
    [
      'Sheet',
      'Row',
      'Round no.',
      'Field',
      'Raw text',
      'Proposed/final value',
      'Confidence',
      'Review',
      'Warnings',
    ],
    ...evidence(['Batch', '', ''], [...valuesIn(batchCells), ...besideSheet]),
    ...pages.flatMap((page) => page.rows.flatMap((row) => evidence(placeOf(page, row), valuesIn(row.cells)))),
  ];
}
