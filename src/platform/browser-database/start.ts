import sqliteAddress from '@sqlite.org/sqlite-wasm/sqlite3.wasm';
import type { NativeConnection } from '../database-connection';
import { KeptFiles } from './kept-files';
import { createSqlite, loadSqlite } from './sqlite';

const PREVIOUS_PAGE_GONE_MS = 2000;

/** Makes this page the only one to use the databases; gives the function that ends that. */
function claimDatabases(): Promise<() => void> {
  return new Promise((resolve, reject) => {
    const untilReleased = () => new Promise<void>((release) => resolve(release));
    navigator.locks
      .request('databases', { signal: AbortSignal.timeout(PREVIOUS_PAGE_GONE_MS) }, untilReleased)
      .catch(() => reject(new Error('TallowVane is open in another tab. Close it there, then try again.')));
  });
}

/** Gives the function that opens connections, once this page has the databases for itself. */
export async function startDatabases(): Promise<(fileName: string) => NativeConnection> {
  if (!navigator.locks || !navigator.storage?.getDirectory) {
    throw new Error(
      'This browser window keeps no files, so your records would be lost. Open TallowVane in a normal window of a current browser, at a secure address.',
    );
  }
  const release = await claimDatabases();
  const writer = new Worker(new URL('./writer', import.meta.url));
  try {
    const files = new KeptFiles(writer);
    const [sqlite] = await Promise.all([loadSqlite(sqliteAddress), files.open()]);
    return createSqlite(sqlite, files);
  } catch (error) {
    writer.terminate();
    release();
    throw error;
  }
}
