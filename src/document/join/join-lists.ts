import { preferStored } from '../../shared/prefer-stored';
import { isRecord, textOf } from '../../shared/stored-values';
import type { PersonalRecord } from '../items/kinds';
import { mergeRecordCopies } from './record-copies';
import { type CommonGround, type Sides, versionOf } from './sides';

/**
 * Joins two lists of records: the local ones in their order, then what only the server has. Of a record that one side
 * has changed, that side's copy counts; `joinCopies` decides when both have.
 */
export function joinLists<Item>(joinCopies: (local: Item, remote: Item) => Item = mergeRecordCopies) {
  return ({ local, remote, ground }: Sides<Item[]>): Item[] => {
    const remoteById = new Map(remote.map((item) => [idOf(item), item]));
    const localIds = new Set<string>();
    const joined: Item[] = [];
    for (const item of local) {
      const id = idOf(item);
      if (!id) continue;
      localIds.add(id);
      const other = remoteById.get(id);
      const isSame = other === undefined || other === item;
      joined.push(isSame ? item : (changedCopy(item, other, ground) ?? joinCopies(item, other)));
    }
    for (const item of remote) {
      const id = idOf(item);
      if (id && !localIds.has(id)) joined.push(item);
    }
    return preferStored(local, joined);
  };
}

const idOf = (item: unknown): string => (isRecord(item) ? textOf(item.id) : '');

/** The copy of the only side that has changed the record, whatever the phones' clocks say. */
function changedCopy<Item>(local: Item, remote: Item, ground: CommonGround | null): Item | undefined {
  const localVersion = versionOf(local as PersonalRecord);
  const remoteVersion = versionOf(remote as PersonalRecord);
  if (!ground || !localVersion || !remoteVersion) return undefined;
  if (ground.agreed.has(remoteVersion) || ground.sent.has(remoteVersion)) return local;
  return ground.agreed.has(localVersion) ? remote : undefined;
}
