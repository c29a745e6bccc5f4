import { useMemo } from 'react';
import { useDocument } from '../../core/core-context';
import type { KnownCharge } from '../../records/known-charge';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { findBatchRow } from '../batch/stored-batches';
import { knownForRounds } from '../editor/value-doubts';

/** What the charges of a batch on the screen are held to; of one that doesn't exist yet, by its load. */
export function useKnownForBatch({
  id = null,
  loadId,
}: Pick<ReloadRecordBatch, 'loadId'> & { id?: string | null }): KnownCharge {
  const row = useDocument((document) => findBatchRow(document, id));
  const loads = useDocument((document) => document.loads);
  const publishedCharges = useDocument((document) => document.publishedCharges);
  return useMemo(
    () => knownForRounds(row ?? { loadId }, { loads, publishedCharges }),
    [row, loadId, loads, publishedCharges],
  );
}
