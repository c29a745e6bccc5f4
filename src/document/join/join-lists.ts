/*
 * Merges two versions of a list by record id. A first pass over the local list joins the pairs
 * that differ, and a second over the server's appends the ids that the first didn't meet. Records
 * without an id are left out of both passes.
 */
import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { isRecord, textOf } from '../../shared/stored-values';
import type { PersonalRecord } from '../items/kinds';
import { joinRecordCopies } from './record-copies';
import type { ChangedBy, Sides } from './sides';

/** Makes one record of two copies that differ. */
export type JoinCopies<Item> = (local: Item, remote: Item, changedBy: ChangedBy) => Item;

const joinAnyCopies = joinRecordCopies<PersonalRecord> as JoinCopies<unknown>;

/** Joins two lists of records: the local ones in their order, then what only the server has. */
export function joinLists<Item>(joinCopies: JoinCopies<Item> = joinAnyCopies as JoinCopies<Item>) {
  return ({ local, remote, changedBy }: Sides<Item[]>): Item[] => {
    const remoteById = new Map(remote.map((item) => [idOf(item), item]));
    const localIds = new Set<string>();
    const joined: Item[] = [];
    for (const item of local) {
      const id = idOf(item);
      if (!id) continue;
      localIds.add(id);
      const other = remoteById.get(id);
      // `joinCopies` is called just for pairs that differ; otherwise the local object itself goes
      // on.
      const isSame = other === undefined || isSameContent(item, other);
      joined.push(isSame ? item : joinCopies(item, other, changedBy));
    }
    for (const item of remote) {
      const id = idOf(item);
      // Local a, b and remote c, b give a, b, c: b was joined in its local place.
      if (id && !localIds.has(id)) joined.push(item);
    }
    return preferStored(local, joined);
  };
}

const idOf = (item: unknown): string => (isRecord(item) ? textOf(item.id) : '');
