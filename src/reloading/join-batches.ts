import { indexedEntities } from '../document/items/indexed-items';
import { joinLists } from '../document/join/join-lists';
import { keepBoth } from '../document/join/keep-both';
import { contentMark } from '../document/join/lineage';
import { joinRecordCopies } from '../document/join/record-copies';
import type { Sides } from '../document/join/sides';
import type { StoredRecord } from '../document/local-data';

/** What was loaded into a cartridge is neither put together from two accounts of it nor decided by a clock. */
const mergeReloadBatches = joinLists<StoredRecord>((local, remote, changedBy) => {
  if (changedBy(contentMark(local), contentMark(remote)) === 'both') {
    throw new Error(
      `Reload batch ${local.id} changed on both sync sides; neither copy was discarded. Resolve the conflict before retrying.`,
    );
  }
  return joinRecordCopies(local, remote, changedBy);
});

export function joinReloadBatches(sides: Sides<StoredRecord[]>): StoredRecord[] {
  indexedEntities(sides.local, 'Local reload batches');
  indexedEntities(sides.remote, 'Remote reload batches');
  return mergeReloadBatches(keepBoth(sides));
}
