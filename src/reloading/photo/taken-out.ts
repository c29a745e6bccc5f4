import type { LocalData } from '../../document/local-data';
import { nowAfter } from '../../shared/times';
import { recalculateReloadBatchAggregate } from '../batch/aggregate';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { emptyReloadCell, isRead, type ReloadCell } from '../batch/cell';
import { batchRows, withRecordBatch } from '../batch/stored-batches';
import { readTextOrNull } from '../reading';
import type { ReloadPhotoDraft } from './draft';
import { photosOf } from './sheet-photos';
import { findPhotoDraft, withDraftChanged } from './stored-drafts';
import type { ReloadWorksheetPhotoExtraction, ReloadWorksheetPhotoRow } from './worksheet-reading';

/** Whether a value came from this place of the photo, whatever somebody has said of it since. */
function isFrom(
  { cells }: ReloadWorksheetPhotoRow,
  { fieldKey, raw, confidence, review }: ReloadCell,
): boolean {
  const read = cells.find((cell) => cell.fieldKey === fieldKey);
  return read !== undefined && read.rawText === raw && (confidence !== null || review !== 'manual');
}

const valuesFrom = (row: ReloadWorksheetPhotoRow | undefined, cells: readonly ReloadCell[]): ReloadCell[] =>
  row ? cells.filter((cell) => isRead(cell) && isFrom(row, cell)) : [];

const countOnPage = ({ rows }: ReloadWorksheetPage, sheet: ReloadWorksheetPhotoExtraction): number =>
  rows.flatMap(({ cells }, i) => valuesFrom(sheet.rows[i], cells)).length;

/** The page that the photo of a sheet has filled: the one with most of what was read there. */
function pageFilledBy(
  { pages }: ReloadRecordBatch,
  sheet: ReloadWorksheetPhotoExtraction,
): ReloadWorksheetPage | undefined {
  const [most] = pages
    .map((page) => ({ page, count: countOnPage(page, sheet) }))
    .sort((one, other) => other.count - one.count);
  return most && most.count > 0 ? most.page : undefined;
}

/** The photos whose values stand on a page; of a form without rounds, there is one page. */
export const photosOnPage = (
  document: LocalData,
  batch: ReloadRecordBatch,
  pageIndex: number,
): ReloadPhotoDraft[] =>
  photosOf(batch).flatMap(({ id }) => {
    const draft = findPhotoDraft(document, id);
    const sheet = draft?.worksheetExtraction;
    if (!sheet) return [];
    const isOnPage =
      batch.template.layout === 'basic_summary' || pageFilledBy(batch, sheet)?.pageIndex === pageIndex;
    return isOnPage ? draft : [];
  });

const withoutValuesFrom = (
  cells: readonly ReloadCell[],
  row: ReloadWorksheetPhotoRow | undefined,
): readonly ReloadCell[] => {
  const taken = valuesFrom(row, cells);
  return cells.map((cell) => (taken.includes(cell) ? emptyReloadCell(cell.fieldKey) : cell));
};

const unlessRead = (written: string | null, read: string | null | undefined): string | null =>
  written === read ? null : written;

function emptiedPage(page: ReloadWorksheetPage, sheet: ReloadWorksheetPhotoExtraction): ReloadWorksheetPage {
  const rows = page.rows.map((row, i): ReloadRoundRow => {
    const read = sheet.rows[i];
    const handwrittenRoundNumber = unlessRead(row.handwrittenRoundNumber, read?.handwrittenRoundNumber);
    return { ...row, handwrittenRoundNumber, cells: withoutValuesFrom(row.cells, read) };
  });
  const handwrittenPageNumber = isBlank(rows)
    ? unlessRead(page.handwrittenPageNumber, sheet.handwrittenPageNumber)
    : page.handwrittenPageNumber;
  return { ...page, rows, handwrittenPageNumber };
}

const isBlank = (rows: readonly ReloadRoundRow[]): boolean => rows.every(({ cells }) => !cells.some(isRead));

/** Whether anybody has noted anything of the batch beside what its load says. */
export const saysAnything = ({ lot, notes, intendedRoundCount, cells, pages }: ReloadRecordBatch): boolean =>
  lot !== '' ||
  notes !== '' ||
  intendedRoundCount !== null ||
  cells.some(isRead) ||
  pages.some(({ rows }) => !isBlank(rows));

/** The batch without what the photo has brought. Only a last page goes with that: the rounds behind it keep their numbers. */
function withoutSheet(batch: ReloadRecordBatch, sheet: ReloadWorksheetPhotoExtraction): ReloadRecordBatch {
  if (batch.template.layout === 'basic_summary') {
    return { ...batch, cells: withoutValuesFrom(batch.cells, sheet.rows[0]) };
  }
  const filled = pageFilledBy(batch, sheet);
  const pages = batch.pages.map((page) => (page === filled ? emptiedPage(page, sheet) : page));
  const isLastBlank = filled === batch.pages.at(-1) && isBlank(pages.at(-1)!.rows);
  return { ...batch, pages: isLastBlank && pages.length > 1 ? pages.slice(0, -1) : pages };
}

/** What the batch was called on its own sheets, once this photo is gone. */
function numberWithout(
  document: LocalData,
  batch: ReloadRecordBatch,
  draft: ReloadPhotoDraft,
): string | null {
  const { handwrittenBatchNumber: number } = batch;
  const says = (photo: ReloadPhotoDraft | undefined) =>
    photo?.worksheetExtraction?.handwrittenBatchNumber === number;
  const isSaidByOther = photosOf(batch).some(
    ({ id }) => id !== draft.id && says(findPhotoDraft(document, id)),
  );
  return says(draft) && !isSaidByOther ? readTextOrNull(draft.finalValues?.batchNumberBefore) : number;
}

/** The document in which a photographed sheet has left its batch, and waits for the right one as it did before its import. */
export function withSheetTakenOut(
  document: LocalData,
  batch: ReloadRecordBatch,
  draft: ReloadPhotoDraft,
): LocalData {
  const left = recalculateReloadBatchAggregate({
    ...withoutSheet(batch, draft.worksheetExtraction!),
    handwrittenBatchNumber: numberWithout(document, batch, draft),
    artifactRefs: batch.artifactRefs.filter(({ id }) => id !== draft.id),
    updatedAt: nowAfter(batch.updatedAt),
  });
  const reloadBatches = batchRows(document).map((row) => {
    if (row.id !== batch.id || row.photoDraftId !== draft.id) return row;
    const { photoUri, photoDraftId, photoMediaId, ...unlinked } = row;
    return unlinked;
  });
  return withDraftChanged(
    withRecordBatch({ ...document, reloadBatches } as LocalData, left),
    draft.id,
    () => ({
      status: 'review',
      targetBatchId: null,
      finalValues: null,
    }),
  );
}
