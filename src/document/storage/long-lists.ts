import type { SqlRow } from '../../platform/database';
import type { Steps } from '../../shared/in-turns';
import { entryLength, longJson } from '../../shared/long-json';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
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
    lists: lists.map(({ path, rows }) => ({ path, rows: rows.map(({ key }) => key) })),
  });
}

function readRow({ key, value }: SqlRow): EntryRow {
  const text = textOf(value);
  const entries: unknown = JSON.parse(text);
  if (!Array.isArray(entries)) throw new Error('A part of the stored record is damaged.');
  return { key: textOf(key), entries, length: text.length };
}

/** Puts a stored document together again, a row at a time. Fails when anything of it is missing. */
export function* readLists(
  stored: unknown,
  storedRows: () => Iterable<SqlRow>,
): Steps<{ document: unknown; rows: EntryRow[] }> {
  if (!isRecord(stored) || stored.schemaVersion !== IN_ROWS_VERSION) return { document: stored, rows: [] };
  const lists = listOf(stored.lists)
    .map(membersOf)
    .map(({ path, rows }) => ({ path: listOf(path).map(textOf), keys: listOf(rows).map(textOf) }));
  const named = new Set(lists.flatMap(({ keys }) => keys));
  const rows = new Map<string, EntryRow>();
  for (const row of storedRows()) {
    // An update that was killed has left others.
    if (!named.has(textOf(row.key))) continue;
    rows.set(textOf(row.key), readRow(row));
    yield;
  }
  if (!isRecord(stored.document) || lists.length === 0 || rows.size < named.size) {
    throw new Error('A part of the stored record is missing.');
  }
  const entriesOf = (keys: readonly string[]) => keys.flatMap((key) => rows.get(key)!.entries);
  const document = withLists(
    stored.document,
    lists.map(({ path, keys }) => [path, entriesOf(keys)]),
  );
  return { document, rows: [...rows.values()] };
}
