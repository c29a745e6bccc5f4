import { findItem, itemsById, itemsOf, withItems } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  type PersonalItemKind,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { isPersonalItemVisible, lifecycleOf, putAway } from '../../document/items/lifecycle';
import { isPermanentlyDeletedPersonalItem } from '../../document/items/tombstones';
import type { Double, Doubles } from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { formerRecord } from '../../records/names/former-records';
import { grouped } from '../../shared/grouped';
import { membersOf, textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';

/** What a record is of: two of one name and owner are one thing to whoever tidies up, also once one of them was changed. */
const OWNERS = { rifleId: 'rifle', loadId: 'load', equipmentId: 'equipment' } as const;
/** Results have no names of their own: several groups of one day stand at one distance. */
const MEASURED = [
  'observedAt',
  'capturedAt',
  'elevationMoa',
  'windMoa',
  'impactVerticalCm',
  'impactHorizontalCm',
];

function thingOf(kind: PersonalItemKind, item: PersonalRecord, document: LocalData): string {
  const said = membersOf(item);
  const owners = Object.entries(OWNERS).map(([member, owner]) => {
    const found = findItem(document, { kind: owner, id: textOf(said[member]) });
    return found ? personalItemLabel(owner, { ...found }) : '';
  });
  const measured = MEASURED.map((member) => textOf(said[member]));
  return JSON.stringify([personalItemLabel(kind, { ...item }), ...owners, ...measured]);
}

/** What one side has in use, and somebody on the other one has put away. */
function putAwayOf(kind: PersonalItemKind, side: LocalData, joined: LocalData): PersonalRecord[] {
  if (itemsOf(side, kind) === itemsOf(joined, kind)) return [];
  const kept = itemsById(itemsOf(joined, kind));
  return itemsOf(side, kind).filter((item) => {
    const now = kept.get(item.id);
    const isGone = !now || !(isPersonalItemVisible(now) || lifecycleOf(now).byItself);
    return isPersonalItemVisible(item) && isGone;
  });
}

/**
 * This phone’s document as if its owner had kept the other phone’s one of two doubles. Of two that tidy up without reception, each
 * may put away what the other one keeps: then both would be gone, and nobody wanted that.
 */
export function withDoublesOf(others: LocalData, own: LocalData, joined: LocalData): LocalData {
  return CABINET_PERSONAL_ITEM_KINDS.reduce((document, kind) => {
    const theirs = putAwayOf(kind, others, joined);
    const ours = theirs.length > 0 ? putAwayOf(kind, own, joined) : [];
    if (ours.length === 0) return document;
    const left = grouped(ours, (item) => thingOf(kind, item, own));
    const pairs = [...grouped(theirs, (item) => thingOf(kind, item, others))].flatMap(([thing, kept]) =>
      (left.get(thing) ?? []).slice(0, kept.length).map((double, i) => [kept[i]!, double] as const),
    );
    return pairs.reduce((changed, [kept, double]) => withDouble(changed, kind, kept, double), document);
  }, own);
}

function withDouble(
  document: LocalData,
  kind: PersonalItemKind,
  theirs: PersonalRecord,
  { id: staysFor }: PersonalRecord,
): LocalData {
  const { id } = theirs;
  const item = findItem(document, { kind, id });
  const putAwayAt = item
    ? lifecycleOf(item).changedAt
    : textOf(formerRecord(document, { kind, id })?.updatedAt);
  const restored = putAway(item ?? theirs, { action: 'restore', nextState: 'active' }, nowAfter(putAwayAt));
  const stays = { ...restored, lifecycle: { ...lifecycleOf(restored), staysFor } };
  const items = itemsOf(document, kind);
  const { activeRifleId, activeLoadId, personalItemTombstones = [] } = document;
  return {
    ...withItems(
      document,
      kind,
      item ? items.map((each) => (each === item ? stays : each)) : [...items, stays],
    ),
    personalItemTombstones: personalItemTombstones.filter(
      (deletion) => !isPermanentlyDeletedPersonalItem([deletion], kind, id),
    ),
    activeRifleId: activeRifleId === staysFor ? id : activeRifleId,
    activeLoadId: activeLoadId === staysFor ? id : activeLoadId,
  };
}

/** Tells of the doubles that stay so, on each phone when it first hears of it. */
export function settledDoubles(local: LocalData, joined: LocalData): Doubles[] {
  const doubles = CABINET_PERSONAL_ITEM_KINDS.flatMap((kind): Double[] => {
    if (itemsOf(local, kind) === itemsOf(joined, kind)) return [];
    return itemsOf(joined, kind).flatMap((item) => {
      const { staysFor: other } = lifecycleOf(item);
      if (!other) return [];
      const { id } = item;
      const before = findItem(local, { kind, id });
      const isNews = before
        ? lifecycleOf(before).staysFor !== other
        : formerRecord(local, { kind, id }) !== undefined;
      return isNews ? { kind, id, other } : [];
    });
  });
  return doubles.length > 0 ? [{ doubles, isSettled: true }] : [];
}
