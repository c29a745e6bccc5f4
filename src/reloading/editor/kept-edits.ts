import type { UnsavedForms } from '../../core/unsaved-forms';
import type { LocalData } from '../../document/local-data';
import { isRecord, listOf, membersOf, textOf } from '../../shared/stored-values';
import { byKey, type TypedText } from '../../ui/form/typed-texts';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { normalizeReloadRecordBatch } from '../batch/repair-batch';
import { readHeldRecipe } from '../batch/seen-recipe';
import { findBatchRow } from '../batch/stored-batches';

// What was typed into batches and not saved: it outlives the app's end, on this phone.

const PREFIX = 'reload-batch ';

export const keptName = (batchId: string): string => PREFIX + batchId;

export const hasKeptEdits = (unsavedForms: UnsavedForms, batchId: string): boolean =>
  unsavedForms.read(keptName(batchId)) !== undefined;

export function readKeptEdits(unsavedForms: UnsavedForms, batchId: string) {
  const kept = unsavedForms.read(keptName(batchId));
  if (!isRecord(kept)) return null;
  const batch = normalizeReloadRecordBatch(kept.batch);
  const typed = listOf(kept.typed) as TypedText[];
  const entered = new Set(listOf(kept.entered).map(textOf));
  const confirmed = Object.entries(membersOf(kept.confirmed));
  if (!batch) return null;
  // Older releases kept no base: whatever differs then counts as changed by both.
  const blank = {
    lot: '',
    notes: '',
    intendedRoundCount: null,
    powderChargeGrains: null,
    cells: [],
    pages: [],
  };
  const base = normalizeReloadRecordBatch(kept.base ?? { ...batch, ...blank });
  const hasStayed = kept.hasStayed !== false;
  const isMeant = kept.isMeant === true;
  const isBegun = kept.isBegun === true;
  const held = readHeldRecipe(kept.held) ?? null;
  return {
    basedOn: textOf(kept.basedOn),
    base,
    batch,
    typed: byKey(typed),
    entered,
    confirmed,
    hasStayed,
    isMeant,
    isBegun,
    held,
  };
}

const idsOfKept = (unsavedForms: UnsavedForms): string[] =>
  unsavedForms.begun().flatMap((name) => (name.startsWith(PREFIX) ? name.slice(PREFIX.length) : []));

/** The batches that were begun on this phone and never saved: no record has them yet. */
export const begunBatches = (unsavedForms: UnsavedForms, document: LocalData): ReloadRecordBatch[] =>
  idsOfKept(unsavedForms).flatMap((id) => {
    const kept = findBatchRow(document, id) ? null : readKeptEdits(unsavedForms, id);
    return kept?.isBegun ? kept.batch : [];
  });

/** The batches of the record into which something was typed on this phone and not saved. */
export const editedBatches = (unsavedForms: UnsavedForms, document: LocalData): ReloadBatchRow[] =>
  idsOfKept(unsavedForms).flatMap((id) => findBatchRow(document, id) ?? []);
