import type { Statements } from '../src/platform/database-connection';

/** What everything that is stored here is made with; tests bring their own clock and random numbers. */
export interface Store {
  database: Statements;
  now: () => number;
  random: (byteCount: number) => Uint8Array;
}

/** All of the work is kept, or none of it. */
export function inTransaction<Result>(database: Statements, work: () => Result): Result {
  database.exec('BEGIN IMMEDIATE');
  try {
    const result = work();
    database.exec('COMMIT');
    return result;
  } catch (error) {
    try {
      database.exec('ROLLBACK');
    } catch {} // On a full disk SQLite has undone it by itself.
    throw error;
  }
}
