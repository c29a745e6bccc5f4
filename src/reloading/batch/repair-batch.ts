/*
 * Turns whatever was stored as a batch into one of the current schema, or gives null. The work
 * goes down from the batch to its pages, rows and cells: each level reads its members one by one,
 * fills in what is missing, and hands the result to preferStored beside the value it came from.
 * The template decides which cells there are, so it is read before the cells and pages. The
 * statistics are computed from the repaired pages, and so come after them.
 */
import { readHeldGrains } from '../../records/charges/held-rounds';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { isRecord, listOf, type Stored } from '../../shared/stored-values';
import { readNumberOrNull, readText, readTextOrNull } from '../reading';
import {
  normalizeReloadWorksheetTemplate,
  RELOAD_WORKSHEET_ROWS_PER_PAGE,
  type ReloadWorksheetTemplate,
} from '../worksheet/template';
import { aggregateOf } from './aggregate';
import { normalizeArtifactReferences } from './artifact';
import {
  RELOAD_RECORD_SCHEMA_VERSION,
  type ReloadBatchAggregate,
  type ReloadRecordBatch,
  type ReloadRoundRow,
  type ReloadWorksheetPage,
} from './batch-types';
import { emptyReloadCell, isSoundCell, normalizeReloadCell, type ReloadCell } from './cell';
import { emptyReloadPage, reloadBatchDisplayNumber, reloadPageId, reloadRowId } from './create-batch';
import { reloadRecordBatchFromLegacy } from './legacy-batch';

/**
 * Stands in for whatever isn't a record, so that reading its members gives undefined instead of
 * failing. It is shared, so nothing may write to it.
 */
const NOTHING: Stored = {};
const recordOr = (value: unknown): Stored => (isRecord(value) ? value : NOTHING);

/** The sound batch that a stored value gives; null when it says neither which one nor for what load or when. */
export const normalizeReloadRecordBatch = (value: unknown): ReloadRecordBatch | null =>
  isRecord(value) ? normalBatch(value) : null;

const normalBatch = remembered((stored: Stored): ReloadRecordBatch | null => {
  const id = readText(stored.id);
  const loadId = readText(stored.loadId);
  const loadedAt = readText(stored.loadedAt);
  if (!id || !loadId || !loadedAt) return null;
  // Both signs are needed: a batch that has the current schema version but no list of pages stays
  // here and gets one empty page, instead of being read as a legacy one.
  const isFlat = !Array.isArray(stored.pages) && stored.schemaVersion !== RELOAD_RECORD_SCHEMA_VERSION;
  if (isFlat) return reloadRecordBatchFromLegacy(stored);

  const template = normalizeReloadWorksheetTemplate(stored.template);
  const pages = normalPages(stored.pages, id, template);
  // Where neither time is stored, createdAt falls back to loadedAt and updatedAt to createdAt, so
  // all three are the same.
  const createdAt = readText(stored.createdAt) || loadedAt;
  const grainsOfSome = readHeldGrains(stored.grainsOfSome, readNumberOrNull);
  // The display number is worked out from loadedAt and id, whatever was stored as such.
  return preferStored(stored, {
    schemaVersion: RELOAD_RECORD_SCHEMA_VERSION,
    id,
    loadId,
    loadedAt,
    displayNumber: reloadBatchDisplayNumber(loadedAt, id),
    handwrittenBatchNumber: readTextOrNull(stored.handwrittenBatchNumber),
    lot: readText(stored.lot),
    intendedRoundCount: readNumberOrNull(stored.intendedRoundCount),
    powderChargeGrains: readNumberOrNull(stored.powderChargeGrains),
    ...(grainsOfSome && { grainsOfSome }),
    notes: readText(stored.notes),
    template,
    cells: normalCells(stored.cells, template),
    pages,
    artifactRefs: normalizeArtifactReferences(stored.artifactRefs),
    aggregate: preferStoredAggregate(stored.aggregate, aggregateOf(template.fields, pages)),
    createdAt,
    updatedAt: readText(stored.updatedAt) || createdAt,
  });
});

/** One cell for each field of the template; those of other keys are dropped. */
function normalCells(stored: unknown, { fields }: ReloadWorksheetTemplate): readonly ReloadCell[] {
  // The order is the template's: for fields a and b, stored cells b, x, a come out as a, b.
  const cells = listOf(stored);
  return preferStored(
    stored,
    fields.map(({ key }) => normalCell(cells, key)),
  );
}

function normalCell(cells: readonly unknown[], key: string): ReloadCell {
  // The first cell with this key counts, even if it has to be repaired and a later one of the same
  // key is sound.
  for (let i = 0; i < cells.length; i += 1) {
    const cell = cells[i];
    if (!isRecord(cell) || cell.fieldKey !== key) continue;
    return isSoundCell(cell) ? (cell as unknown as ReloadCell) : normalizeReloadCell(cell, key);
  }
  return emptyReloadCell(key);
}

function normalPages(
  stored: unknown,
  batchId: string,
  template: ReloadWorksheetTemplate,
): readonly ReloadWorksheetPage[] {
  // An empty list is another case: no page is added to it.
  if (!Array.isArray(stored)) return [emptyReloadPage(batchId, 1, template)];
  return preferStored(
    stored,
    stored.map((page, i) => normalPage(recordOr(page), i + 1, batchId, template)),
  );
}

function normalPage(
  stored: Stored,
  pageIndex: number,
  batchId: string,
  template: ReloadWorksheetTemplate,
): ReloadWorksheetPage {
  // Whatever isn't a basic summary is taken for a page of individual rounds, and gets rows.
  const layout = stored.layout === 'basic_summary' ? 'basic_summary' : 'individual_rounds';
  const storedRows = listOf(stored.rows);
  const rows: ReloadRoundRow[] = [];
  // The count doesn't depend on what is stored: a short list is filled up with empty rows, what
  // lies beyond the page is dropped, and a summary loses its rows.
  const rowCount = layout === 'individual_rounds' ? RELOAD_WORKSHEET_ROWS_PER_PAGE : 0;
  for (let rowIndex = 0; rowIndex < rowCount; rowIndex += 1) {
    const row = recordOr(storedRows[rowIndex]);
    // Page and row numbers come from the position, not from the stored row. A row keeps its id if
    // it has one.
    rows.push(
      preferStored(row, {
        id: readText(row.id) || reloadRowId(batchId, pageIndex, rowIndex),
        pageIndex,
        rowIndex,
        handwrittenRoundNumber: readTextOrNull(row.handwrittenRoundNumber),
        cells: normalCells(row.cells, template),
      }),
    );
  }
  // A page may keep a templateId other than the batch's, but its rows have got their cells by the
  // batch's template.
  return preferStored(stored, {
    id: readText(stored.id) || reloadPageId(batchId, pageIndex),
    pageIndex,
    templateId: readText(stored.templateId) || template.id,
    layout,
    handwrittenPageNumber: readTextOrNull(stored.handwrittenPageNumber),
    rows: preferStored(stored.rows, rows),
  });
}

function preferStoredAggregate(stored: unknown, computed: ReloadBatchAggregate): ReloadBatchAggregate {
  const { statisticsByField: storedStatistics } = recordOr(stored);
  const known = recordOr(storedStatistics);
  // Goes through the computed fields, so statistics stored for a field that is no longer computed
  // are left out.
  const statistics = Object.entries(computed.statisticsByField).map(([key, field]) => [
    key,
    preferStored(known[key], field),
  ]);
  return preferStored(stored, {
    ...computed,
    statisticsByField: preferStored(storedStatistics, Object.fromEntries(statistics)),
  });
}
