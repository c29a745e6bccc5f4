import {
  createConnection,
  type DatabaseConnection,
  type LaterStatements,
  promised,
} from '../../../platform/database-connection';

/** One connection for everything: nobody else uses the file, and it need not survive a power cut. */
export function quickConnection(
  name: string,
  file: DatabaseConnection,
  later: LaterStatements = promised(file),
): DatabaseConnection {
  file.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF');
  return createConnection(name, () => ({
    ...file,
    openLater: async () => ({ ...later, close: async () => {} }),
  }));
}
