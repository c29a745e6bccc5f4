import { isCountedTwice } from '../../chronograph/same-rounds';
import type { EvidenceSession } from '../../chronograph/session/evidence-session';
import { changedFields } from '../../document/items/fields';
import { itemsById, itemsOf } from '../../document/items/items';
import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { Double, Doubles } from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { fieldsOfKind } from '../../records/join/record-fields';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { boxesOfDay, differentIn, isSameBox } from '../../reloading/book/namesakes';
import { isRecord } from '../../shared/stored-values';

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
  const boxes = loadedTwice(local, joined);
  const [others, alike] = [
    boxes.filter(({ differIn }) => differIn),
    boxes.filter(({ differIn }) => !differIn),
  ];
  return [others, doubles, measuredTwice(local, joined), alike].flatMap((each) =>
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

/** Two boxes of one name and day were loaded once and written down twice only if all that is said of them is the same. */
function loadedTwice({ reloadBatches: before }: LocalData, joined: LocalData): Double[] {
  if (before === joined.reloadBatches) return [];
  const { own, arrived } = byOrigin(before, joined.reloadBatches);
  if (arrived.length === 0) return [];
  const isOwn = itemsById(own);
  return (arrived as ReloadBatchRow[]).flatMap((batch) => {
    const { id: other, loadId, lot, loadedAt: date } = batch;
    const { rifleId } = joined.loads.find(({ id }) => id === loadId) ?? {};
    const boxes = boxesOfDay({ lot, date, loadId, rifleId }, joined).filter(({ id }) => isOwn.has(id));
    const twin = boxes.find((box) => isSameBox(box, batch));
    if (twin) return { kind: 'reloadBatch', id: twin.id, other };
    return boxes.flatMap((box) => {
      const differIn = differentIn(box, batch);
      return differIn.length > 0 ? { kind: 'reloadBatch' as const, id: box.id, other, differIn } : [];
    });
  });
}
