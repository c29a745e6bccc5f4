/*
 * Builds a batch record with its first page, and derives all names in it from the batch id: the
 * page ids, the row ids and, with the loading date, the display number. Whatever changes the id or
 * the date must therefore pass through the helpers that rebuild these names, or the parts keep
 * those of another batch. Pages count from 1, and an added one continues after those that exist.
 */
import { originalIdOf } from '../../document/items/copies';
import { batchNumber } from '../../records/app-notes';
import { readNumberOrNull, readText } from '../reading';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from '../worksheet/own-templates';
import {
  normalizeReloadWorksheetTemplate,
  RELOAD_WORKSHEET_ROWS_PER_PAGE,
  type ReloadWorksheetLayout,
  type ReloadWorksheetTemplate,
} from '../worksheet/template';
import { aggregateOf } from './aggregate';
import { normalizeArtifactReferences } from './artifact';
import {
  RELOAD_RECORD_SCHEMA_VERSION,
  type ReloadArtifactReference,
  type ReloadRecordBatch,
  type ReloadRoundRow,
  type ReloadWorksheetPage,
} from './batch-types';
import { emptyReloadCell, type ReloadCell } from './cell';

/** What a batch is begun with. */
export interface NewReloadBatch {
  id: string;
  loadId: string;
  loadedAt: string;
  lot: string;
  intendedRoundCount: number | null;
  powderChargeGrains: number | null;
  notes: string;
  /**
   * Where it is left out, the batch gets the sheet for individual rounds.
   */
  template?: ReloadWorksheetTemplate;
  artifactRefs?: readonly ReloadArtifactReference[];
  createdAt?: string;
  updatedAt?: string;
}

export function createReloadRecordBatch(given: NewReloadBatch): ReloadRecordBatch {
  // Normalized once, so that the page, the sheet's cells and the aggregate are all built from the
  // same fields.
  const template = normalizeReloadWorksheetTemplate(given.template ?? INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE);
  const id = readText(given.id);
  const loadedAt = readText(given.loadedAt);
  // The times fall back in a chain: an empty creation time takes the loading date, and an empty
  // update time takes the creation time.
  const createdAt = readText(given.createdAt) || loadedAt;
  const pages = [emptyReloadPage(id, 1, template)];
  return {
    schemaVersion: RELOAD_RECORD_SCHEMA_VERSION,
    id,
    loadId: readText(given.loadId),
    loadedAt,
    displayNumber: reloadBatchDisplayNumber(loadedAt, id),
    handwrittenBatchNumber: null,
    lot: readText(given.lot),
    intendedRoundCount: readNumberOrNull(given.intendedRoundCount),
    powderChargeGrains: readNumberOrNull(given.powderChargeGrains),
    notes: readText(given.notes),
    template,
    cells: emptyCells(template),
    pages,
    artifactRefs: normalizeArtifactReferences(given.artifactRefs),
    aggregate: aggregateOf(template.fields, pages),
    createdAt,
    updatedAt: readText(given.updatedAt) || createdAt,
  };
}

/** Stands for a date that nobody has said. Were it empty, older releases would take the day of the import for it. */
export const UNDATED = 'Undated';

/**
 * Separators are optional and anything after the day is ignored: "2024-03-15T08:00" and "20240315"
 * both give 20240315. "2024-3-5" lacks the two-digit parts and gives an empty day, as does
 * UNDATED.
 */
const DATE_AT_START = /^(\d{4})[-/]?(\d\d)[-/]?(\d\d)/;

/** "20240315"; empty where nobody has said when. */
export const dayLoaded = (loadedAt: unknown): string =>
  DATE_AT_START.exec(readText(loadedAt))?.slice(1).join('') ?? '';

/** The number that the app gives a batch: "20240315-12CD34". All versions of a batch have the one that stands on its box. */
export function reloadBatchDisplayNumber(loadedAt: unknown, id: unknown): string {
  // The order matters: signs are dropped before the last six are taken, so "ab-12cd34" becomes
  // "ab12cd34", then "12CD34". Where no letter or digit is left, NOID takes its place.
  const idPart = originalIdOf(readText(id))
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(-6)
    .toUpperCase();
  return batchNumber(dayLoaded(loadedAt), idPart || 'NOID');
}

/**
 * The display number contains the day, so both must change together.
 */
export const withLoadedAt = (batch: ReloadRecordBatch, loadedAt: string): ReloadRecordBatch => ({
  ...batch,
  loadedAt,
  displayNumber: reloadBatchDisplayNumber(loadedAt, batch.id),
});

/** The same batch as another record, with names of its own for all its parts. */
export const asNewBatch = (batch: ReloadRecordBatch, id: string, at: string): ReloadRecordBatch => ({
  ...withLoadedAt({ ...batch, id }, batch.loadedAt),
  pages: batch.pages.map((page) => ({
    ...page,
    id: reloadPageId(id, page.pageIndex),
    rows: page.rows.map((row) => ({ ...row, id: reloadRowId(id, row.pageIndex, row.rowIndex) })),
  })),
  createdAt: at,
  updatedAt: at,
});

const emptyCells = ({ fields }: ReloadWorksheetTemplate): ReloadCell[] =>
  fields.map(({ key }) => emptyReloadCell(key));

export const reloadPageId = (batchId: string, pageIndex: number): string => `${batchId}-page-${pageIndex}`;

/**
 * The row index starts at 0 but the id counts from 1: row 0 on page 1 of batch "b1" is
 * "b1-page-1-row-1".
 */
export const reloadRowId = (batchId: string, pageIndex: number, rowIndex: number): string =>
  `${reloadPageId(batchId, pageIndex)}-row-${rowIndex + 1}`;

/**
 * The layout can differ from the template's, so that a page of rounds can be added to a sheet that
 * has another one.
 */
export function emptyReloadPage(
  batchId: string,
  pageIndex: number,
  template: ReloadWorksheetTemplate,
  layout: ReloadWorksheetLayout = template.layout,
): ReloadWorksheetPage {
  // Under any other layout the page exists without rows, and its values stand in the batch's own
  // cells.
  const rowCount = layout === 'individual_rounds' ? RELOAD_WORKSHEET_ROWS_PER_PAGE : 0;
  const rows = Array.from(
    { length: rowCount },
    (_, rowIndex): ReloadRoundRow => ({
      id: reloadRowId(batchId, pageIndex, rowIndex),
      pageIndex,
      rowIndex,
      handwrittenRoundNumber: null,
      cells: emptyCells(template),
    }),
  );
  const id = reloadPageId(batchId, pageIndex);
  return { id, pageIndex, templateId: template.id, layout, handwrittenPageNumber: null, rows };
}

/** Room for twelve more rounds. */
export function appendIndividualRoundsPage(batch: ReloadRecordBatch): ReloadRecordBatch {
  const { id, template, pages } = batch;
  // With two pages there, the new one gets index 3. This relies on pages being numbered without
  // gaps, as a repeated index would repeat the ids.
  const page = emptyReloadPage(id, pages.length + 1, template, 'individual_rounds');
  return { ...batch, pages: [...pages, page] };
}
