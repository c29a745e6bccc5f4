import type { Notice } from '../../core/asking';
import { besideLoadDoubt } from '../../records/charges/charge-doubts';
import { NOTHING_KNOWN } from '../../records/charges/known-charge';
import { nameDoubt, notesDoubt } from '../../records/charges/words';
import { doubtOf, type Measure } from '../../records/plausible/plausible';
import { isMeasuredLength, roundLengthDoubt } from '../../records/plausible/plausible-lengths';
import { textOf } from '../../shared/stored-values';
import { AS_DATE } from '../../ui/form/typed-date';
import { isLowConfidence } from '../batch/cell';
import { roundBeside } from '../editor/value-doubts';
import type { ReloadPhotoDraft } from './draft';
import { rowsForReloadPhotoDraft } from './draft';
import {
  meantBy,
  primaryReloadPhotoCandidate,
  RELOAD_PHOTO_TABLE_COLUMNS,
  type ReloadPhotoColumn,
  type ReloadPhotoTableRow,
  readReloadPhotoCell,
  reloadPhotoRowRequiresUnitConfirmation,
  updateReloadPhotoTableCell,
} from './table-rows';

const editKey = (rowId: string, column: ReloadPhotoColumn): string => `rows.${rowId}.${column}`;

/** A draft with other rows; the first one stands for the batch. */
export const rowsChanged = (rows: readonly ReloadPhotoTableRow[]): Partial<ReloadPhotoDraft> => ({
  rows,
  candidate: primaryReloadPhotoCandidate(rows),
});

/** A draft with a text typed into a cell, kept as it was typed beside what it means. */
export const cellEdited = (
  draft: ReloadPhotoDraft,
  rowId: string,
  column: ReloadPhotoColumn,
  typed: string,
): Partial<ReloadPhotoDraft> => ({
  ...rowsChanged(updateReloadPhotoTableCell(rowsForReloadPhotoDraft(draft), rowId, column, typed)),
  userEdits: { ...draft.userEdits, [editKey(rowId, column)]: typed },
});

/** What a cell shows: the text as it was typed, until the row says something else. */
export function photoCellText(
  { userEdits }: ReloadPhotoDraft,
  row: ReloadPhotoTableRow,
  column: ReloadPhotoColumn,
): string {
  const typed = userEdits[editKey(row.id, column)];
  return typed !== undefined && readReloadPhotoCell(column, typed) === row[column]
    ? typed
    : textOf(row[column]);
}

const MEASURES: Partial<Record<ReloadPhotoColumn, Measure>> = {
  powderChargeGrains: 'powderChargeGrains',
  shoulderBumpMm: 'shoulderBumpMm',
  neckTensionMm: 'neckTensionMm',
};

/** Whoever takes the rounds goes by what is written there. */
const WORDS: Partial<Record<ReloadPhotoColumn, typeof nameDoubt>> = {
  lot: nameDoubt,
  notes: notesDoubt,
};

/** Why a value is to be compared with the photo: it was hard to read and nobody typed it anew, or can hardly be right. */
export function photoCellDoubt(
  { userEdits, confidenceByField }: ReloadPhotoDraft,
  row: ReloadPhotoTableRow,
  column: ReloadPhotoColumn,
  known = NOTHING_KNOWN,
): string | undefined {
  const meant = meantBy(column);
  if (row[column] === null) return undefined;
  const confidence = (confidenceByField as Partial<Record<ReloadPhotoColumn, number | null>>)[meant] ?? null;
  const isUnsure = isLowConfidence({ confidence }) && userEdits[editKey(row.id, column)] === undefined;
  const measure = MEASURES[meant];
  const doubt =
    meant === 'loadedAt'
      ? AS_DATE.doubt(textOf(row[meant]))
      : isMeasuredLength(meant)
        ? roundLengthDoubt(meant, row[meant], { ...row, ...roundBeside(known) })
        : measure && doubtOf(measure, row[meant]);
  const ofWords = WORDS[column]?.(textOf(row[column]), {
    ...known,
    ofLoad: row.powderChargeGrains || known.ofLoad,
  });
  const grains = meant === 'powderChargeGrains' ? row[meant] : null;
  const told = [
    isUnsure && `${Math.round(confidence! * 100)}% confidence`,
    (doubt ?? ofWords ?? (grains ? besideLoadDoubt(grains, known) : undefined))?.message,
  ].filter(Boolean);
  return told.length > 0 ? told.join('. ') : undefined;
}

/** What must be mended before the table can become a batch. */
export function photoTableRefusal(
  draft: ReloadPhotoDraft,
  rows: readonly ReloadPhotoTableRow[],
): Notice | undefined {
  if (rows.length === 0) {
    return {
      title: 'No rows to save',
      message: 'Add at least one reloading-table row before saving.',
    };
  }
  if (rows.some(reloadPhotoRowRequiresUnitConfirmation)) {
    return {
      title: 'Confirm length units',
      message: 'Each row with photographed lengths must state mm or in before TallowVane can save it.',
    };
  }
  for (const [i, row] of rows.entries()) {
    const unreadable = RELOAD_PHOTO_TABLE_COLUMNS.find(
      ({ key }) => row[key] === null && photoCellText(draft, row, key).trim(),
    );
    if (unreadable) {
      const { key, header } = unreadable;
      const typed = photoCellText(draft, row, key).trim();
      return {
        title: `Check ${header}`,
        message: `${header} in row ${i + 1} must be a valid number: "${typed}" is none.`,
      };
    }
  }
  return undefined;
}
