import { indexedEntities } from '../../document/items/indexed-items';
import { COLLECTION_OF_KIND, personalItemKinds } from '../../document/items/kinds';
import {
  isPermanentlyDeletedPersonalItem,
  normalizePersonalItemDeletionTombstones,
} from '../../document/items/tombstones';
import type { LocalData } from '../../document/local-data';
import { assertStateAccount, type StateAccountContext } from './state-owner';

/** Refuses a record that is about to take the place of a stored one and lacks something that nobody deleted. */
export function assertCabinetSnapshotRetainsRecords(
  stored: LocalData,
  incoming: LocalData,
  context: StateAccountContext,
): void {
  if (!context.accountId) throw new Error('A verified account is required before cabinet reconciliation.');
  assertStateAccount(stored, context);
  assertStateAccount(incoming, context);
  const tombstones = normalizePersonalItemDeletionTombstones(incoming.personalItemTombstones);
  for (const kind of personalItemKinds()) {
    const collection = COLLECTION_OF_KIND[kind];
    const storedItems = indexedEntities<unknown>(stored[collection], `Stored ${collection}`);
    const incomingItems = indexedEntities<unknown>(incoming[collection], `Incoming ${collection}`);
    for (const id of storedItems.keys()) {
      if (incomingItems.has(id) || isPermanentlyDeletedPersonalItem(tombstones, kind, id)) continue;
      throw new Error(
        `Cabinet reconciliation stopped: ${collection} would lose a saved record without an explicit deletion. Restore and review the server record before uploading.`,
      );
    }
  }
}
