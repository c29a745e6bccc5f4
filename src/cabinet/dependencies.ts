/*
 * Finds what would miss a record if it went, by walking backwards along the ids that records name.
 * LINKS says for each kind which others name it, and each Link turns a list into an index from
 * named id to records. linkedRecords starts with what is made of a part, follows the links
 * breadth-first, and last adds the loose links, which it doesn't follow further. dependenciesFor
 * labels and sorts that result for showing, and countDependencies only counts it, so both rest on
 * the same walk.
 */
import { knownShotOf } from '../calibration/shots/dope-record-texts';
import { OF_SHOTS } from '../calibration/shots/flight-ledger';
import { findItem, itemsById, itemsOf, type PersonalItems, requireItem } from '../document/items/items';
import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../document/local-data';
import { allMadeWith, batchesLoadedWith, tellsOfPlace } from '../records/parts/made-with';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../records/record-types';
import { hasAppliedValue } from '../records/velocity/applied-values';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { takenOverG7Of } from '../records/velocity/provenance';
import { takenVelocityOf } from '../records/velocity/retold-velocities';
import { grouped } from '../shared/grouped';
import { remembered, rememberedFor } from '../shared/remembered';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';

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

interface Link {
  kind: PersonalItemKind;
  relation: string;
  /** The records of that kind by the id that they name. */
  byNamedId(data: LocalData): ReadonlyMap<string | undefined, readonly PersonalRecord[]>;
}

/**
 * Builds a Link from either the name of one member that holds an id or a function that reads
 * several. The index covers the whole list at once, so that a walk needn't search all records for
 * every id that it meets.
 */
function link(
  kind: PersonalItemKind,
  relation: string,
  namedIds: string | ((record: Stored) => string[]),
): Link {
  const idsNamedBy = typeof namedIds === 'string' ? (record: Stored) => [textOf(record[namedIds])] : namedIds;
  const byNamedId = remembered((items: PersonalItems) => {
    const index = new Map<string, PersonalRecord[]>();
    for (const item of items) {
      for (const id of idsNamedBy(membersOf(item))) {
        const records = index.get(id);
        // A record that names the same id twice stands twice under it. linkedRecords drops the
        // repetition through its set of seen records.
        if (records) records.push(item);
        else index.set(id, [item]);
      }
    }
    return index;
  });
  return { kind, relation, byNamedId: (data) => byNamedId(itemsOf(data, kind)) };
}

const attachedComponents = ({ componentAttachments }: Stored): string[] =>
  listOf(componentAttachments).map((attachment) => textOf((attachment as Stored).componentId));

/** A flat result says nothing of its rounds: the shot behind it knows from which box they came. */
const dopeFromBox: Link = {
  kind: 'dopeRecord',
  relation: 'reload-batch-dope',
  byNamedId: rememberedFor(OF_SHOTS, (document: LocalData) =>
    grouped(document.dopeRecords, (record) => knownShotOf(record, document)?.snapshot.fromBox?.id),
  ),
};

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
    dopeFromBox,
  ],
  reloadPhotoDraft: [link('reloadBatch', 'reload-batch-photo-review', 'photoDraftId')],
  dopeRecord: [],
  chronographSession: [],
};

/**
 * Parts that a rifle had before, each once, however often they were mounted. Scopes and mounted
 * parts name theirs as componentId, but a former barrel does so as part. The lists default to
 * empty for a rifle without such a history.
 */
const formerParts = (rifle: Stored): string[] => {
  const { formerScopes = [], formerMounted = [], formerBarrels = [] } = rifle as unknown as RifleProfile;
  const mounted = [
    ...formerScopes,
    ...formerMounted.flatMap(({ componentAttachments }) => componentAttachments),
  ];
  const ids = [...mounted.map(({ componentId }) => componentId), ...formerBarrels.map(({ part }) => part)];
  return [...new Set(ids)];
};

/** The same for records that had an item once, or took a value from it: what hangs on them has nothing to do with that. */
const LOOSE_LINKS: Readonly<Partial<Record<PersonalItemKind, readonly Link[]>>> = {
  load: [
    link('load', 'load-calibrated-g7', (load) => [
      textOf(takenOverG7Of(load as unknown as LoadProfile)?.loadId),
    ]),
  ],
  component: [link('rifle', 'component-former-attachment', formerParts)],
  chronographSession: [
    link('load', 'chronograph-load-value', (load) => [
      textOf(takenVelocityOf(load as unknown as LoadProfile)?.sessionId),
    ]),
  ],
};

interface LinkedRecord extends Omit<PersonalItemDependency, 'label' | 'state'> {
  record: PersonalRecord;
}

/** What tells by name that it was made with a part. Batches do so themselves: their load may be made of something else by now. */
function madeOfPart(data: LocalData, target: PersonalItemRef) {
  const part = target.kind === 'component' && (findItem(data, target) as ComponentRecord | undefined);
  // Any target but a known component gives no records here, and an isOther that rejects no batch,
  // so the walk follows all links.
  if (!part) return { own: [], isOther: () => false };
  const { rifles, loads, reloadBatches, components, formerRecords } = data;
  const found =
    (kind: PersonalItemKind, relation: string) =>
    (record: PersonalRecord): LinkedRecord => {
      return { item: { kind, id: record.id }, relation, depth: 1, via: target, record };
    };
  // The loads are passed along for batches that don't say themselves what they hold.
  const own = [
    ...batchesLoadedWith(part, { loads, reloadBatches, components, formerRecords }).map(
      found('reloadBatch', 'component-reload-batch'),
    ),
    ...allMadeWith(part, rifles, { components, formerRecords }).map(found('rifle', 'component-attachment')),
    ...allMadeWith(part, loads, { components, formerRecords }).map(found('load', 'component-attachment')),
  ];
  return { own, isOther: tellsOfPlace(part) };
}

/** The load that a session was applied to. Older releases didn't write into the load where its velocity is from. */
function loadAppliedTo(data: LocalData, target: PersonalItemRef): LoadProfile | undefined {
  const session =
    target.kind === 'chronographSession' && (findItem(data, target) as ChronographSession | undefined);
  const load = session ? (itemsById(data.loads).get(session.loadId) as LoadProfile | undefined) : undefined;
  // Without a session, a load that it names, and a value that was applied from it, nothing is
  // linked. An equal velocity alone isn't enough.
  return session && load && hasAppliedValue(load, session) ? load : undefined;
}

function looselyLinked(data: LocalData, target: PersonalItemRef): LinkedRecord[] {
  const found = (LOOSE_LINKS[target.kind] ?? []).flatMap(({ kind, relation, byNamedId }) =>
    (byNamedId(data).get(target.id) ?? []).map((record) => ({ kind, relation, record })),
  );
  // A load that also names the session itself comes up twice here; linkedRecords keeps the first.
  const load = loadAppliedTo(data, target);
  const applied = load ? [{ kind: 'load' as const, relation: 'chronograph-load-value', record: load }] : [];
  return [...found, ...applied].map(({ kind, relation, record }) => ({
    ...{ item: { kind, id: record.id }, relation, depth: 1, via: target, record },
  }));
}

/** Every record that hangs on the target, the nearest first, each once. */
export function linkedRecords(data: LocalData, target: PersonalItemRef): LinkedRecord[] {
  const { own, isOther } = madeOfPart(data, target);
  const found: LinkedRecord[] = [...own];
  // Records are told apart by object and not by id, since ids are compared within one kind only.
  // What madeOfPart found is in the set from the start, so that the links don't list it again.
  const seen = new Set<PersonalRecord>(own.map(({ record }) => record));
  const follow = (via: PersonalItemRef, depth: number) => {
    for (const { kind, relation, byNamedId } of LINKS[via.kind]) {
      const items = itemsOf(data, kind);
      for (const { id } of byNamedId(data).get(via.id) ?? []) {
        // Fetched from the current list, so that the object in the set is the one that the other
        // ways to this record give, too.
        const record = itemsById(items).get(id)!;
        const isTarget = id === target.id && kind === target.kind;
        // The target itself must be left out, because a batch and its photo draft name each other
        // and would lead back to it. A batch that tells of another part in this place is skipped
        // without being marked or followed, so nothing is reached through it either.
        if (isTarget || seen.has(record) || (kind === 'reloadBatch' && isOther(record as StoredRecord)))
          continue;
        seen.add(record);
        found.push({ item: { kind, id }, relation, depth, via, record });
      }
    }
  };
  // All direct links are entered before the loop goes deeper, so a record is first met by its
  // shortest way. For a rifle, the load comes in at 1, its batch at 2 and the batch's photo draft
  // at 3.
  follow(target, 1);
  // The list grows at its end while it is followed.
  for (const { item, depth } of found) follow(item, depth + 1);
  // Added only after the loop has ended, since what hangs on these records must not be followed. A
  // record that a direct link has found already keeps that relation.
  for (const linked of looselyLinked(data, target)) {
    if (seen.has(linked.record)) continue;
    seen.add(linked.record);
    found.push(linked);
  }
  return found;
}

export function dependenciesFor(data: LocalData, target: PersonalItemRef): PersonalItemDependency[] {
  // Without this, an id that no item has would still list the records that name it.
  requireItem(data, target);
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

/**
 * Counts without making labels or sorting. The second number leaves out linked records in any
 * state but active, such as trashed ones.
 */
export function countDependencies(
  data: LocalData,
  target: PersonalItemRef,
): { dependencyCount: number; activeDependencyCount: number } {
  const linked = linkedRecords(data, target);
  const active = linked.filter(({ record }) => lifecycleOf(record).state === 'active');
  return { dependencyCount: linked.length, activeDependencyCount: active.length };
}
