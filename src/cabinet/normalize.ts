import type { LocalData } from '../document/local-data';
import { normalizeData } from '../document/normalize/document';
import { preferStored } from '../shared/prefer-stored';
import { isRecord, textOf } from '../shared/stored-values';
import { COLLECTION_OF_KIND, type PersonalItemKind, personalItemKinds } from './kinds';
import {
  assertDeletionTombstoneAccountScope,
  isPermanentlyDeletedPersonalItem,
  normalizePersonalItemDeletionTombstones,
  type PersonalItemDeletionTombstone,
} from './tombstones';

type Tombstones = readonly PersonalItemDeletionTombstone[];

/**
 * Every document passes here, whether it is read, changed, restored or merged: records deleted for good stay
 * away, and the rest is brought into its normal form. Fails on tombstones that are malformed or, when the account
 * is known, another's.
 */
export function normalizePersonalItemData(
  data: unknown,
  { accountId }: { accountId?: string | null } = {},
): LocalData {
  const stored = isRecord(data) ? data : {};
  const tombstones = normalizePersonalItemDeletionTombstones(stored.personalItemTombstones);
  if (accountId) assertDeletionTombstoneAccountScope(tombstones, accountId);

  const remaining: Record<string, unknown> = { ...stored, personalItemTombstones: tombstones };
  for (const kind of personalItemKinds()) {
    const collection = COLLECTION_OF_KIND[kind];
    remaining[collection] = withoutDeleted(stored[collection], kind, tombstones);
  }
  return normalizeData(preferStored(data, remaining));
}

/** The tombstones that each list was last checked against: only changed lists and new deletions cost anything. */
const checkedAgainst = new WeakMap<object, Tombstones>();

function withoutDeleted(items: unknown, kind: PersonalItemKind, tombstones: Tombstones): unknown {
  if (!Array.isArray(items) || tombstones.length === 0 || checkedAgainst.get(items) === tombstones)
    return items;
  const remaining = items.filter((item) => {
    const id = isRecord(item) ? textOf(item.id) : '';
    return !id.trim() || !isPermanentlyDeletedPersonalItem(tombstones, kind, id);
  });
  const checked = preferStored(items, remaining);
  checkedAgainst.set(checked, tombstones);
  return checked;
}
