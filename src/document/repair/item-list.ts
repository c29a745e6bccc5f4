import { preferStored } from '../../shared/prefer-stored';
import { isReadLater } from '../../shared/read-later';
import { isRecord, type Stored } from '../../shared/stored-values';
import type { PersonalRecord } from '../items/kinds';
import { withLifecycleOf } from '../items/lifecycle';

/** Brings one stored record into its normal form; null when it can't stand. */
type Normalize<Item, Context> = (stored: Stored, position: number, context: Context) => Item | null;

/** For records that depend on other parts of the document: whether a normal one still is, beside those parts. */
type StillStands<Item, Context> = (item: Item, context: Context) => boolean;

type NormalizeList<Item, Context> = (stored: unknown, context: Context) => Item[];

/**
 * Makes the normaliser of a whole list. Records and lists that went through it are known from then on, so that a
 * change costs what it touched and not what the history holds.
 */
export function listNormalizer<Item extends object, Context = void>(
  normalize: Normalize<Item, Context>,
  stillStands?: StillStands<Item, Context>,
): NormalizeList<Item, Context> {
  const normalItems = new WeakSet<object>();
  const normalLists = new WeakSet<object>();

  const normalItem = (entry: unknown, position: number, context: Context): Item | null => {
    if (!isRecord(entry)) return null;
    if (normalItems.has(entry) && (!stillStands || stillStands(entry as Item, context))) return entry as Item;
    const repaired = normalize(entry, position, context);
    if (!repaired) return null;
    const item = preferStored(entry, repaired);
    normalItems.add(item);
    return item;
  };

  return (stored, context) => {
    if (!Array.isArray(stored)) return [];
    // Its records pass here as they are read.
    if (isReadLater(stored)) return stored;
    if (!stillStands && normalLists.has(stored)) return stored;
    const items: Item[] = [];
    for (let i = 0; i < stored.length; i += 1) {
      const item = normalItem(stored[i], i, context);
      if (item) items.push(item);
    }
    const normal = preferStored(stored, items);
    normalLists.add(normal);
    return normal;
  };
}

/** A record with each member of its kind named, be it without a value: one that its repair forgets is a type error. */
export type WithEvery<Item extends PersonalRecord> = Item & {
  [Member in keyof Required<Omit<Item, keyof PersonalRecord>>]: Item[Member & keyof Item];
};

/** The same for the kinds of record that the cabinet archives and trashes: they keep their lifecycle and their fields' times. */
export function personalListNormalizer<Item extends object, Context = void>(
  normalize: Normalize<Item, Context>,
  stillStands?: StillStands<Item, Context>,
): NormalizeList<Item, Context> {
  return listNormalizer((stored, position, context) => {
    const item = normalize(stored, position, context);
    const { fieldTimes } = stored;
    return item && withLifecycleOf(fieldTimes ? { ...item, fieldTimes } : item, stored);
  }, stillStands);
}

/** The entries of a list inside a record; those that the function gives nothing for are dropped. */
export function entriesOf<Entry extends object>(
  stored: unknown,
  normalEntry: (entry: Stored) => Entry | null,
): Entry[] {
  const entries: Entry[] = [];
  if (!Array.isArray(stored)) return entries;
  for (const value of stored) {
    const entry = isRecord(value) && normalEntry(value);
    if (entry) entries.push(preferStored(value, entry));
  }
  return preferStored(stored, entries);
}
