import { nowIso } from '../../shared/times';
import { recalculateReloadBatchAggregate } from '../batch/aggregate';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { isCounted, isFilled, isValueGiven, patchReloadCell, type ReloadCell } from '../batch/cell';
import { appendIndividualRoundsPage } from '../batch/create-batch';
import type {
  ReloadWorksheetPhotoCell,
  ReloadWorksheetPhotoExtraction,
  ReloadWorksheetPhotoRow,
} from './worksheet-reading';

export interface ImportOptions {
  /** Leaves the values that the batch has alone, whatever the photo says. */
  keepValues?: boolean;
}

type Cells = readonly ReloadCell[];

/** Puts what was read from a photographed worksheet into its batch, where it waits for review. */
export function applyReloadWorksheetPhotoExtraction(
  batch: ReloadRecordBatch,
  extraction: ReloadWorksheetPhotoExtraction,
  options: ImportOptions = {},
): ReloadRecordBatch {
  const [firstRow] = extraction.rows;
  const filled =
    batch.template.layout === 'basic_summary'
      ? { ...batch, cells: withReadings(batch.cells, firstRow, options) }
      : withPageFilled(batch, extraction, options);
  return recalculateReloadBatchAggregate({
    ...filled,
    handwrittenBatchNumber: extraction.handwrittenBatchNumber ?? batch.handwrittenBatchNumber,
    updatedAt: nowIso(),
  });
}

function withPageFilled(
  batch: ReloadRecordBatch,
  { handwrittenPageNumber, rows: readRows }: ReloadWorksheetPhotoExtraction,
  options: ImportOptions,
): ReloadRecordBatch {
  const place = pageFor(batch, handwrittenPageNumber);
  const withRoom = place ? batch : appendIndividualRoundsPage(batch);
  const target = place ?? withRoom.pages.at(-1);
  const fill = (page: ReloadWorksheetPage): ReloadWorksheetPage => ({
    ...page,
    handwrittenPageNumber: handwrittenPageNumber ?? page.handwrittenPageNumber,
    rows: page.rows.map((row, i) => withRowRead(row, readRows[i], options)),
  });
  return { ...withRoom, pages: withRoom.pages.map((page) => (page === target ? fill(page) : page)) };
}

/** The sheet of that number; one without a number is the first blank page. */
const pageFor = ({ pages }: ReloadRecordBatch, sheetNumber: string | null): ReloadWorksheetPage | undefined =>
  pages.find((page) => (sheetNumber ? page.handwrittenPageNumber === sheetNumber : isPageBlank(page)));

/** A batch begins with a blank first page: the sheet that says "1" is that one, and needs no further page. */
export function withBlankSheetNumbered(
  batch: ReloadRecordBatch,
  sheetNumber: string | null,
): ReloadRecordBatch {
  if (!sheetNumber || pageFor(batch, sheetNumber)) return batch;
  const isMeant = (page: ReloadWorksheetPage) =>
    String(page.pageIndex) === sheetNumber && !page.handwrittenPageNumber && isPageBlank(page);
  const pages = batch.pages.map((page) =>
    isMeant(page) ? { ...page, handwrittenPageNumber: sheetNumber } : page,
  );
  return { ...batch, pages };
}

const isPageBlank = ({ rows }: ReloadWorksheetPage): boolean =>
  rows.length > 0 && rows.every(({ cells }) => cells.every(({ proposed, raw }) => proposed === null && !raw));

function withRowRead(
  row: ReloadRoundRow,
  read: ReloadWorksheetPhotoRow | undefined,
  options: ImportOptions,
): ReloadRoundRow {
  if (!read) return row;
  return {
    ...row,
    handwrittenRoundNumber: read.handwrittenRoundNumber ?? row.handwrittenRoundNumber,
    cells: withReadings(row.cells, read, options),
  };
}

function withReadings(cells: Cells, row: ReloadWorksheetPhotoRow | undefined, options: ImportOptions): Cells {
  return cells.map((cell) => {
    const reading = row?.cells.find(({ fieldKey }) => fieldKey === cell.fieldKey);
    if (!reading || staysAsItIs(cell, reading, options)) return cell;
    const { rawText: raw, proposed, confidence, review, warnings } = reading;
    return patchReloadCell(cell, { raw, proposed, confidence, review, warnings });
  });
}

/** Another sheet's readings must not mix with these unasked, reviewed or not; a rejected value may give way. */
const isAtStake = (cell: ReloadCell): boolean =>
  isCounted(cell) ? isFilled(cell) : cell.review === 'unreviewed' && isValueGiven(cell.proposed);

/** A place that the server couldn't read says nothing about the value that stands there. */
function staysAsItIs(
  cell: ReloadCell,
  { rawText, proposed }: ReloadWorksheetPhotoCell,
  { keepValues = false }: ImportOptions,
): boolean {
  if (!isFilled(cell)) return false;
  const isUnread = rawText === null && proposed === null;
  // Whoever rejects a value may have emptied or changed it first: what is read on the sheet is still the same.
  const isRejectedAlready = cell.review === 'rejected' && rawText !== null && cell.raw === rawText;
  const isJudgedAlready = isRejectedAlready || (cell.review !== 'unreviewed' && cell.proposed === proposed);
  return isUnread || isJudgedAlready || (keepValues && isAtStake(cell));
}

/** How many of the batch's values another version of it replaces. */
export function countReplacedValues(before: ReloadRecordBatch, after: ReloadRecordBatch): number {
  const cellsOf = ({ cells, pages }: ReloadRecordBatch) => [
    ...cells,
    ...pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells)),
  ];
  const newCells = cellsOf(after);
  return cellsOf(before).filter((cell, i) => isAtStake(cell) && cell.proposed !== newCells[i]!.proposed)
    .length;
}
