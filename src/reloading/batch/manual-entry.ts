/*
 * Turns what somebody types into cell patches and applies them to a batch, giving back a batch
 * rather than changing the one passed in. The two setters for typed text look up the field in the
 * batch's template, because its kind decides whether the text has to be a number, and then stamp
 * updatedAt. A number that was read elsewhere skips that lookup and gets no time here. The
 * remaining helpers read cells back, as text or as evidence of a photo.
 */
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import type { ReloadFieldKind } from '../worksheet/fields';
import type { ReloadRecordBatch } from './batch-types';
import type { ReloadCell, ReloadCellPatch, ReloadReview } from './cell';
import { appendIndividualRoundsPage } from './create-batch';
import { type ReloadCellAddress, updateReloadBatchCell, updateReloadRecordCell } from './update-cells';

/**
 * Besides the value, this resets confidence and review, the two things by which a cell counts as
 * imported below. The null proposed comes without a warning, unlike that of an unreadable number.
 */
const CLEARED: ReloadCellPatch = {
  raw: null,
  proposed: null,
  confidence: null,
  review: 'unreviewed',
  warnings: [],
};

export const UNREADABLE_NUMBER = 'Enter a valid number before this value can be included in statistics.';

/** What a typed text makes of a cell. One that is no number stays as it was typed, and never counts. */
function manualPatch(kind: ReloadFieldKind, typed: string): ReloadCellPatch {
  if (!typed.trim()) return CLEARED;
  // A text field keeps the typed string untrimmed. In any other field “abc” leaves raw “abc”,
  // proposed null and one warning, while blanks alone have already cleared the cell above.
  const proposed = kind === 'text' ? typed : readNumber(typed);
  const warnings = proposed === null ? [UNREADABLE_NUMBER] : [];
  return { raw: typed, proposed, confidence: null, review: 'manual', warnings };
}

/** Sets a value of the whole batch that was read already. */
export function enterReloadBatchNumber(
  batch: ReloadRecordBatch,
  fieldKey: string,
  value: number | null,
): ReloadRecordBatch {
  // Only null clears the cell; 0 is entered as a value, with raw “0”.
  const patch: ReloadCellPatch =
    value === null ? CLEARED : { ...CLEARED, raw: String(value), proposed: value, review: 'manual' };
  return updateReloadBatchCell(batch, fieldKey, patch);
}

const fieldOf = ({ template }: ReloadRecordBatch, fieldKey: string) =>
  template.fields.find(({ key }) => key === fieldKey);

export function setManualReloadBatchValue(
  batch: ReloadRecordBatch,
  fieldKey: string,
  typed: string,
  at = nowIso(),
): ReloadRecordBatch {
  const field = fieldOf(batch, fieldKey);
  // A key that the template lacks gives back the very same batch, with updatedAt untouched.
  if (!field) return batch;
  return { ...updateReloadBatchCell(batch, field.key, manualPatch(field.kind, typed)), updatedAt: at };
}

export function setManualReloadRoundValue(
  batch: ReloadRecordBatch,
  address: ReloadCellAddress,
  typed: string,
  at = nowIso(),
): ReloadRecordBatch {
  const field = fieldOf(batch, address.fieldKey);
  if (!field) return batch;
  return { ...updateReloadRecordCell(batch, address, manualPatch(field.kind, typed)), updatedAt: at };
}

export function appendManualReloadRoundsPage(batch: ReloadRecordBatch, at = nowIso()): ReloadRecordBatch {
  const hasRounds = batch.template.layout === 'individual_rounds';
  return hasRounds ? { ...appendIndividualRoundsPage(batch), updatedAt: at } : batch;
}

/**
 * The typed form wins over the value made of it, so raw “43.50” is shown with its last zero. An
 * empty or null raw falls back to proposed.
 */
export const manualReloadCellText = (cell: ReloadCell | undefined): string =>
  cell?.raw || textOf(cell?.proposed);

/**
 * “manual” and “unreviewed” are left out because typing and clearing give cells these states
 * without a photo.
 */
const JUDGED: readonly ReloadReview[] = ['approved', 'corrected', 'rejected'];

/** Whether values were read from a photo: then the batch opens for their review. */
export function hasImportedReloadEvidence({ artifactRefs, cells, pages }: ReloadRecordBatch): boolean {
  const isImported = ({ confidence, review }: ReloadCell) => confidence !== null || JUDGED.includes(review);
  return (
    artifactRefs.some(({ kind }) => kind === 'photo') ||
    cells.some(isImported) ||
    pages.some(({ rows }) => rows.some((row) => row.cells.some(isImported)))
  );
}
