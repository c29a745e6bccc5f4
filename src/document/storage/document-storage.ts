import type { DatabaseConnection, Databases, SqlRow } from '../../platform/database';
import { inTransaction } from '../../platform/in-transaction';
import { errorText } from '../../shared/error-text';
import { makeId } from '../../shared/ids';
import { atOnce, type Steps } from '../../shared/in-turns';
import { isSameLongJson, longJson, readLongJson } from '../../shared/long-json';
import { readRest } from '../../shared/read-later';
import { textOf } from '../../shared/stored-values';
import type { storageTrace, storageTraceId, storageTraceObjectId } from '../../shared/trace';
import { createDefaultData } from '../defaults';
import { introduceRecords } from '../introduction';
import type { LocalData } from '../local-data';
import { proofOf } from '../normalize';
import { createAccountsOnPhone } from './accounts-on-phone';
import { earlyEntries, withEarlyEntries } from './early-entries';
import { type EntryRow, longListsOf, mainText, readLists } from './long-lists';
import { createNotes } from './notes';
import { assertProtectedLocalStateWritable, decodeLocalData } from './protected-state';
import {
  ACCOUNT_LOCAL_DATA_PREFIX,
  earlyKey,
  entriesPrefix,
  entriesRange,
  LOCAL_DATABASE_NAME,
} from './stored-keys';

const CREATE_TABLE =
  'CREATE TABLE IF NOT EXISTS kv_store (key TEXT PRIMARY KEY NOT NULL, value TEXT NOT NULL, updated_at TEXT NOT NULL);';
const READ = 'SELECT value FROM kv_store WHERE key = ?';
const HOLDS = 'SELECT 1 FROM kv_store WHERE key = ?';
/** Longer texts are read a little at a time: older releases kept years of records in one row. */
const LONG_TEXT = 1_000_000;
/** Asked one by one, hundreds of rows take a phone a second more; with too much at once, its screen stands still. */
const MOST_ROWS_A_READ = 20;
const LENGTH_A_READ = 1_000_000;
const ROWS = `SELECT key, value FROM kv_store
  WHERE key > ? AND key < ? AND key NOT IN (SELECT value FROM json_each(?)) ORDER BY key LIMIT ?`;
const ROW = 'SELECT key, value FROM kv_store WHERE key = ?';
const KEYS = 'SELECT key FROM kv_store WHERE key BETWEEN ? AND ?';
const FORGET = 'DELETE FROM kv_store WHERE key = ?';
const TOUCH = 'UPDATE kv_store SET updated_at = ? WHERE key = ?';
const FORGET_OTHERS =
  'DELETE FROM kv_store WHERE key BETWEEN ? AND ? AND key NOT IN (SELECT value FROM json_each(?))';
/** The rows that the document's own row doesn't name. */
const FORGET_UNNAMED = `DELETE FROM kv_store WHERE key BETWEEN ? AND ? AND key NOT IN (
  SELECT atom FROM json_tree((SELECT json_extract(value, '$.lists') FROM kv_store WHERE key = ?)) WHERE atom IS NOT NULL)`;
export const INSERT = 'INSERT INTO kv_store (key, value, updated_at) VALUES (?, ?, ?)';
const WRITE = `${INSERT} ON CONFLICT(key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`;

export interface DocumentStoragePorts {
  databases: Databases;
  /** The time in the form of `nowIso`. */
  now(): string;
  trace: {
    storageTrace: typeof storageTrace;
    storageTraceId: typeof storageTraceId;
    storageTraceObjectId: typeof storageTraceObjectId;
  };
}

/** What lies in the database of the document last read or written. */
interface Known {
  key: string;
  rows: readonly EntryRow[];
  /** What a later save is told apart from. */
  document: LocalData | null;
  /** Whether that document lies there to the letter: writing years again takes a phone long. */
  isWhole(): boolean;
}

/** Keeps each account's document in the phone's database, and never writes over one that it couldn't read. */
export function createDocumentStorage({ databases, now, trace }: DocumentStoragePorts) {
  /** Why a key's stored record needs recovery. While it stands here, nothing is written to that key. */
  const protectedLocalRecords = new Map<string, string>();
  const notes = createNotes(databases, now);
  let connection: DatabaseConnection | null = null;
  let known: Known | null = null;
  /** The documents that were opened, until their history is proven. */
  const unproven = new Map<string, LocalData>();

  function openDatabase(): DatabaseConnection {
    const operationId = trace.storageTraceId('operation');
    trace.storageTrace('root.database.open', { operationId });
    let opened: DatabaseConnection | undefined;
    try {
      opened = databases.open(LOCAL_DATABASE_NAME);
      opened.exec(CREATE_TABLE);
      const handleId = trace.storageTraceObjectId(opened, 'handle');
      trace.storageTrace('root.database.ready', { operationId, handleId });
      return opened;
    } catch (error) {
      trace.storageTrace('root.database.fail', { operationId }, error);
      try {
        opened?.close();
      } catch {
        // The first failure is the one that tells why.
      }
      throw error;
    }
  }

  /** The one connection, opened at the first use. */
  function database(): DatabaseConnection {
    connection ??= openDatabase();
    return connection;
  }

  const readValue = (key: string) => database().first(READ, [key])?.value;

  function readRawLocalValue(key: string): string | null {
    const value = readValue(key);
    return typeof value === 'string' ? value : null;
  }

  const holdsRow = (key: string): boolean => database().first(HOLDS, [key]) !== null;

  /** Older releases kept the notes beside the records. */
  const readNote = (key: string): string | null => notes.read(key) ?? readRawLocalValue(key);

  function* readEntryRows(key: string, without: readonly string[]): Generator<SqlRow> {
    let [from, end] = entriesRange(key);
    for (let count = 1; ; ) {
      const rows = database().all(ROWS, [from, end, JSON.stringify(without), count]);
      yield* rows;
      if (rows.length < count) return;
      from = textOf(rows.at(-1)!.key);
      const length = rows.reduce((sum, { value }) => sum + textOf(value).length, 0) / count;
      count = Math.max(1, Math.min(MOST_ROWS_A_READ, Math.floor(LENGTH_A_READ / length)));
    }
  }

  function* decoded(
    key: string,
    text: string,
    isOpened: boolean,
  ): Steps<{ document: LocalData; stored: Known }> {
    const value = text.length > LONG_TEXT ? yield* readLongJson(text, []) : JSON.parse(text);
    const { document: parsed, rows } = yield* readLists(value, {
      allBut: (keys) => readEntryRows(key, keys),
      one: (row) => database().first(ROW, [row]),
    });
    const provenLater = !protectedLocalRecords.has(key);
    if (!provenLater || !isOpened) yield* readRest(parsed);
    yield* introduceRecords(parsed, createDefaultData());
    const document = decodeLocalData(provenLater)(parsed);
    const isWhole = () => isSameLongJson(parsed, document);
    return { document, stored: { key, rows, document, isWhole } };
  }

  /** Protects the key of a document that can't be read. One that is opened is read to the end by `proveOpened`. */
  function* read(key: string, isOpened: boolean): Steps<{ document: LocalData; stored: Known } | null> {
    let otherwise = 'The local SQLite record could not be read.';
    try {
      const text = readValue(key);
      if (text !== undefined && typeof text !== 'string') throw new Error(otherwise);
      otherwise = 'The stored record could not be decoded safely.';
      const found = text === undefined ? null : yield* decoded(key, text, isOpened);
      protectedLocalRecords.delete(key);
      return found;
    } catch (error) {
      protectedLocalRecords.set(key, errorText(error, otherwise).trim());
      return null;
    }
  }

  /**
   * The document under the key, a little at a time, which has yet to pass `proveOpened`; null when there is none, or none
   * that can be read: then the key is protected.
   */
  function* openLocalData(key: string): Steps<LocalData | null> {
    const found = yield* read(key, true);
    known = found?.stored ?? null;
    if (found) unproven.set(key, found.document);
    else unproven.delete(key);
    return found && (yield* withEarly(key, found.document));
  }

  function* withEarly(key: string, document: LocalData): Steps<LocalData> {
    const early = readNote(earlyKey(key));
    return early === null ? document : yield* withEarlyEntries(document, early);
  }

  /**
   * Reads what is left of the document opened there, and proves its history. Protects the key, and fails, when any of it is
   * damaged.
   */
  function* proveOpened(key: string, isRead = () => {}): Steps<void> {
    const opened = unproven.get(key);
    if (!opened) return;
    try {
      yield* readRest(opened);
      isRead();
      yield* proofOf(opened);
    } catch (error) {
      protectedLocalRecords.set(key, errorText(error, 'The local record could not be proven.'));
      throw error;
    }
    if (unproven.get(key) === opened) unproven.delete(key);
  }

  /** The same for a document that is only looked at: the open one's next save still writes only what has changed. */
  function* readBesideOpen(key: string): Steps<LocalData | null> {
    const found = yield* read(key, false);
    return found && (yield* withEarly(key, found.document));
  }

  function storedRow(key: string, row: EntryRow): EntryRow {
    if (row.key !== null) return row;
    const rowKey = entriesPrefix(key) + makeId('entries');
    database().run(INSERT, [rowKey, longJson(row.entries), now()]);
    return { ...row, key: rowKey };
  }

  const storedUnder = (key: string) => (known?.key === key ? known.document : null);

  const isStored = (document: LocalData, key: string): boolean =>
    storedUnder(key) === document && known!.isWhole();

  const rowsKnownOf = (key: string) => (known?.key === key ? known.rows : []);

  /** An update that was killed leaves all that it had written: one after the other they would fill the phone. */
  function forgetBegun(key: string): void {
    try {
      database().run(FORGET_UNNAMED, [...entriesRange(key), key]);
    } catch {
      // The next save does it, too.
    }
  }

  /** Asked anew for each save: one that was reported as failed may have replaced rows all the same. */
  function rowsHeldOf(key: string): EntryRow[] {
    const held = new Set(
      database()
        .all(KEYS, entriesRange(key))
        .map((row) => row.key),
    );
    return rowsKnownOf(key).filter((row) => held.has(row.key));
  }

  /**
   * Proves the document and stores, one after the other, the rows that a save would have to write at once: all of a long
   * record that came from an older release or the server. Until that save they count for nothing.
   */
  function* writeAhead(document: LocalData, key: string): Steps<void> {
    if (protectedLocalRecords.has(key) || isStored(document, key)) return;
    try {
      yield* proofOf(document);
      const lists = longListsOf(document, rowsKnownOf(key));
      const missing = lists.flatMap(({ rows }) => rows).filter((row) => row.key === null);
      if (missing.length > 0 && rowsKnownOf(key).length === 0) forgetBegun(key);
      for (const row of missing) {
        const rows = [...rowsKnownOf(key), storedRow(key, row)];
        // The document's own row doesn't name them yet.
        known = { key, rows, document: storedUnder(key), isWhole: () => false };
        const ours = known;
        yield;
        // A save has written them all.
        if (known !== ours) return;
      }
    } catch {
      // The save will say why.
    }
  }

  function writeLocalData(document: LocalData, key: string | null): void {
    if (!key?.startsWith(ACCOUNT_LOCAL_DATA_PREFIX)) {
      throw new Error(
        'A verified account-scoped key is required for local record writes. The legacy v1 row is read-only.',
      );
    }
    assertProtectedLocalStateWritable(key, protectedLocalRecords);
    // What takes its place may say nothing of the damage.
    atOnce(proveOpened(key));
    atOnce(proofOf(document));
    if (isStored(document, key)) {
      database().run(TOUCH, [now(), key]);
      return;
    }
    const rows = inTransaction(database(), () => {
      const lists = longListsOf(document, rowsHeldOf(key)).map(({ path, rows }) => ({
        path,
        rows: rows.map((row) => storedRow(key, row)),
      }));
      database().run(WRITE, [key, mainText(document, lists), now()]);
      const named = lists.flatMap(({ rows }) => rows);
      database().run(FORGET_OTHERS, [...entriesRange(key), JSON.stringify(named.map(({ key }) => key))]);
      database().run(FORGET, [earlyKey(key)]);
      return named;
    });
    known = { key, rows, document, isWhole: () => true };
    forgetEarly(key);
  }

  /** What is older than the stored document counts for nothing, so this may fail. */
  function forgetEarly(key: string): void {
    try {
      notes.forget(earlyKey(key));
    } catch {}
  }

  /**
   * The save while the document can't be written: before the opened one is proven, which takes a phone seconds for years of
   * records, or while load development writes. What was entered lies beside it until the next save.
   */
  function writeEarly(document: LocalData, key: string | null): void {
    const stored = key && (unproven.get(key) ?? storedUnder(key));
    if (!stored) {
      writeLocalData(document, key);
      return;
    }
    assertProtectedLocalStateWritable(key, protectedLocalRecords);
    if (document !== stored) notes.write(earlyKey(key), earlyEntries(stored, document));
  }

  return {
    database,
    now,
    readNote,
    writeNote: notes.write,
    protectedLocalRecords,
    ...createAccountsOnPhone(database, readNote),
    readRawLocalValue,
    holdsRow,
    openLocalData,
    /** The document under the key as it is stored, until it has passed `proveOpened`. */
    unproven: (key: string) => unproven.get(key) ?? null,
    proveOpened,
    readStoredLocalData: (key: string) => atOnce(openLocalData(key)),
    readBesideOpen,
    writeAhead,
    writeLocalData,
    writeEarly,
  };
}

export type DocumentStorage = ReturnType<typeof createDocumentStorage>;
