/*
 * Finds the records that would miss an item, directly or through other records. LINKS tells for
 * each kind which lists name it, and linkedRecords follows these links outwards from the target,
 * adding what is made with a part by name and, for a chronograph session, the loads that have a
 * value from it. The two exported readers build on that: dependenciesFor adds labels and states
 * and sorts, countDependencies only counts. Nothing here changes a record.
 */
import { findItem, itemsById, itemsOf, type PersonalItems, requireItem } from '../document/items/items';
import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemLists,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../document/local-data';
import { remembered } from '../shared/remembered';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { allMadeWith, batchesLoadedWith, tellsOfPlace } from './parts/made-with';
import type { ComponentRecord, LoadProfile } from './record-types';
import { hasAppliedValue } from './velocity/applied-values';
import type { ChronographSession } from './velocity/chronograph-session';
import { takenVelocityOf } from './velocity/retold-velocities';

/** A record that would miss the item, because it names it or a record that does. */
export interface PersonalItemDependency {
  item: PersonalItemRef;
  label: string;
  state: LifecycleState;
  relation: string;
  /** 1: it names the item itself. */
  depth: number;
  /** The record that it names. */
  via: PersonalItemRef;
}

/**
 * One way in which records of a kind name another item. The kind is that of the naming record, and
 * the kind that is named is the key in LINKS.
 */
interface Link {
  kind: PersonalItemKind;
  relation: string;
  /** The records of that kind by the id that they name. */
  byNamedId(items: PersonalItems): ReadonlyMap<string, PersonalRecord[]>;
}

/**
 * Takes the name of a member that has one id, or a function for records that name several or keep
 * the id deeper inside.
 */
function link(
  kind: PersonalItemKind,
  relation: string,
  namedIds: string | ((record: Stored) => string[]),
): Link {
  const idsNamedBy = typeof namedIds === 'string' ? (record: Stored) => [textOf(record[namedIds])] : namedIds;
  // Turns the list round once, from each named id to the records that name it, so that following a
  // link needs no search through the whole list. It is remembered because linkedRecords asks for
  // the same lists again at every record it follows.
  const byNamedId = remembered((items: PersonalItems) => {
    const index = new Map<string, PersonalRecord[]>();
    for (const item of items) {
      // A record that names an id twice stands twice beneath it. linkedRecords drops the repeat.
      for (const id of idsNamedBy(membersOf(item))) {
        const records = index.get(id);
        if (records) records.push(item);
        else index.set(id, [item]);
      }
    }
    return index;
  });
  return { kind, relation, byNamedId };
}

const attachedComponents = ({ componentAttachments }: Stored): string[] =>
  listOf(componentAttachments).map((attachment) => textOf((attachment as Stored).componentId));

/** For each kind of item, which records name it, and how. */
const LINKS: Readonly<Record<PersonalItemKind, readonly Link[]>> = {
  rifle: [
    link('load', 'rifle-load', 'rifleId'),
    link('equipmentSetting', 'rifle-equipment-setting', 'rifleId'),
    link('dopeRecord', 'rifle-dope', 'rifleId'),
  ],
  load: [
    link('equipmentSetting', 'load-equipment-setting', 'loadId'),
    link('reloadBatch', 'load-reload-batch', 'loadId'),
    link('reloadPhotoDraft', 'load-reload-photo', 'loadId'),
    link('dopeRecord', 'load-dope', 'loadId'),
    link('chronographSession', 'load-chronograph', 'loadId'),
  ],
  component: [
    link('rifle', 'component-attachment', attachedComponents),
    link('load', 'component-attachment', attachedComponents),
  ],
  equipment: [link('equipmentSetting', 'equipment-setting', 'equipmentId')],
  equipmentSetting: [],
  reloadBatch: [
    link('reloadPhotoDraft', 'reload-batch-photo-review', 'targetBatchId'),
    link('chronographSession', 'reload-batch-chronograph', ({ fromBox }) => [textOf(membersOf(fromBox).id)]),
  ],
  reloadPhotoDraft: [link('reloadBatch', 'reload-batch-photo-review', 'photoDraftId')],
  dopeRecord: [],
  chronographSession: [],
};

/**
 * Label and state are left out, as only the readers need them. The record itself is carried along
 * instead, so that they can be worked out later without another search.
 */
interface LinkedRecord extends Omit<PersonalItemDependency, 'label' | 'state'> {
  record: PersonalRecord;
}

/** What tells by name that it was made with a part. Batches do so themselves: their load may be made of something else by now. */
function madeOfPart(data: PersonalItemLists, target: PersonalItemRef) {
  const part = target.kind === 'component' && (findItem(data, target) as ComponentRecord | undefined);
  // For any other kind, or a part that isn't found, there is nothing by name, and isOther must let
  // every batch through.
  if (!part) return { own: [], isOther: () => false };
  // The lists may be missing in the data that is handed over, so each falls back to an empty one.
  const {
    rifles = [],
    loads = [],
    reloadBatches = [],
    components = [],
    formerRecords = [],
  } = data as Partial<LocalData>;
  const found =
    (kind: PersonalItemKind, relation: string) =>
    (record: PersonalRecord): LinkedRecord => {
      // What is made with the part by name counts as naming it directly, hence depth 1 and the
      // part itself as via.
      return { item: { kind, id: record.id }, relation, depth: 1, via: target, record };
    };
  const own = [
    ...batchesLoadedWith(part, { loads, reloadBatches, components, formerRecords }).map(
      found('reloadBatch', 'component-reload-batch'),
    ),
    ...allMadeWith(part, rifles, { components, formerRecords }).map(found('rifle', 'component-attachment')),
    ...allMadeWith(part, loads, { components, formerRecords }).map(found('load', 'component-attachment')),
  ];
  // isOther is asked about a batch that is reached by following links. Where it is true, the batch
  // stays out, even if its load hangs on the part.
  return { own, isOther: tellsOfPlace(part) };
}

/**
 * Kept out of LINKS on purpose of the walk: from there, linkedRecords would go on to the batches
 * and settings of such a load.
 */
const byTakenVelocity = link('load', 'chronograph-load-value', (load) => [
  textOf(takenVelocityOf(load as unknown as LoadProfile)?.sessionId),
]);

/** The loads that have a value from a session. What hangs on them has nothing to do with that. */
function loadsMeasuredIn(data: PersonalItemLists, target: PersonalItemRef): LinkedRecord[] {
  const session =
    target.kind === 'chronographSession' && (findItem(data, target) as ChronographSession | undefined);
  if (!session) return [];
  const loads = itemsOf(data, 'load');
  const own = itemsById(loads).get(session.loadId) as LoadProfile | undefined;
  // A load may have the session's value without naming the session as its source, so the session's
  // own load is compared by value as well.
  const isApplied = own && hasAppliedValue(own, session);
  // A Set made from undefined is empty, which covers a session that no load names. If the own load
  // is found both ways, the Set still has it once.
  const measured = new Set<PersonalRecord>(byTakenVelocity.byNamedId(loads).get(session.id));
  if (isApplied) measured.add(own);
  return [...measured].map((record) => ({
    item: { kind: 'load', id: record.id },
    relation: byTakenVelocity.relation,
    ...{ depth: 1, via: target, record },
  }));
}

/** Every record that hangs on the target, the nearest first, each once. */
export function linkedRecords(data: PersonalItemLists, target: PersonalItemRef): LinkedRecord[] {
  // These come first and are marked as seen, so that a rifle or load that also attaches the part
  // by its id isn't listed again.
  const { own, isOther } = madeOfPart(data, target);
  const found: LinkedRecord[] = [...own];
  const seen = new Set<PersonalRecord>(own.map(({ record }) => record));
  // Adds what names one record, and skips the target, what was seen before and batches that tell
  // of another part. The first way to a record decides its relation and via.
  const follow = (via: PersonalItemRef, depth: number) => {
    for (const { kind, relation, byNamedId } of LINKS[via.kind]) {
      const items = itemsOf(data, kind);
      for (const { id } of byNamedId(items).get(via.id) ?? []) {
        // The index was built from this same list, so the id is surely there.
        const record = itemsById(items).get(id)!;
        // Links can lead in a circle: a photo draft names its batch by targetBatchId, and that
        // batch names the draft by photoDraftId. Without this check, the batch would hang on
        // itself. Kind and id are compared together, as an id belongs to its kind.
        const isTarget = id === target.id && kind === target.kind;
        if (isTarget || seen.has(record) || (kind === 'reloadBatch' && isOther(record as StoredRecord)))
          continue;
        seen.add(record);
        found.push({ item: { kind, id }, relation, depth, via, record });
      }
    }
  };
  // Everything at depth 1 is in the list before the loop goes further, so each record gets its
  // shortest way. A dope record that names both a rifle and its load is found from the rifle at
  // depth 1, not through the load at 2.
  follow(target, 1);
  // The list grows at its end while it is followed.
  for (const { item, depth } of found) follow(item, depth + 1);
  // Added after the walk, so that nothing is followed from these loads.
  return [...found, ...loadsMeasuredIn(data, target)];
}

export function dependenciesFor(data: PersonalItemLists, target: PersonalItemRef): PersonalItemDependency[] {
  // Has to be asked here, because linkedRecords would still find records that name an id whose
  // item is gone.
  requireItem(data, target);
  // Sorted by depth and then by label, so the order in which links were followed doesn't show.
  return linkedRecords(data, target)
    .map(({ item, relation, depth, via, record }) => ({
      item,
      label: personalItemLabel(item.kind, membersOf(record), data),
      state: lifecycleOf(record).state,
      relation,
      depth,
      via,
    }))
    .sort((a, b) => a.depth - b.depth || compareText(a.label, b.label));
}

export function countDependencies(
  data: PersonalItemLists,
  target: PersonalItemRef,
): { dependencyCount: number; activeDependencyCount: number } {
  const linked = linkedRecords(data, target);
  // The first count includes records in every state, this one only those that are active, so it is
  // never the larger.
  const active = linked.filter(({ record }) => lifecycleOf(record).state === 'active');
  return { dependencyCount: linked.length, activeDependencyCount: active.length };
}

/** Whether rounds of a session are shots of a run in load development, which go on without it. */
export const isInDevelopment = (item: object): boolean => listOf(membersOf(item).firedGrains).length > 0;
