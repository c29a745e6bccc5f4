import { sha256Text } from '../../src/shared/sha256';
import { Refusal } from '../requests';
import type { Store } from '../store';

const LIFETIME_MS = 14 * 24 * 60 * 60_000;

export interface Invitation {
  id: string;
  email: string;
  status: 'active';
  createdAt: string;
  expiresAt: string;
}

export type Invitations = ReturnType<typeof openInvitations>;

const TABLE = `CREATE TABLE IF NOT EXISTS invitations (
  id TEXT PRIMARY KEY,
  email TEXT NOT NULL UNIQUE,
  code_digest TEXT NOT NULL,
  created_at TEXT NOT NULL,
  expires_at TEXT NOT NULL,
  accepted_at TEXT,
  accepted_by TEXT
)`;

export function openInvitations({ database, now, random }: Store) {
  database.exec(TABLE);
  const newText = (byteCount: number) => Buffer.from(random(byteCount)).toString('hex');

  return {
    /** An address has one invitation: a new code takes the place of the old one. */
    create(email: string): { invitation: Invitation; code: string } {
      const code = newText(8);
      const createdAt = new Date(now()).toISOString();
      const expiresAt = new Date(now() + LIFETIME_MS).toISOString();
      const id = newText(16);
      database.run(
        'INSERT OR REPLACE INTO invitations (id, email, code_digest, created_at, expires_at) VALUES (?, ?, ?, ?, ?)',
        [id, email, sha256Text(code), createdAt, expiresAt],
      );
      return { invitation: { id, email, status: 'active', createdAt, expiresAt }, code };
    },

    accept(code: string, email: string, accountId: string) {
      const time = new Date(now()).toISOString();
      const { changes } = database.run(
        `UPDATE invitations SET accepted_at = ?, accepted_by = ?
         WHERE email = ? AND code_digest = ? AND accepted_at IS NULL AND expires_at > ?`,
        [time, accountId, email, sha256Text(code.toLowerCase()), time],
      );
      if (changes === 0) {
        throw new Refusal(
          403,
          'This invitation code is not valid for this email address. Ask the owner for a new one.',
        );
      }
    },
  };
}
