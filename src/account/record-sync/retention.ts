import { COLLECTION_OF_KIND, personalItemKinds } from '../../cabinet/kinds';
import {
  isPermanentlyDeletedPersonalItem,
  normalizePersonalItemDeletionTombstones,
} from '../../cabinet/tombstones';
import type { LocalData } from '../../document/local-data';
import { isRecord, textOf } from '../../shared/stored-values';
import { assertStateAccount, type StateAccountContext } from './state-owner';

/** The records of a list by their id. A list in which two can't be told apart is refused. */
export function indexedEntities<Item>(list: readonly Item[] | undefined, label: string): Map<string, Item> {
  const index = new Map<string, Item>();
  for (const entry of list ?? []) {
    if (!isRecord(entry)) continue;
    const id = textOf(entry.id).trim();
    if (!id) {
      throw new Error(`${label} contains a record without an ID; sync is blocked to prevent data loss.`);
    }
    if (index.has(id)) {
      throw new Error(`${label} contains duplicate ID ${id}; sync is blocked to prevent data loss.`);
    }
    index.set(id, entry);
  }
  return index;
}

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
