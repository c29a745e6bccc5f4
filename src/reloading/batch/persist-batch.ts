import type { DocumentStore } from '../../document/document-store';
import { copyId } from '../../document/items/copies';
import { editedAtOf, lifecycleOf, withLifecycleOf } from '../../document/items/lifecycle';
import { copyOf } from '../../document/join/keep-both';
import type { LocalData } from '../../document/local-data';
import { nowAfter, nowIso } from '../../shared/times';
import { factsOfBoth, tellTheSame } from './batch-facts';
import type { ReloadBatchRow } from './batch-row';
import type { ReloadArtifactReference, ReloadRecordBatch } from './batch-types';
import type { LoadedWith } from './loaded-with';
import { batchRows, findBatchRow, findRecordBatch, withRecordBatch } from './stored-batches';

function saysTheSame(copy: ReloadBatchRow, original: ReloadBatchRow): boolean {
  const mark = copy.id.slice(copyId(original.id, '').length);
  return tellTheSame(...factsOfBoth(copy, copyOf(original, mark)));
}

export function inTrash(row: ReloadBatchRow): ReloadBatchRow {
  const at = nowAfter(row.updatedAt);
  const before = lifecycleOf(row);
  const restoreTo = before.state === 'archived' ? 'archived' : 'active';
  const lifecycle = { ...before, state: 'trashed', restoreTo, trashedAt: at, changedAt: at };
  return withLifecycleOf(
    { ...row, updatedAt: at },
    { lifecycle: { ...lifecycle, editedAt: editedAtOf(row) } },
  );
}

/** Once a batch says what its other version does, there is nothing left to compare: that one lies in Trash. */
function withoutSameCopies(document: LocalData, batchId: string): LocalData {
  const original = findBatchRow(document, batchId);
  const isDone = (row: ReloadBatchRow) =>
    row.copyOf === batchId && lifecycleOf(row).state !== 'trashed' && saysTheSame(row, original!);
  const rows = batchRows(document);
  return original && rows.some(isDone)
    ? { ...document, reloadBatches: rows.map((row) => (isDone(row) ? inTrash(row) : row)) }
    : document;
}

type Documents = Pick<DocumentStore, 'latest' | 'commit'>;

/** Saves one batch, with `rounds` in it where the record says nothing of them or something else; fails unless the phone's storage holds it. */
export function persistRecordBatch(
  documents: Documents,
  batch: ReloadRecordBatch,
  rounds?: LoadedWith,
): void {
  const save = (current: LocalData) => withoutSameCopies(withRecordBatch(current, batch, rounds), batch.id);
  if (!documents.commit(save)) {
    throw new Error(
      'Batch save was not confirmed. Your entered values are retained; check the saved record before retrying.',
    );
  }
  if (!findBatchRow(documents.latest(), batch.id)) {
    throw new Error(
      'This batch was deleted for good while it was open, so it was not saved. Your entered values are still here.',
    );
  }
}

/** Adds a file to the batch as it is stored by now, unless it is there already. */
export function recordBatchArtifact(
  documents: Documents,
  batchId: string,
  artifact: ReloadArtifactReference,
): void {
  const batch = findRecordBatch(documents.latest(), batchId);
  if (!batch || batch.artifactRefs.some(({ uri }) => uri === artifact.uri)) return;
  const artifactRefs = [...batch.artifactRefs, artifact];
  persistRecordBatch(documents, { ...batch, artifactRefs, updatedAt: nowIso() });
}
