import { lifecycleOf } from '../document/items/lifecycle';
import { mergeRecordCopies } from '../document/join/record-copies';
import type { StoredRecord } from '../document/local-data';
import { isSameContent } from '../shared/same-content';

const isTrashed = (batch: StoredRecord): boolean => lifecycleOf(batch).state === 'trashed';

/** What was loaded into a cartridge is neither put together from two accounts of it nor decided by a clock. */
export function mergeReloadBatches(local: StoredRecord, remote: StoredRecord): StoredRecord {
  if (isSameContent(local, remote)) return local;
  if (isTrashed(local) || isTrashed(remote)) return mergeRecordCopies(local, remote);
  throw new Error(
    `Reload batch ${local.id} changed on both sync sides; neither copy was discarded. Resolve the conflict before retrying.`,
  );
}
