import { personalListNormalizer } from '../document/repair/item-list';
import type { Stored } from '../document/repair/values';
import { firstText } from '../shared/first-text';
import { isRecord } from '../shared/stored-values';
import type { ReloadBatchRow } from './batch/batch-row';
import { normalizeReloadRecordBatch } from './batch/repair-batch';
import { normalizeReloadPhotoDraft, type ReloadPhotoDraft } from './photo/draft';

/** Every row with its whole batch; one that gives none stays as it is stored. */
export const repairReloadBatches = personalListNormalizer((stored): ReloadBatchRow => {
  const recordV2 =
    normalizeReloadRecordBatch(stored.recordV2 ?? stored) ?? normalizeReloadRecordBatch(dated(stored));
  return (recordV2 ? { ...stored, recordV2 } : stored) as ReloadBatchRow;
});

/** Older releases let the date of a batch be emptied, and its rounds must not be lost with it. */
const dated = ({ recordV2, loadedAt, createdAt }: Stored): unknown =>
  isRecord(recordV2) && Array.isArray(recordV2.pages)
    ? { ...recordV2, loadedAt: firstText(recordV2.loadedAt, loadedAt, createdAt) }
    : null;

interface DraftContext {
  /** Stands in for the owner that a draft lacks. */
  ownerUserId: string;
  /** Stands in for its load. */
  activeLoadId: string;
}

export const repairReloadPhotoDrafts = personalListNormalizer<ReloadPhotoDraft, DraftContext>(
  (stored, _position, { ownerUserId, activeLoadId }) =>
    normalizeReloadPhotoDraft(stored, ownerUserId || 'local-owner', activeLoadId),
  ({ loadId }, { activeLoadId }) => Boolean(loadId || !activeLoadId),
);
