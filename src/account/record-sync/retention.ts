import { indexedEntities } from '../../document/items/indexed-items';
import {
  COLLECTION_OF_KIND,
  type PersonalItemCollection,
  personalItemKinds,
} from '../../document/items/kinds';
import {
  isPermanentlyDeletedPersonalItem,
  normalizePersonalItemDeletionTombstones,
} from '../../document/items/tombstones';
import type { LocalData } from '../../document/local-data';
import { assertStateAccount, type StateAccountContext } from './state-owner';

/** The list of which a saved record would be missing, though nobody deleted it, if `incoming` took its place. */
export function lostCollection(
  stored: LocalData,
  incoming: LocalData,
  context: StateAccountContext,
): PersonalItemCollection | undefined {
  if (!context.accountId) throw new Error('A verified account is required before cabinet reconciliation.');
  assertStateAccount(stored, context);
  assertStateAccount(incoming, context);
  const tombstones = normalizePersonalItemDeletionTombstones(incoming.personalItemTombstones);
  const lossy = personalItemKinds().find((kind) => {
    const collection = COLLECTION_OF_KIND[kind];
    const storedItems = indexedEntities<unknown>(stored[collection], `Stored ${collection}`);
    const incomingItems = indexedEntities<unknown>(incoming[collection], `Incoming ${collection}`);
    return [...storedItems.keys()].some(
      (id) => !incomingItems.has(id) && !isPermanentlyDeletedPersonalItem(tombstones, kind, id),
    );
  });
  return lossy && COLLECTION_OF_KIND[lossy];
}

/** Refuses a record that is about to take the place of a stored one and lacks something that nobody deleted. */
export function assertCabinetSnapshotRetainsRecords(
  stored: LocalData,
  incoming: LocalData,
  context: StateAccountContext,
): void {
  const collection = lostCollection(stored, incoming, context);
  if (!collection) return;
  throw new Error(
    `Cabinet reconciliation stopped: ${collection} would lose a saved record without an explicit deletion. Restore and review the server record before uploading.`,
  );
}
