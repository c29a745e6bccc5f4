import type { SqlRow } from '../../platform/database';
import type { Steps } from '../../shared/in-turns';
import { entryLength, longJson } from '../../shared/long-json';
import { listReadLater } from '../../shared/read-later';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { createDefaultData } from '../defaults';
import { readingOf } from '../normalize';
import { PART_NAMES, type PartName, partOf } from '../parts';
import { IN_ROWS_VERSION } from '../schema';

// A short document is one row of the database. In a long one, the entries of long lists lie in rows of their own, and a
// save writes only those that hold something new. Such a row never changes: what takes its place has another key.

/** About so many characters go into one row. A list that needs no more stays where it is. */
const ROW_LENGTH = 100_000;

/** Neighbours in a long list. */
export interface EntryRow {
  /** Null until it is stored. */
  key: string | null;
  entries: readonly unknown[];
  length: number;
}

export interface LongList {
  /** The part of the document, and its member if the part is no list itself. */
  path: readonly string[];
  rows: readonly EntryRow[];
}

function* listsOf(document: Stored): Generator<[path: string[], entries: readonly unknown[]]> {
  for (const [name, part] of Object.entries(document)) {
    if (Array.isArray(part)) yield [[name], part];
    for (const [member, value] of isRecord(part) ? Object.entries(part) : []) {
      if (Array.isArray(value)) yield [[name, member], value];
    }
  }
}

const standsAt = ({ entries }: EntryRow, list: readonly unknown[], at: number): boolean =>
  entries.every((entry, i) => entry === list[at + i]);

/** Cuts a list into rows, of which those that are stored already stay the same. */
function rowsOf(list: readonly unknown[], stored: ReadonlyMap<unknown, EntryRow>): EntryRow[] {
  const rows: EntryRow[] = [];
  for (let at = 0; at < list.length; ) {
    const known = stored.get(list[at]);
    const next: EntryRow =
      known && standsAt(known, list, at)
        ? known
        : { key: null, entries: [list[at]], length: entryLength(list[at]) };
    at += next.entries.length;
    const last = rows.at(-1);
    const isNew = last && (last.key === null || next.key === null);
    // Otherwise every entry that is added would leave a short row behind.
    if (isNew && last.length + next.length <= ROW_LENGTH) {
      const entries = [...last.entries, ...next.entries];
      rows[rows.length - 1] = { key: null, entries, length: last.length + next.length };
    } else {
      rows.push(next);
    }
  }
  return rows;
}

/** The long lists of a document, as far as possible in the rows that are stored. */
export function longListsOf(document: object, stored: Iterable<EntryRow>): LongList[] {
  const byFirstEntry = new Map<unknown, EntryRow>();
  for (const row of stored) byFirstEntry.set(row.entries[0], row);
  const lists = [...listsOf(document as Stored)].map(([path, entries]) => ({
    path,
    rows: rowsOf(entries, byFirstEntry),
  }));
  return lists.filter(({ rows }) => rows.length > 1);
}

function withLists(document: Stored, lists: Iterable<[path: readonly string[], entries: unknown[]]>): Stored {
  const whole = { ...document };
  for (const [[name = '', member], entries] of lists) {
    whole[name] = member === undefined ? entries : { ...membersOf(whole[name]), [member]: entries };
  }
  return whole;
}

/** What the document's own row holds once each row of its long lists has a key. */
export function mainText(document: object, lists: readonly LongList[]): string {
  if (lists.length === 0) return longJson(document);
  return longJson({
    schemaVersion: IN_ROWS_VERSION,
    // The first releases look at no version, but write nothing over a record whose tombstones are no list.
    personalItemTombstones: 'in rows',
    document: withLists(
      document as Stored,
      lists.map(({ path }) => [path, []]),
    ),
    lists: lists.map(({ path, rows }) => ({
      path,
      rows: rows.map(({ key }) => key),
      counts: rows.map(({ entries }) => entries.length),
    })),
  });
}

const MISSING = 'A part of the stored record is missing.';
const DAMAGED = 'A part of the stored record is damaged.';

function readRow(row: SqlRow | null): EntryRow {
  if (!row) throw new Error(MISSING);
  const text = textOf(row.value);
  const entries: unknown = JSON.parse(text);
  if (!Array.isArray(entries)) throw new Error(DAMAGED);
  return { key: textOf(row.key), entries, length: text.length };
}

/** The rows that hold a document's lists. */
export interface StoredRows {
  allBut(keys: readonly string[]): Iterable<SqlRow>;
  one(key: string): SqlRow | null;
}

function rowReadLater(key: string, rows: StoredRows): EntryRow {
  let read: EntryRow | undefined;
  const row = () => {
    read ??= readRow(rows.one(key));
    return read;
  };
  return {
    key,
    get entries() {
      return row().entries;
    },
    get length() {
      return row().length;
    },
  };
}

interface NamedRows {
  path: readonly string[];
  keys: readonly string[];
  /** How many entries each of them holds; older releases didn't say it. */
  counts: readonly unknown[];
}

const isPartReadLater = ({ path, keys, counts }: NamedRows): boolean =>
  PART_NAMES.some((name) => path.join() === name && partOf(name).isReadLater) &&
  counts.length === keys.length;

/** Puts a stored document together again, a row at a time. Fails when anything of it is missing. */
export function* readLists(
  stored: unknown,
  storedRows: StoredRows,
): Steps<{ document: unknown; rows: EntryRow[] }> {
  if (!isRecord(stored) || stored.schemaVersion !== IN_ROWS_VERSION) return { document: stored, rows: [] };
  const lists = listOf(stored.lists)
    .map(membersOf)
    .map(({ path, rows, counts }) => ({
      path: listOf(path).map(textOf),
      keys: listOf(rows).map(textOf),
      counts: listOf(counts),
    }));
  const named = new Set(lists.flatMap(({ keys }) => keys));
  const later = lists.filter(isPartReadLater).flatMap(({ keys }) => keys);
  const rows = new Map(later.map((key) => [key, rowReadLater(key, storedRows)]));
  for (const row of storedRows.allBut(later)) {
    // An update that was killed has left others.
    if (!named.has(textOf(row.key))) continue;
    rows.set(textOf(row.key), readRow(row));
    yield;
  }
  const { document } = stored;
  if (!isRecord(document) || lists.length === 0 || rows.size < named.size) {
    throw new Error(MISSING);
  }
  function entriesOf(list: NamedRows): unknown[] {
    const rowsOfList = list.keys.map((key) => rows.get(key)!);
    if (!isPartReadLater(list)) {
      return rowsOfList.flatMap(({ entries }, i) => {
        if (entries.length !== (list.counts[i] ?? entries.length)) throw new Error(DAMAGED);
        return entries;
      });
    }
    const { repair } = partOf(list.path[0] as PartName);
    const [empty, reading] = [createDefaultData(), readingOf(document as Stored, true)];
    // An entry that can't stand any more keeps its place until the whole list passes its repair, with the next change.
    const repaired = (entry: unknown) => (repair([entry], empty, reading) as unknown[])[0] ?? entry;
    return listReadLater(
      rowsOfList.map((row, i) => ({
        length: Number(list.counts[i]),
        read: () => row.entries.map(repaired),
      })),
    );
  }
  return {
    document: withLists(
      document,
      lists.map((list) => [list.path, entriesOf(list)]),
    ),
    rows: [...rows.values()],
  };
}
