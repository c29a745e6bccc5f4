import sqliteAddress from '@sqlite.org/sqlite-wasm/sqlite3.wasm';
import type { NativeConnection } from '../database-connection';
import { createSqlite, type Files, loadSqlite } from './sqlite';

/** Gives the function that opens connections to these files. */
export async function loadEngine(): Promise<(files: Files) => (fileName: string) => NativeConnection> {
  const sqlite = await loadSqlite(sqliteAddress);
  return (files) => createSqlite(sqlite, files);
}
