/*
 * Makes PDF files of worksheet forms and batch reports, and offers ways to print and share them.
 * The caller hands in keepPages and outputOf, so nothing here depends on how a device stores or
 * prints. Each creator builds the HTML, adds the A4 landscape size and a file name, and gives all
 * of it to keepPages; the print and share functions are wrapped around these creators.
 */
import { copyMark } from '../../document/items/copies';
import { A4_LANDSCAPE_POINTS } from '../../paper/a4-landscape';
import type { WaysOut } from '../../paper/ways-out';
import { fileNamePart } from '../../shared/file-name';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadBatchReportHtml, type ReloadBatchReportContext } from './batch-report';
import {
  createReloadingWorksheetHtml,
  type PrintableReloadWorksheet,
  type WorksheetFormKind,
  type WorksheetFormOptions,
} from './worksheet-form';

/**
 * Limits only the part that varies; prefix, revision and ending are added outside it.
 */
const LONGEST_NAME = 90;

/** As the form calls itself; printing a revision again replaces its file. */
export const pdfName = ({ title, revision }: PrintableReloadWorksheet, kind: WorksheetFormKind): string =>
  `tallowvane-worksheet-${fileNamePart(title, LONGEST_NAME).toLowerCase() || kind}-r${revision}.pdf`;

/** Two versions of one batch share its number, and not their files. */
export const numberInFiles = ({ displayNumber, id }: ReloadRecordBatch): string =>
  [displayNumber || id, copyMark(id)].filter(Boolean).join('-');

/** One file for each state of a batch. */
export function reportFilename(batch: ReloadRecordBatch): string {
  // The time of the last update is in the name, so a changed batch gets a new file and an
  // unchanged one its old name.
  const name = fileNamePart(`${numberInFiles(batch)}-${batch.updatedAt || batch.createdAt}`, LONGEST_NAME);
  return `tallowvane-reload-report-${name || 'reload-batch'}.pdf`;
}

/** How forms and reports leave the app. */
export function createReloadingFiles({ keepPages, outputOf }: WaysOut) {
  const createReloadingWorksheetPdf = (
    worksheet: PrintableReloadWorksheet,
    kind: WorksheetFormKind,
    options?: WorksheetFormOptions,
  ) =>
    keepPages({
      ...A4_LANDSCAPE_POINTS,
      html: createReloadingWorksheetHtml(worksheet, kind, options),
      fileName: pdfName(worksheet, kind),
    });

  // Without a context the report is built from the batch alone.
  const createReloadBatchReportPdf = (batch: ReloadRecordBatch, context?: ReloadBatchReportContext) =>
    keepPages({
      ...A4_LANDSCAPE_POINTS,
      html: createReloadBatchReportHtml(batch, context),
      fileName: reportFilename(batch),
    });

  // One wrapper yields both print and share for the form; of the report's only share is handed
  // out.
  const worksheets = outputOf(createReloadingWorksheetPdf, 'Share reloading worksheet PDF');
  return {
    createReloadingWorksheetPdf,
    printReloadingWorksheet: worksheets.print,
    shareReloadingWorksheetPdf: worksheets.share,
    createReloadBatchReportPdf,
    shareReloadBatchReportPdf: outputOf(createReloadBatchReportPdf, 'Share reloading batch report').share,
  };
}
