import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Database } from 'node-sqlite3-wasm';
import {
  createConnection,
  type Databases,
  type NativeConnection,
  promised,
  type SqlRow,
  type Statements,
} from './database-connection';

/** Node can't import the names of this CommonJS package one by one. */
const sqlite: typeof import('node-sqlite3-wasm') = createRequire(import.meta.url)('node-sqlite3-wasm');

const statementsOf = (database: Database): Statements & { close(): void } => ({
  exec: (script) => database.exec(script),
  run: (sql, values) => ({ changes: database.run(sql, values).changes }),
  first: (sql, values) => database.get(sql, values) as SqlRow | null,
  all: (sql, values) => database.all(sql, values) as SqlRow[],
  close: () => database.close(),
});

/** The connections of `later` in this process, with their files. */
const writers = new Map<Database, string>();

function openWriter(path: string) {
  const database = new sqlite.Database(path);
  // The file holds what was last committed until the next commit: see `reader`.
  database.exec('PRAGMA cache_spill = OFF');
  writers.set(database, path);
  const close = () => {
    writers.delete(database);
    database.close();
  };
  return promised({ ...statementsOf(database), close });
}

const isBeingWritten = (path: string) =>
  [...writers].some(([database, writtenPath]) => writtenPath === path && database.inTransaction);

/** This engine's lock keeps readers out too, so during a transaction they read a copy of the file. */
function readBeside<Result>(path: string, read: (from: Statements) => Result): Result {
  const copy = `${path}.copy`;
  copyFileSync(path, copy);
  const database = new sqlite.Database(copy, { readOnly: true });
  try {
    return read(statementsOf(database));
  } finally {
    database.close();
    rmSync(copy);
  }
}

function openNative(path: string): NativeConnection {
  const statements = statementsOf(new sqlite.Database(path));
  const read = <Result>(query: (from: Statements) => Result) =>
    isBeingWritten(path) ? readBeside(path, query) : query(statements);
  return {
    ...statements,
    first: (sql, values) => read((from) => from.first(sql, values)),
    all: (sql, values) => read((from) => from.all(sql, values)),
    release: statements.close,
    openLater: async () => openWriter(path),
  };
}

/**
 * A file that no other process uses, which the caller sees to. The next process finds every commit in it, even
 * when this one is killed: a log written before the file holds them.
 */
export function openAlone(path: string): Statements & { close(): void } {
  // The engine locks a file with a folder beside it, and a killed process leaves that behind.
  rmSync(`${path}.lock`, { recursive: true, force: true });
  const connection = createConnection(path, () => openNative(path));
  connection.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
  return connection;
}

/**
 * Takes back what a killed process had half written, if it wrote without that log. This engine can't: it takes its
 * own lock for somebody else's and leaves the journal alone. SQLite's own build does it on a copy in memory.
 */
export async function undoHalfWritten(path: string): Promise<void> {
  const journal = `${path}-journal`;
  if (![path, journal].every(existsSync)) return;
  const { default: startSqlite } = await import('@sqlite.org/sqlite-wasm');
  const { capi, oo1 } = await startSqlite();
  capi.sqlite3_js_posix_create_file('/copy', new Uint8Array(readFileSync(path)));
  capi.sqlite3_js_posix_create_file('/copy-journal', new Uint8Array(readFileSync(journal)));
  const copy = new oo1.DB('/copy');
  copy.exec('SELECT * FROM sqlite_schema');
  const whole = `${path}.whole`;
  writeFileSync(whole, capi.sqlite3_js_db_export(copy), { mode: 0o600, flush: true });
  copy.close();
  renameSync(whole, path);
  rmSync(journal);
}

let memoryFolder: string | null = null;
let memoryFiles = 0;

/** A file in a folder that goes with the process: the engine's own memory can't be shared by connections. */
function memoryPath(): string {
  if (!memoryFolder) {
    const folder = mkdtempSync(join(tmpdir(), 'tallowvane-'));
    process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
    memoryFolder = folder;
  }
  memoryFiles += 1;
  return join(memoryFolder, `${memoryFiles}.db`);
}

/** Databases in files of the folder, for tests; ":memory:" opens a new empty one. */
export function nodeDatabases(folder: string): Databases {
  return {
    ready: async () => {},
    open(fileName) {
      if (fileName === ':memory:') {
        const path = memoryPath();
        const connection = createConnection(path, () => openNative(path));
        connection.exec('PRAGMA synchronous = OFF');
        return connection;
      }
      mkdirSync(folder, { recursive: true });
      const path = resolve(folder, fileName);
      return createConnection(path, () => openNative(path));
    },
  };
}
