import { openDatabaseAsync, openDatabaseSync, type SQLiteBindValue } from 'expo-sqlite';
import { createConnection, type Databases, type SqlRow } from './database-connection';

export type * from './database-connection';

/** Otherwise the library hands out the connection it has already, and closing one closes all. */
const SEPARATE = { useNewConnection: true };

const LATER_WAIT_MS = 5000;
/** Enough for the end of a commit. A transaction that still needs the app's thread can't end while that waits. */
const NOW_WAIT_MS = 250;

const settings = (waitForWriterMs: number) =>
  `PRAGMA busy_timeout = ${waitForWriterMs}; PRAGMA journal_mode = WAL;`;

type NativeRow = Record<string, SQLiteBindValue>;

function toRow(row: NativeRow): SqlRow {
  for (const name in row) {
    const value = row[name];
    if (value instanceof ArrayBuffer) row[name] = new Uint8Array(value);
  }
  return row as SqlRow;
}

async function openLater(fileName: string) {
  const database = await openDatabaseAsync(fileName, SEPARATE);
  await database.execAsync(settings(LATER_WAIT_MS));
  return {
    exec: (script: string) => database.execAsync(script),
    run: (sql: string, values: SQLiteBindValue[] = []) => database.runAsync(sql, values),
    async first(sql: string, values: SQLiteBindValue[] = []) {
      const row = await database.getFirstAsync<NativeRow>(sql, values);
      return row && toRow(row);
    },
    all: async (sql: string, values: SQLiteBindValue[] = []) =>
      (await database.getAllAsync<NativeRow>(sql, values)).map(toRow),
    close: () => database.closeAsync(),
  };
}

function openNow(fileName: string) {
  const database = openDatabaseSync(fileName, SEPARATE);
  database.execSync(settings(NOW_WAIT_MS));
  return {
    exec: (script: string) => database.execSync(script),
    run: (sql: string, values: SQLiteBindValue[] = []) => database.runSync(sql, values),
    first(sql: string, values: SQLiteBindValue[] = []) {
      const row = database.getFirstSync<NativeRow>(sql, values);
      return row && toRow(row);
    },
    all: (sql: string, values: SQLiteBindValue[] = []) =>
      database.getAllSync<NativeRow>(sql, values).map(toRow),
    close: () => database.closeSync(),
    release: () => (database.nativeDatabase as unknown as { release(): void }).release(),
    openLater: () => openLater(fileName),
  };
}

export const databases: Databases = {
  ready: async () => {},
  open: (fileName) => createConnection(fileName, () => openNow(fileName)),
};
