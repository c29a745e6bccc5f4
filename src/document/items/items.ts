import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import type { LocalData } from '../local-data';
import {
  getPersonalItem,
  type PersonalItemKind,
  type PersonalItemLists,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemCollectionKey,
  personalItemKinds,
} from './kinds';

export type PersonalItems = readonly PersonalRecord[];

const NO_ITEMS: PersonalItems = [];

export class PersonalItemNotFoundError extends Error {
  override readonly name = 'PersonalItemNotFoundError';

  constructor(readonly target: PersonalItemRef) {
    super(`Personal item not found: ${target.kind}/${target.id}`);
  }
}

export function itemsOf(data: PersonalItemLists, kind: PersonalItemKind): PersonalItems {
  const collection = personalItemCollectionKey(kind);
  return (collection && data[collection]) ?? NO_ITEMS;
}

/** The records that the cabinet shows and acts on: nothing could be done with one that has no id to name it by. */
export function listedItems(data: PersonalItemLists, kind: PersonalItemKind): PersonalItems {
  return itemsOf(data, kind).filter(({ id }) => textOf(id).trim() !== '');
}

export const holdsItems = (data: PersonalItemLists): boolean =>
  personalItemKinds().some((kind) => itemsOf(data, kind).length > 0);

/** Of two records with one id, the first counts. */
export const itemsById = remembered((items: PersonalItems): ReadonlyMap<string, PersonalRecord> => {
  const byId = new Map<string, PersonalRecord>();
  for (const item of items) if (!byId.has(item.id)) byId.set(item.id, item);
  return byId;
});

/** For looking up many records of the same lists; `getPersonalItem` is quicker for a single one. */
export function findItem(data: PersonalItemLists, { kind, id }: PersonalItemRef): PersonalRecord | undefined {
  return itemsById(itemsOf(data, kind)).get(id);
}

export function requireItem(data: PersonalItemLists, target: PersonalItemRef): PersonalRecord {
  const item = getPersonalItem(data, target);
  if (!item) throw new PersonalItemNotFoundError(target);
  return item;
}

/** The document with other records of one kind. */
export function withItems(data: LocalData, kind: PersonalItemKind, items: PersonalItems): LocalData {
  const collection = personalItemCollectionKey(kind);
  return collection ? { ...data, [collection]: items } : data;
}
