import type { Statements } from '../src/platform/database-connection';

/** What everything that is stored here is made with; tests bring their own clock and random numbers. */
export interface Store {
  database: Statements;
  now: () => number;
  random: (byteCount: number) => Uint8Array;
}

/** Writes what can wait: on a full disk the reading goes on. False: it wasn't written. */
export function writtenIfRoom(write: () => void): boolean {
  try {
    write();
    return true;
  } catch (error) {
    const { code } = error as { code?: unknown };
    if (code === 'SQLITE_FULL' || code === 'SQLITE_IOERR') return false;
    throw error;
  }
}
