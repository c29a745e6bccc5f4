import { withResultAfterAll, withShotsAfterAll } from '../../calibration/shots/entry/after-all';
import { originalIdOf } from '../../document/items/copies';
import { findItem, itemsById, itemsOf, withItems } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  type PersonalItemKind,
  type PersonalRecord,
} from '../../document/items/kinds';
import { isPersonalItemVisible, lifecycleOf, putAway } from '../../document/items/lifecycle';
import { isPermanentlyDeletedPersonalItem } from '../../document/items/tombstones';
import type { Double, Doubles } from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { formerRecord } from '../../records/names/former-records';
import { grouped } from '../../shared/grouped';
import { listOf, membersOf, textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import { calledAlike } from './entered-twice';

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
  // Two phones may have read the same rounds in for two loads.
  const velocities = kind === 'chronographSession' ? listOf(said.rawVelocitiesFps) : [];
  if (velocities.length > 0) return JSON.stringify(velocities);
  const owners = Object.entries(OWNERS).map(([member, owner]) => {
    const found = findItem(document, { kind: owner, id: textOf(said[member]) });
    return found ? calledAlike(owner, found) : '';
  });
  const measured = MEASURED.map((member) => textOf(said[member]));
  return JSON.stringify([calledAlike(kind, item), ...owners, ...measured]);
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

/** What the other phone kept, beside what this one did. */
type Pair = readonly [theirs: PersonalRecord, ours: PersonalRecord];

/**
 * This phone’s document as if nobody had put away what the other phone kept. Of two doubles, each of two that tidy up without
 * reception may put away the one that the other one keeps: then both would be gone, and nobody wanted that.
 */
export function withDoublesOf(others: LocalData, own: LocalData, joined: LocalData): LocalData {
  const withRecords = CABINET_PERSONAL_ITEM_KINDS.reduce((document, kind) => {
    const theirs = putAwayOf(kind, others, joined);
    const ours = theirs.length > 0 ? putAwayOf(kind, own, joined) : [];
    if (ours.length === 0) return document;
    const versions = versionsAmong(theirs, ours, itemsOf(joined, kind));
    // They contradict each other, and nobody knows which phone’s owner was right: both are back, to be compared.
    const compared = versions.reduce((changed, [kept, version]) => {
      const withTheirs = withRestored(changed, kind, kept, version.id, own);
      return withRestored(withTheirs, kind, version, kept.id, others);
    }, document);
    const isVersion = new Set(versions.flat());
    const isDouble = (item: PersonalRecord) => !isVersion.has(item);
    const left = grouped(ours.filter(isDouble), (item) => thingOf(kind, item, own));
    const kept = grouped(theirs.filter(isDouble), (item) => thingOf(kind, item, others));
    const doubles = [...kept].flatMap(([thing, items]) =>
      (left.get(thing) ?? []).slice(0, items.length).map((double, i): Pair => [items[i]!, double]),
    );
    return doubles.reduce(
      (changed, [item, { id }]) => inUseInstead(withRestored(changed, kind, item, id, own), item.id, id),
      compared,
    );
  }, own);
  return withShotsAfterAll(withRecords, others);
}

/** The versions of one record of which none would be left in use. */
function versionsAmong(
  theirs: readonly PersonalRecord[],
  ours: readonly PersonalRecord[],
  joined: readonly PersonalRecord[],
): Pair[] {
  const originalOf = ({ id }: PersonalRecord) => originalIdOf(id);
  const left = new Map(ours.map((item) => [originalOf(item), item]));
  return theirs.flatMap((kept) => {
    const version = left.get(originalOf(kept));
    if (!version || version.id === kept.id) return [];
    const isLeft = joined.some(
      (item) => originalOf(item) === originalOf(kept) && isPersonalItemVisible(item),
    );
    return isLeft ? [] : [[kept, version]];
  });
}

/** The document with the record in use, also where `side` has put it away or deleted it. */
function withRestored(
  document: LocalData,
  kind: PersonalItemKind,
  record: PersonalRecord,
  staysFor: string,
  side: LocalData,
): LocalData {
  const { id } = record;
  const putAwayThere = findItem(side, { kind, id });
  const putAwayAt = putAwayThere
    ? lifecycleOf(putAwayThere).changedAt
    : textOf(formerRecord(side, { kind, id })?.updatedAt);
  const item = findItem(document, { kind, id });
  const restored = putAway(item ?? record, { action: 'restore', nextState: 'active' }, nowAfter(putAwayAt));
  const stays = { ...restored, lifecycle: { ...lifecycleOf(restored), staysFor } };
  const items = itemsOf(document, kind);
  const { personalItemTombstones = [] } = document;
  const changed = {
    ...withItems(
      document,
      kind,
      item ? items.map((each) => (each === item ? stays : each)) : [...items, stays],
    ),
    personalItemTombstones: personalItemTombstones.filter(
      (deletion) => !isPermanentlyDeletedPersonalItem([deletion], kind, id),
    ),
  };
  return kind === 'dopeRecord' ? withResultAfterAll(changed, id) : changed;
}

const inUseInstead = (document: LocalData, id: string, of: string): LocalData => ({
  ...document,
  activeRifleId: document.activeRifleId === of ? id : document.activeRifleId,
  activeLoadId: document.activeLoadId === of ? id : document.activeLoadId,
});

/** Tells of the doubles that stay so, on each phone when it first hears of it. */
export function settledDoubles(local: LocalData, joined: LocalData): Doubles[] {
  const doubles = CABINET_PERSONAL_ITEM_KINDS.flatMap((kind): Double[] => {
    if (itemsOf(local, kind) === itemsOf(joined, kind)) return [];
    return itemsOf(joined, kind).flatMap((item) => {
      const { staysFor: other } = lifecycleOf(item);
      const { id } = item;
      // Where versions are back, that is told with what to compare.
      if (!other || originalIdOf(other) === originalIdOf(id)) return [];
      const before = findItem(local, { kind, id });
      const isNews = before
        ? lifecycleOf(before).staysFor !== other
        : formerRecord(local, { kind, id }) !== undefined;
      return isNews ? { kind, id, other } : [];
    });
  });
  return doubles.length > 0 ? [{ doubles, isSettled: true }] : [];
}
