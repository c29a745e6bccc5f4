/*
 * Hands out database connections once the browser's SQLite has started. Callers await `ready`
 * first and share one start; `open` can't wait, so it needs the opener which that start leaves
 * behind.
 */
import { startDatabases } from './browser-database/start';
import { createConnection, type Databases, type NativeConnection } from './database-connection';

let starting: Promise<void> | null = null;
let openNative: ((fileName: string) => NativeConnection) | null = null;

async function start() {
  openNative = await startDatabases();
}

export const databases: Databases = {
  async ready() {
    starting ??= start();
    try {
      await starting;
    } catch (error) {
      // Otherwise a later call would only get the same failure again.
      starting = null;
      throw error;
    }
  },
  open: (fileName) =>
    createConnection(fileName, () => {
      if (!openNative) throw new Error('The databases are not ready yet.');
      return openNative(fileName);
    }),
};
