import type { Statements } from './database-connection';

/** All of the steps or none. It takes the write lock first, so that nothing read there can change until the end. */
export function inTransaction<Result>(database: Statements, steps: () => Result): Result {
  try {
    database.exec('BEGIN IMMEDIATE;');
    const result = steps();
    database.exec('COMMIT;');
    return result;
  } catch (error) {
    try {
      database.exec('ROLLBACK;');
    } catch {
      // Nothing was begun, or SQLite has undone it already.
    }
    throw error;
  }
}
