import type { Steps } from '../shared/in-turns';
import { preferStored } from '../shared/prefer-stored';
import { isReadLater } from '../shared/read-later';
import { isRecord, membersOf, type Stored, textOf } from '../shared/stored-values';
import { nowIso } from '../shared/times';
import { createDefaultData } from './defaults';
import type { Reading } from './document-part';
import { COLLECTION_OF_KIND, type PersonalItemKind, personalItemKinds } from './items/kinds';
import {
  assertDeletionTombstoneAccountScope,
  isPermanentlyDeletedPersonalItem,
  normalizePersonalItemDeletionTombstones,
  type PersonalItemDeletionTombstone,
} from './items/tombstones';
import type { LocalData } from './local-data';
import { PART_NAMES, partOf, withEdit } from './parts';
import { canonicalTime } from './repair/values';

type Tombstones = readonly PersonalItemDeletionTombstone[];

interface NormalizeOptions {
  accountId?: string | null;
  provenLater?: boolean;
  /** The document that somebody has just changed into this one. */
  before?: LocalData;
}

/**
 * Every document passes here, whether it is read, changed, restored or merged: records deleted for good stay
 * away, and the rest is brought into its normal form. Fails on tombstones that are malformed or, when the account
 * is known, another's.
 */
export function normalizePersonalItemData(
  data: unknown,
  { accountId, provenLater, before }: NormalizeOptions = {},
): LocalData {
  const stored = isRecord(data) ? data : {};
  const tombstones = normalizePersonalItemDeletionTombstones(stored.personalItemTombstones);
  if (accountId) assertDeletionTombstoneAccountScope(tombstones, accountId);

  const remaining: Record<string, unknown> = { ...stored, personalItemTombstones: tombstones };
  for (const kind of personalItemKinds()) {
    const collection = COLLECTION_OF_KIND[kind];
    remaining[collection] = withoutDeleted(stored[collection], kind, tombstones);
  }
  return normalizeData(preferStored(data, remaining), provenLater, before);
}

/** The tombstones that each list was last checked against: only changed lists and new deletions cost anything. */
const checkedAgainst = new WeakMap<object, Tombstones>();

function withoutDeleted(items: unknown, kind: PersonalItemKind, tombstones: Tombstones): unknown {
  if (!Array.isArray(items)) return items;
  // They were stored together.
  if (isReadLater(items) && !checkedAgainst.has(items)) checkedAgainst.set(items, tombstones);
  if (tombstones.length === 0 || checkedAgainst.get(items) === tombstones) return items;
  const remaining = items.filter((item) => {
    const id = isRecord(item) ? textOf(item.id) : '';
    return !id.trim() || !isPermanentlyDeletedPersonalItem(tombstones, kind, id);
  });
  const checked = preferStored(items, remaining);
  checkedAgainst.set(checked, tombstones);
  return checked;
}

/** What the repair of a stored document's parts may need to know. */
export const readingOf = (stored: Stored, provenLater: boolean): Reading => ({
  stored,
  documentTime: canonicalTime(stored.updatedAt) ?? nowIso(),
  provenLater,
});

/**
 * The sound document that any stored value gives; one that is sound already comes back as the same object. Fails
 * only when the calibration ledger breaks one of its rules.
 */
export function normalizeData(value: unknown, provenLater = false, before?: LocalData): LocalData {
  const empty = createDefaultData();
  if (!isRecord(value)) return empty;
  const document: LocalData = { ...empty, ...value };
  const reading = readingOf(value, provenLater);
  // A damaged lineage tells nothing: the copy counts as one that never had any.
  if (typeof membersOf(value.lineage).marks !== 'string') document.lineage = undefined;
  const parts = document as unknown as Record<string, unknown>;
  for (const name of PART_NAMES) {
    const sound = partOf(name).repair(value[name], document, reading);
    // Later parts keep copies of earlier ones, with all that these note.
    parts[name] = before ? withEdit(name, before, sound) : sound;
  }
  return preferStored(value, document);
}

/** Proves a document that was read with `provenLater`, a little at a time. It is neither stored nor sent before. */
export function* proofOf(document: LocalData): Steps<void> {
  for (const name of PART_NAMES) yield* partOf(name).proof?.(document[name]) ?? [];
}
