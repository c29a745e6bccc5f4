import { isCountedTwice } from '../../chronograph/same-rounds';
import type { EvidenceSession } from '../../chronograph/session/evidence-session';
import { changedFields } from '../../document/items/fields';
import { itemsById, itemsOf } from '../../document/items/items';
import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { Double, Doubles } from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { fieldsOfKind } from '../../records/join/record-fields';
import { roundsText } from '../../reloading/batch/round-count';
import { grouped } from '../../shared/grouped';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';

/** What people enter once and then choose by its name, each kind behind those that it names. */
const CHOSEN_BY_NAME: readonly PersonalItemKind[] = [
  'component',
  'rifle',
  'load',
  'equipment',
  'equipmentSetting',
];

/** What its owner calls a record: nobody tells two by a capital letter. */
export const calledAlike = (kind: PersonalItemKind, item: PersonalRecord): string =>
  personalItemLabel(kind, { ...item }).toLowerCase();

/** The value with other ids in place of some. */
function renamed(value: unknown, ids: ReadonlyMap<unknown, string>): unknown {
  if (Array.isArray(value)) return value.map((entry) => renamed(entry, ids));
  if (!isRecord(value)) return ids.get(value) ?? value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, renamed(member, ids)]));
}

/** What is shown of one kind: this phone had its own, and the rest has just arrived. Another version of a record is told as that. */
function byOrigin(before: readonly PersonalRecord[], now: readonly PersonalRecord[]) {
  const known = itemsById(before);
  const visible = now.filter(isPersonalItemVisible);
  return {
    own: visible.filter(({ id }) => known.has(id)),
    arrived: visible.filter(({ id, copyOf }) => !known.has(id) && !copyOf),
  };
}

/**
 * Tells what was entered on two phones alike, or imported from one file, and so is there twice. Which of the two may go, only
 * the owner knows: either may have been used by then. Each phone tells it when the other one’s arrives.
 */
export function enteredTwice(local: LocalData, joined: LocalData): Doubles[] {
  const twins = new Map<unknown, string>();
  const doubles = CHOSEN_BY_NAME.flatMap((kind): Double[] => {
    const { own, arrived } = byOrigin(itemsOf(local, kind), itemsOf(joined, kind));
    if (arrived.length === 0) return [];
    return arrived.flatMap((item) => {
      const said = renamed(item, twins) as PersonalRecord;
      const alike = own.filter(
        (other) =>
          calledAlike(kind, other) === calledAlike(kind, item) &&
          [...changedFields(fieldsOfKind(kind)!, renamed(other, twins) as PersonalRecord, said)].every(
            (field) => field === 'name',
          ),
      );
      const [twin] = alike;
      if (!twin) return [];
      for (const { id } of [item, ...alike]) twins.set(id, twin.id);
      return { kind, id: twin.id, other: item.id };
    });
  });
  return [doubles, measuredTwice(local, joined), loadedTwice(local, joined)].flatMap((each) =>
    each.length > 0 ? { doubles: each } : [],
  );
}

/** Chronograph sessions with the same rounds. What they are called tells nothing: each phone may have chosen another load or file. */
function measuredTwice(
  { chronographSessions: before }: LocalData,
  { chronographSessions: now }: LocalData,
): Double[] {
  // Years of them aren't read for nothing.
  if (before === now) return [];
  const { own, arrived } = byOrigin(before, now);
  return arrived.flatMap((session) => {
    const twin = own.find((other) => isCountedTwice(other as EvidenceSession, session as EvidenceSession));
    return twin ? { kind: 'chronographSession', id: twin.id, other: session.id } : [];
  });
}

/** As its owner tells a batch from the others: two of one load, lot and day with as many rounds were loaded once, and written down twice. */
const batchTold = (batch: PersonalRecord): string => {
  const { loadId, lot, loadedAt } = membersOf(batch);
  const [load, name, day] = [loadId, lot, loadedAt].map(textOf);
  return name && day
    ? JSON.stringify([load, bareName(name), day.slice(0, 10), roundsText({ ...batch })])
    : '';
};

function loadedTwice({ reloadBatches: before }: LocalData, { reloadBatches: now }: LocalData): Double[] {
  if (before === now) return [];
  const { own, arrived } = byOrigin(before, now);
  if (arrived.length === 0) return [];
  const ownAsTold = grouped(own, batchTold);
  return arrived.flatMap((batch) => {
    const told = batchTold(batch);
    const [twin] = (told && ownAsTold.get(told)) || [];
    return twin ? { kind: 'reloadBatch', id: twin.id, other: batch.id } : [];
  });
}
