/*
 * Puts together what a printer needs for a worksheet form, a batch report or a photographed table:
 * the A4 landscape size in points, the HTML and a file name. Each function only returns this
 * bundle and leaves printing or keeping it to its caller. The name is derived from the same data
 * as the HTML, since it decides which earlier file gets replaced.
 */
import { A4_LANDSCAPE_POINTS } from '../../paper/a4-landscape';
import { fileNamePart } from '../../paper/file-name';
import type { FixedTargetPages } from '../../paper/retained-pdf';
import type { ReloadRecordBatch } from '../batch/batch-types';
import type { ReloadPhotoTableRow } from '../photo/table-rows';
import type { ReloadWorksheetTemplate } from '../worksheet/template';
import { createReloadBatchReportHtml, type ReloadBatchReportContext } from './batch-report';
import { createReloadPhotoPdfHtml, type ReloadPhotoExportOptions } from './photo-table';
import {
  createReloadingWorksheetHtml,
  formKindOf,
  type PrintableReloadWorksheet,
  printableTemplate,
  type WorksheetFormKind,
  type WorksheetFormOptions,
} from './worksheet-form';

/**
 * Applies to the number and time of a report, not to the words around them.
 */
const LONGEST_NAME = 90;

/** One file for each form of a revision: printing it again replaces it. */
export const pdfName = ({ id, revision }: PrintableReloadWorksheet, kind: WorksheetFormKind): string =>
  `tallowvane-${kind}-${id.replace(/[^A-Za-z0-9_-]/g, '-')}-r${revision}.pdf`;

/**
 * The kind chooses the layout and is also part of the file name, so both must get the same one.
 */
export function worksheetPages(
  template: ReloadWorksheetTemplate,
  options: WorksheetFormOptions,
): FixedTargetPages {
  const worksheet = printableTemplate(template);
  const kind = formKindOf(template);
  const html = createReloadingWorksheetHtml(worksheet, kind, options);
  return { ...A4_LANDSCAPE_POINTS, html, fileName: pdfName(worksheet, kind) };
}

/** One file for each state of a batch. */
export function reportFilename({ displayNumber, id, updatedAt, createdAt }: ReloadRecordBatch): string {
  // A batch without a display number goes by its id, and one never updated by its time of
  // creation.
  const name = fileNamePart(`${displayNumber || id}-${updatedAt || createdAt}`, LONGEST_NAME);
  return `tallowvane-reload-report-${name || 'reload-batch'}.pdf`;
}

/**
 * Two prints of an unchanged batch share one name, even if the context differs.
 */
export const reportPages = (
  batch: ReloadRecordBatch,
  context: ReloadBatchReportContext,
): FixedTargetPages => ({
  ...A4_LANDSCAPE_POINTS,
  html: createReloadBatchReportHtml(batch, context),
  fileName: reportFilename(batch),
});

export const photoTablePages = (
  rows: readonly ReloadPhotoTableRow[],
  options: ReloadPhotoExportOptions,
): FixedTargetPages => ({
  ...A4_LANDSCAPE_POINTS,
  html: createReloadPhotoPdfHtml(rows, options),
  fileName: 'TallowVane-reload-photo-table.pdf',
});
