/*
 * Brings a reading of a worksheet photo, fresh from the server or stored earlier, into one fixed
 * shape. The template decides that shape: the page is read into rows, and each row into one cell
 * per template field. Alternative member names are accepted on the way in, while one set of names
 * comes out. Every level goes through `preferStored`, so that parts which are already in shape
 * keep their identity.
 */
import { preferStored } from '../../shared/prefer-stored';
import { firstSet, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import type { ReloadCell } from '../batch/cell';
import { readNumberOrNull, readReplyConfidence, readText, readTextOrNull, readTexts } from '../reading';
import type { ReloadWorksheetField } from '../worksheet/fields';
import {
  RELOAD_WORKSHEET_ROWS_PER_PAGE,
  type ReloadWorksheetLayout,
  type ReloadWorksheetTemplate,
} from '../worksheet/template';

/**
 * Written into each extraction whatever version the stored value names; the reading doesn't branch
 * on it.
 */
export const RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION = 3;

/** What the server read in one place of a form; nothing of it counts before somebody has looked at it. */
export interface ReloadWorksheetPhotoCell {
  fieldKey: string;
  rawText: string | null;
  /**
   * Null beside a `rawText` means that something was read but gave no usable value, such as "7l"
   * in a number field.
   */
  proposed: string | number | null;
  /**
   * Null means that nothing was said about how well it was read, which is not the same as 0.
   */
  confidence: number | null;
  review: Extract<ReloadCell['review'], 'unreviewed'>;
  warnings: readonly string[];
}

export interface ReloadWorksheetPhotoRow {
  id: string;
  /**
   * The position in the list, not a number from the reply. Taking a sheet out of its batch pairs
   * rows by this same position.
   */
  rowIndex: number;
  handwrittenRoundNumber: string | null;
  /** One for each field of the template, in their order. */
  cells: readonly ReloadWorksheetPhotoCell[];
  warnings: readonly string[];
}

/** The server's reading of one photographed page of a worksheet. */
export interface ReloadWorksheetPhotoExtraction {
  schemaVersion: typeof RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION;
  templateId: string;
  templateRevision: number;
  /** What the form's code says. */
  templateReference: string;
  layout: ReloadWorksheetLayout;
  /**
   * Comes from the caller, as do the template's id and revision; what the stored value says of
   * them is not consulted.
   */
  targetBatchId: string | null;
  handwrittenBatchNumber: string | null;
  handwrittenPageNumber: string | null;
  rows: readonly ReloadWorksheetPhotoRow[];
  warnings: readonly string[];
}

const textsOf = (stored: unknown): readonly string[] => preferStored(stored, readTexts(stored));

/** Reads a reply of the server as well as what was stored of an earlier one. */
export function normalizeReloadWorksheetPhotoExtraction(
  value: unknown,
  template: ReloadWorksheetTemplate,
  targetBatchId: string | null,
  templateReference: string,
): ReloadWorksheetPhotoExtraction {
  const stored = membersOf(value);
  // The flat names are the ones written below, so they are asked first, and the nested ones step
  // in where those are not set.
  const identifiers = membersOf(firstSet(stored.handwrittenIdentifiers, stored.identifiers));
  // Rows beyond one page are dropped from the end, so the positions of the others stay as they
  // were.
  const rows = listOf(stored.rows).slice(0, RELOAD_WORKSHEET_ROWS_PER_PAGE);
  return preferStored(value, {
    schemaVersion: RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION,
    templateId: template.id,
    templateRevision: template.revision,
    templateReference,
    layout: template.layout,
    targetBatchId,
    handwrittenBatchNumber: readTextOrNull(
      firstSet(stored.handwrittenBatchNumber, identifiers.batchNumber, identifiers.batch),
    ),
    handwrittenPageNumber: readTextOrNull(
      firstSet(stored.handwrittenPageNumber, identifiers.sheetNumber, identifiers.sheet),
    ),
    rows: preferStored(
      stored.rows,
      rows.map((row, rowIndex) => normalRow(membersOf(row), rowIndex, template)),
    ),
    warnings: textsOf(stored.warnings),
  });
}

function normalRow(
  stored: Stored,
  rowIndex: number,
  { fields }: ReloadWorksheetTemplate,
): ReloadWorksheetPhotoRow {
  const cells = listOf(stored.cells).map(membersOf);
  // The first cell with a matching key wins, and cells for keys outside the template are left out.
  // A field without a cell gets an empty object, from which `normalCell` still makes a cell, so
  // none is missing.
  const cellOf = ({ key }: ReloadWorksheetField) =>
    cells.find(({ fieldKey, columnId, id }) => textOf(firstSet(fieldKey, columnId, id)) === key) ?? {};
  // A missing id follows from the position, index 0 giving "photo-row-1", so reading the same
  // reply twice gives the same ids.
  return preferStored(stored, {
    id: readText(stored.id) || `photo-row-${rowIndex + 1}`,
    rowIndex,
    handwrittenRoundNumber: readTextOrNull(firstSet(stored.handwrittenRoundNumber, stored.roundNumber)),
    cells: preferStored(
      stored.cells,
      fields.map((field) => normalCell(cellOf(field), field)),
    ),
    warnings: textsOf(stored.warnings),
  });
}

/**
 * The field's kind decides how the proposal is read: "71,2" becomes the number 71.2 in a number
 * field but stays text in a text field, where an empty text becomes null. The review is set to
 * 'unreviewed' whatever the stored cell says, because a user's judgement belongs to the batch's
 * own cells.
 */
function normalCell(stored: Stored, { key, kind }: ReloadWorksheetField): ReloadWorksheetPhotoCell {
  const proposed = firstSet(stored.proposedValue, stored.proposed);
  return preferStored(stored, {
    fieldKey: key,
    rawText: readTextOrNull(firstSet(stored.rawText, stored.raw)),
    proposed: kind === 'text' ? textOf(proposed) || null : readNumberOrNull(proposed),
    confidence: readReplyConfidence(stored.confidence),
    review: 'unreviewed',
    warnings: textsOf(stored.warnings),
  });
}
