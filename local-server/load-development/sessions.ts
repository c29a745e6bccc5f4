/*
 * Issues the short-lived tokens of the load-development service and checks them. A token is stored
 * only as a digest, beside the digest of the sign-in it was begun with, and is worth nothing once
 * that sign-in is gone. Every opening works on the same two tables of the database, so a session
 * begun by one route module is accepted by another.
 */
import { sha256Text } from '../../src/shared/sha256';
import { onlyWith } from '../accounts/access';
import { accountOf } from '../accounts/accounts';
import { type Store, writtenIfRoom } from '../store';

const LIFETIME_MS = 60 * 60_000;

/** It ends with the sign-in that it was made for. */
const TABLE = `CREATE TABLE IF NOT EXISTS development_sessions (
  token_digest TEXT PRIMARY KEY,
  sign_in_digest TEXT NOT NULL REFERENCES sessions (token_digest) ON DELETE CASCADE,
  expires_at_ms INTEGER NOT NULL
)`;

/** Where a full disk takes no session: it lasts as long as the server runs then. */
const UNSTORED = `PRAGMA temp_store = MEMORY;
CREATE TEMP TABLE IF NOT EXISTS unstored_sessions (
  token_digest TEXT PRIMARY KEY, sign_in_digest TEXT NOT NULL, expires_at_ms INTEGER NOT NULL
)`;

/** Short-lived tokens for the load-development service alone. */
export function openDevelopmentSessions({ database, now, random }: Store) {
  database.exec(TABLE);
  database.exec(UNSTORED);

  return {
    start(signInToken: string): { accessToken: string; expiresAt: string } {
      // The 32 random bytes become 43 characters that fit into a header as they are. The caller
      // gets the token here once; it can't be read back from its digest.
      const accessToken = Buffer.from(random(32)).toString('base64url');
      const expiresAtMs = now() + LIFETIME_MS;
      const keepIn = (table: string) => {
        // Each start clears out expired rows of the table it writes to, so no separate clean-up is
        // needed.
        database.run(`DELETE FROM ${table} WHERE expires_at_ms <= ?`, [now()]);
        database.run(`INSERT INTO ${table} (token_digest, sign_in_digest, expires_at_ms) VALUES (?, ?, ?)`, [
          sha256Text(accessToken),
          sha256Text(signInToken),
          expiresAtMs,
        ]);
      };
      // The same insert goes to the temporary table when the lasting one couldn't be written for
      // want of room.
      if (!writtenIfRoom(() => keepIn('development_sessions'))) keepIn('unstored_sessions');
      return { accessToken, expiresAt: new Date(expiresAtMs).toISOString() };
    },

    /** Lets in who shows such a token, and nobody else. */
    only: onlyWith((token) => {
      // The join with sessions makes a sign-out count for the temporary table, too, which has no
      // foreign key to delete its rows. A row that expires at this very moment no longer counts.
      const row = database.first(
        `WITH development AS (SELECT * FROM development_sessions UNION ALL SELECT * FROM unstored_sessions)
         SELECT accounts.* FROM development
         JOIN sessions ON sessions.token_digest = development.sign_in_digest
         JOIN accounts ON accounts.id = sessions.account_id
         WHERE development.token_digest = ? AND development.expires_at_ms > ?`,
        [sha256Text(token), now()],
      );
      return row && accountOf(row);
    }, 'This Load Development session has ended. Reconnect to begin a new one.'),
  };
}
