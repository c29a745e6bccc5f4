import { useMemo } from 'react';
import { useDocument } from '../../core/core-context';
import type { KnownCharge } from '../../records/known-charge';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { findBatchRow } from '../batch/stored-batches';
import { knownForRounds } from '../editor/value-doubts';

interface ShownBatch extends Pick<ReloadRecordBatch, 'loadId'> {
  id?: string;
  /** Typed for a batch that doesn't exist yet. */
  powder?: string;
}

/** What the charges of a batch on the screen are held to; of one that doesn't exist yet, by its load. */
export function useKnownForBatch({ id = '', loadId, powder }: ShownBatch): KnownCharge {
  const row = useDocument((document) => findBatchRow(document, id));
  const loads = useDocument((document) => document.loads);
  const publishedCharges = useDocument((document) => document.publishedCharges);
  return useMemo(
    () => knownForRounds(row ?? { loadId, powder }, { loads, publishedCharges }),
    [row, loadId, powder, loads, publishedCharges],
  );
}
