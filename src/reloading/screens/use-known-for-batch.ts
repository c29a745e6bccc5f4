import { useMemo } from 'react';
import { useDocument } from '../../core/core-context';
import type { KnownCharge } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { knownForBatch } from '../batch/known-rounds';

interface ShownBatch extends Pick<ReloadRecordBatch, 'loadId'> {
  id?: string;
  /** Typed for a batch that doesn't exist yet. */
  powder?: string;
  /** In place of the stored load: what it said when the batch was begun. */
  load?: LoadProfile;
}

/** What the values of a batch on the screen are held to; of one that doesn't exist yet, by its load. */
export function useKnownForBatch({ id = '', loadId, powder, load }: ShownBatch): KnownCharge {
  const stored = useDocument((document) => document.loads);
  const publishedCharges = useDocument((document) => document.publishedCharges);
  const reloadBatches = useDocument((document) => document.reloadBatches);
  const formerRecords = useDocument((document) => document.formerRecords);
  const components = useDocument((document) => document.components);
  const confirmedChanges = useDocument((document) => document.confirmedChanges);
  return useMemo(() => {
    const loads = load ? stored.map((each) => (each.id === load.id ? load : each)) : stored;
    return knownForBatch(
      { id, loadId, powder },
      { loads, publishedCharges, reloadBatches, formerRecords, components, confirmedChanges },
    );
  }, [
    id,
    loadId,
    powder,
    load,
    stored,
    publishedCharges,
    reloadBatches,
    formerRecords,
    components,
    confirmedChanges,
  ]);
}
