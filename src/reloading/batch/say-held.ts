import type { DocumentChange } from '../../document/document-store';
import { type HeldAnswer, NOT_KNOWN } from '../../records/charges/held-rounds';
import { editedBatch } from '../../records/parts/made-with';
import { bulletOf } from '../../records/parts/surely-called';
import type { ReloadBatchRow } from './batch-row';
import { editReloadBatchRow } from './edit-flat-values';
import { findBatchRow } from './stored-batches';

/** Where a batch keeps what its rounds hold. */
const MEMBERS = {
  heldGrains: 'powderChargeGrains',
  grainsOfSome: 'grainsOfSome',
  heldPowder: 'powder',
} as const;

/** A stored batch once its owner has said what its rounds hold, as its forms would record it. */
export const withHeldInBatch =
  (batchId: string, { member, value, bullet }: HeldAnswer): DocumentChange =>
  (document) => {
    const row = findBatchRow(document, batchId);
    if (!row) return document;
    const key = MEMBERS[value === NOT_KNOWN ? 'grainsOfSome' : member];
    const said = bullet ? { ...bulletOf(bullet) } : { [key]: value };
    const held = editReloadBatchRow(row, said, row.updatedAt) as ReloadBatchRow;
    return {
      ...document,
      reloadBatches: document.reloadBatches.map((each) => (each === row ? editedBatch(held) : each)),
    };
  };
