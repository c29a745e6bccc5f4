import { isRecord } from '../../shared/stored-values';
import { itemsById } from '../items/items';
import type { PersonalRecord } from '../items/kinds';
import { contentMark } from './lineage';
import { joinRecordCopies } from './record-copies';
import type { Sides } from './sides';

/**
 * The lists with both accounts of every record that two phones have changed: the later one under its id, the other
 * under an id of its own, which every phone that meets the two gives it alike, and marked as a copy. The user puts one
 * of them in Trash.
 */
export function keepBoth<Item extends PersonalRecord>(sides: Sides<Item[]>): Sides<Item[]> {
  const { local, remote, changedBy } = sides;
  const ours = itemsById(local) as ReadonlyMap<string, Item>;
  const theirs = itemsById(remote) as ReadonlyMap<string, Item>;
  const later = new Map<string, Item>();
  const copies: Item[] = [];
  for (const [id, own] of ours) {
    const other = theirs.get(id);
    if (!other || changedBy(contentMark(own), contentMark(other)) !== 'both') continue;
    const kept = joinRecordCopies(own, other, changedBy);
    later.set(id, kept);
    const replaced = contentMark(kept) === contentMark(own) ? other : own;
    copies.push(copyOf(replaced, contentMark(replaced)));
  }
  const withLater = (items: Item[]) => items.map((item) => later.get(item.id) ?? item);
  const newCopies = copies.filter(({ id }) => !ours.has(id) && !theirs.has(id));
  return { local: [...withLater(local), ...newCopies], remote: withLater(remote), changedBy };
}

/** The record under an id of its own, which the mark makes the same on every phone. */
export function copyOf<Item extends PersonalRecord>(item: Item, mark: string): Item {
  const id = `${item.id}-copy-${mark}`;
  return { ...(renamed(item, item.id, id) as Item), id, copyOf: item.id };
}

/** The value with another id for the record, also where its own parts are named after it. */
function renamed(value: unknown, from: string, to: string): unknown {
  if (typeof value === 'string') {
    return value === from || value.startsWith(`${from}-`) ? to + value.slice(from.length) : value;
  }
  if (Array.isArray(value)) return value.map((entry) => renamed(entry, from, to));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, renamed(member, from, to)]));
}
