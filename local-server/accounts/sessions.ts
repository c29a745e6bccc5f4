import { sha256Text } from '../../src/shared/sha256';
import { type Store, writtenIfRoom } from '../store';
import { type Account, accountOf } from './accounts';

const DAY_MS = 24 * 60 * 60_000;
/** Counted from the last use, so that a phone in use is never signed out in the field. */
const LIFETIME_MS = 90 * DAY_MS;

export type Sessions = ReturnType<typeof openSessions>;

const TABLE = `CREATE TABLE IF NOT EXISTS sessions (
  token_digest TEXT PRIMARY KEY,
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  expires_at_ms INTEGER NOT NULL
)`;

/**
 * The database holds digests only: who reads it can't sign in with what it says. Expired sessions are refused and
 * never deleted: while the clock is wrong, all of them look so.
 */
export function openSessions({ database, now, random }: Store) {
  database.exec(TABLE);

  return {
    start(accountId: string): string {
      const token = Buffer.from(random(32)).toString('base64url');
      database.run('INSERT INTO sessions (token_digest, account_id, expires_at_ms) VALUES (?, ?, ?)', [
        sha256Text(token),
        accountId,
        now() + LIFETIME_MS,
      ]);
      return token;
    },

    accountOf(token: string): Account | null {
      const digest = sha256Text(token);
      const row = database.first(
        `SELECT id, email, role, expires_at_ms FROM sessions JOIN accounts ON accounts.id = account_id
         WHERE token_digest = ? AND expires_at_ms > ?`,
        [digest, now()],
      );
      if (!row) return null;
      const expiresAtMs = now() + LIFETIME_MS;
      if (expiresAtMs - Number(row.expires_at_ms) > DAY_MS) {
        writtenIfRoom(() =>
          database.run('UPDATE sessions SET expires_at_ms = ? WHERE token_digest = ?', [expiresAtMs, digest]),
        );
      }
      return accountOf(row);
    },

    end(token: string) {
      database.run('DELETE FROM sessions WHERE token_digest = ?', [sha256Text(token)]);
    },

    endAll(accountId: string) {
      database.run('DELETE FROM sessions WHERE account_id = ?', [accountId]);
    },

    endOthers(accountId: string, token: string) {
      database.run('DELETE FROM sessions WHERE account_id = ? AND token_digest <> ?', [
        accountId,
        sha256Text(token),
      ]);
    },
  };
}
