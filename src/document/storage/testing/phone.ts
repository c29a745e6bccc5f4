import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseConnection, Databases } from '../../../platform/database';
import { nodeDatabases } from '../../../platform/database.node';
import { createDocumentStorage, type DocumentStorage } from '../document-storage';

export const NOW = '2026-05-01T06:07:08.000Z';

const trace = {
  storageTrace: () => {},
  storageTraceId: () => 'operation-1',
  storageTraceObjectId: () => 'handle-1',
};

/** A phone with a real database file, on which the app is started, stopped and started again. */
export function createPhone() {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-phone-'));
  const files = nodeDatabases(folder);
  let connections: DatabaseConnection[] = [];
  const databases: Databases = {
    ...files,
    open(name) {
      const connection = files.open(name);
      connections.push(connection);
      return connection;
    },
  };

  const start = (given: Databases = databases): DocumentStorage =>
    createDocumentStorage({ databases: given, now: () => NOW, trace });

  function stop(): void {
    for (const connection of connections) {
      try {
        connection.close();
      } catch {
        // The app closed it itself.
      }
    }
    connections = [];
  }

  /** Databases whose nth statement fails; after a crash nothing works any more, and a late failure is reported once it's done. */
  function failingAt(
    statement: number,
    kind: 'crash' | 'failure' | 'late failure',
  ): { databases: Databases; wasReached(): boolean } {
    let count = 0;
    const counted =
      <Given extends unknown[], Result>(call: (...given: Given) => Result) =>
      (...given: Given): Result => {
        count += 1;
        const fails = count === statement || (kind === 'crash' && count > statement);
        if (!fails) return call(...given);
        if (kind === 'late failure') call(...given);
        throw new Error('disk I/O error');
      };
    return {
      wasReached: () => count >= statement,
      databases: {
        ...databases,
        open(name) {
          const connection = databases.open(name);
          const { exec, run, first } = connection;
          return { ...connection, exec: counted(exec), run: counted(run), first: counted(first) };
        },
      },
    };
  }

  return {
    failingAt,
    folder,
    databases,
    start,
    stop,
    /** Puts rows into the file, as an earlier release left them. */
    store(rows: Record<string, string | Uint8Array>): void {
      const database = start().database();
      for (const [key, value] of Object.entries(rows)) {
        database.run('INSERT INTO kv_store VALUES (?, ?, ?)', [key, value, '']);
      }
      stop();
    },
    erase(): void {
      stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

export const rowsOf = (records: DocumentStorage) =>
  Object.fromEntries(
    records
      .database()
      .all('SELECT key, value FROM kv_store')
      .map(({ key, value }) => [key, value]),
  );
