import { linkedRecords } from '../../cabinet/dependencies';
import { findItem, listedItems } from '../../document/items/items';
import { type PersonalItemRef, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import { editedAtOf, lifecycleOf } from '../../document/items/lifecycle';
import {
  normalizePersonalItemDeletionTombstones,
  type PersonalItemDeletionTombstone,
  personalItemIdHashForScope,
} from '../../document/items/tombstones';
import { contentMark, placeMark } from '../../document/join/lineage';
import type { LocalData } from '../../document/local-data';
import { formerRecord, refOf } from '../../records/names/former-records';
import { loggedIds } from '../../records/velocity/chronograph-session';
import { listed } from '../../shared/words';

/** Whether the side that deleted something has never met this mark. */
type IsUnseen = (mark: string) => boolean;

const keyOf = ({ kind, id }: PersonalItemRef): string => `${kind} ${id}`;

/**
 * The deletions of one side that stand. Each holds for the record as its owner saw it: one that was changed or restored
 * elsewhere, or that something new was made for, lives on.
 */
export function standingDeletions(
  deleting: LocalData,
  other: LocalData,
  isUnseen: IsUnseen,
): readonly PersonalItemDeletionTombstone[] {
  const deletions = normalizePersonalItemDeletionTombstones(deleting.personalItemTombstones);
  const common = new Set(other.personalItemTombstones?.map(({ idHash }) => idHash));

  const isInUse = (item: PersonalRecord) => lifecycleOf(item).state !== 'trashed';
  const isNews = (ref: PersonalItemRef, item: PersonalRecord) => {
    const { editedAt, logged } = formerRecord(deleting, ref) ?? {};
    // A long lineage has forgotten its beginning.
    const isEdited = editedAt !== editedAtOf(item);
    return (
      (isEdited && isUnseen(contentMark(item))) ||
      (isInUse(item) && isUnseen(placeMark(item))) ||
      (logged !== undefined && loggedIds(item).some((id) => !logged.includes(id)))
    );
  };
  const hasNewLinks = (target: PersonalItemRef) => {
    const known = new Set(linkedRecords(deleting, target).map(({ item }) => keyOf(item)));
    return linkedRecords(other, target).some(
      ({ item, record, relation }) =>
        isInUse(record) &&
        // A batch names its parts, and those of a deleted part can't be told any more.
        (relation === 'component-reload-batch' ? !findItem(deleting, item) : !known.has(keyOf(item))) &&
        isNews(item, record),
    );
  };

  /** An emptied Trash deletes hundreds among thousands. */
  const byHash = new Map<string, ReadonlyMap<string, PersonalRecord>>();
  function deletedItem({ kind, accountScopeHash, idHash }: PersonalItemDeletionTombstone) {
    const key = `${kind} ${accountScopeHash}`;
    const hashOf = ({ id }: PersonalRecord) => personalItemIdHashForScope(accountScopeHash, kind, id);
    const items =
      byHash.get(key) ?? new Map(listedItems(other, kind).map((item) => [hashOf(item), item] as const));
    byHash.set(key, items);
    return items.get(idHash);
  }

  return deletions.filter((deletion) => {
    const { kind, idHash } = deletion;
    if (common.has(idHash)) return true;
    const item = deletedItem(deletion);
    if (!item) return true;
    const ref = { kind, id: item.id };
    return !isNews(ref, item) && !(isInUse(item) && hasNewLinks(ref));
  });
}

/** Tells of the records that live on although a phone has deleted them for good, on each phone when it first hears of it. */
export function outlivedDeletions(local: LocalData, joined: LocalData): string[] {
  const names = joined.formerRecords.flatMap((former) => {
    const ref = refOf(former);
    const item = findItem(joined, ref);
    const wasHeld = findItem(local, ref) !== undefined;
    const wasKnown = formerRecord(local, ref)?.updatedAt === former.updatedAt;
    // Why a double stays is told by itself.
    const isOutlived = item && !lifecycleOf(item).staysFor && wasHeld !== wasKnown;
    return isOutlived ? `“${personalItemLabel(ref.kind, { ...item }, joined)}”` : [];
  });
  if (names.length === 0) return [];
  const [was, it, needs] = names.length === 1 ? ['was', 'it', 'It is'] : ['were', 'them', 'They are'];
  return [
    `${listed(names)} ${was} deleted for good on one phone, which didn’t know that another one had changed, restored or used ${it}. ${needs} kept. Delete ${it} again if nobody needs ${it}.`,
  ];
}
