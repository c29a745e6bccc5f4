import { useMemo } from 'react';
import { useDocument } from '../../core/core-context';
import { type KnownCharge, knownCharge } from '../../records/known-charge';
import type { ReloadRecordBatch } from '../batch/batch-types';

/** What the charges of a batch on the screen are held to. */
export function useKnownForBatch({ loadId }: Pick<ReloadRecordBatch, 'loadId'>): KnownCharge {
  const load = useDocument(({ loads }) => loads.find(({ id }) => id === loadId));
  const publishedCharges = useDocument((document) => document.publishedCharges);
  return useMemo(() => knownCharge(load, publishedCharges), [load, publishedCharges]);
}
