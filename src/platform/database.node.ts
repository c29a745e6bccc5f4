import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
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

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

const opened = new Set<string>();

/**
 * The engine locks a file with a folder beside it, and a process that ends inside a transaction leaves that
 * behind. So each process notes its id beside the file: when none of those noted runs, nobody holds the lock.
 */
function removeLeftLock(path: string) {
  if (opened.has(path)) return;
  opened.add(path);
  const notes = `${path}.users`;
  const noted = existsSync(notes) ? readFileSync(notes, 'utf8').split(' ').map(Number) : [];
  const others = noted.filter((processId) => processId !== process.pid && isRunning(processId));
  if (others.length === 0) rmSync(`${path}.lock`, { recursive: true, force: true });
  writeFileSync(notes, [...others, process.pid].join(' '));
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

/** Databases in files of the folder, for tests and the local server; ":memory:" opens a new empty one. */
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
      removeLeftLock(path);
      return createConnection(path, () => openNative(path));
    },
  };
}
