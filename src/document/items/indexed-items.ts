import { isRecord, textOf } from '../../shared/stored-values';

/** The records of a list by their id. A list in which two can't be told apart is refused. */
export function indexedEntities<Item>(list: readonly Item[] | undefined, label: string): Map<string, Item> {
  const index = new Map<string, Item>();
  for (const entry of list ?? []) {
    if (!isRecord(entry)) continue;
    const id = textOf(entry.id).trim();
    if (!id) {
      throw new Error(`${label} contains a record without an ID; sync is blocked to prevent data loss.`);
    }
    if (index.has(id)) {
      throw new Error(`${label} contains duplicate ID ${id}; sync is blocked to prevent data loss.`);
    }
    index.set(id, entry);
  }
  return index;
}
