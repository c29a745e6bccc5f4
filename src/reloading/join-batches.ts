import { indexedEntities } from '../document/items/indexed-items';
import { joinLists } from '../document/join/join-lists';
import { keepBoth } from '../document/join/keep-both';
import type { Sides } from '../document/join/sides';
import type { StoredRecord } from '../document/local-data';

const joinBatches = joinLists<StoredRecord>();

/** What was loaded into a cartridge is neither put together from two accounts of it nor decided by a clock. */
export function joinReloadBatches(sides: Sides<StoredRecord[]>): StoredRecord[] {
  indexedEntities(sides.local, 'Local reload batches');
  indexedEntities(sides.remote, 'Remote reload batches');
  return keepBoth(joinBatches(sides), sides);
}
