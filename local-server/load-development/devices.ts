/*
 * Keeps one row for each device of an account and tells whether a device is known. Opening creates
 * the table and returns a function that binds both operations to one account.
 */
import type { Stored } from '../../src/shared/stored-values';
import type { Store } from '../store';

/**
 * Two accounts may hold the same device ID, since the key begins with the account. Deleting an
 * account deletes its devices.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS development_devices (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  registration TEXT NOT NULL,
  PRIMARY KEY (account_id, id)
)`;

/** The phones that an account develops loads on, each as it introduced itself last. */
export function openDevices({ database }: Store) {
  database.exec(TABLE);
  return (accountId: string) => ({
    register(id: string, registration: Stored) {
      database.run(
        'INSERT OR REPLACE INTO development_devices (account_id, id, registration) VALUES (?, ?, ?)',
        [accountId, id, JSON.stringify(registration)],
      );
    },

    has: (id: string): boolean =>
      database.first('SELECT 1 FROM development_devices WHERE account_id = ? AND id = ?', [accountId, id]) !==
      null,
  });
}
