/*
 * Keeps one invitation for each email address and decides whether a code lets somebody register. A
 * status isn't stored but worked out from the row's times whenever it is read, so nothing has to
 * run when an invitation ends. `create` and `reissue` share one way to a new code, of which only a
 * digest is kept. `accept` closes an invitation for good, while a revoked or expired one can be
 * opened again.
 */
import type { SqlRow } from '../../src/platform/database';
import { sha256Text } from '../../src/shared/sha256';
import { Refusal } from '../requests';
import type { Store } from '../store';

const LIFETIME_MS = 14 * 24 * 60 * 60_000;

export interface Invitation {
  id: string;
  email: string;
  status: 'active' | 'accepted' | 'revoked' | 'expired';
  /**
   * The times go out just as the database holds them, null where something hasn't happened.
   */
  createdAt: unknown;
  updatedAt: unknown;
  expiresAt: unknown;
  acceptedAt: unknown;
  acceptedByUserId: unknown;
  acceptedByEmail: unknown;
  revokedAt: unknown;
  lastEmailComposerOpenedAt: unknown;
  lastShareSheetOpenedAt: unknown;
}

/**
 * The one time that the code is available in plain text. Whoever loses it needs a new one.
 */
export interface IssuedInvitation {
  invitation: Invitation;
  code: string;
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
/** Older servers' tables lack them. */
const LATER_COLUMNS = ['updated_at', 'revoked_at', 'email_opened_at', 'share_opened_at'];

/**
 * The left join keeps invitations that nobody has accepted. `accepted_email` is the account's
 * present address, which may differ from the invited one after a change.
 */
const SELECT = `SELECT invitations.*, accounts.email AS accepted_email
  FROM invitations LEFT JOIN accounts ON accounts.id = accepted_by`;

export function openInvitations({ database, now, random }: Store) {
  database.exec(TABLE);
  // Adding a column that exists is an error in SQLite, so only the missing ones are added, and
  // opening a second time changes nothing.
  const columns = database.all(`SELECT name FROM pragma_table_info('invitations')`).map(({ name }) => name);
  for (const column of LATER_COLUMNS) {
    if (!columns.includes(column)) database.exec(`ALTER TABLE invitations ADD COLUMN ${column} TEXT`);
  }

  // Two hex digits for each byte: 8 bytes make a code of 16 characters, 16 bytes an id of 32.
  const newText = (byteCount: number) => Buffer.from(random(byteCount)).toString('hex');
  /** Whole seconds: people read when an invitation ends. */
  const timeAfter = (ms: number) => new Date(Math.floor((now() + ms) / 1000) * 1000).toISOString();

  function invitationOf(row: SqlRow): Invitation {
    // ISO times in UTC with the same number of digits sort as text in the order of time, so no
    // parsing is needed. An end of 06:00:00 counts as expired from that very second on.
    const isExpired = String(row.expires_at) <= timeAfter(0);
    const open = isExpired ? 'expired' : 'active';
    // The order of the cases matters. An accepted invitation stays accepted after its end has
    // passed, and a revoked one doesn't turn into an expired one.
    return {
      id: String(row.id),
      email: String(row.email),
      status: row.accepted_at ? 'accepted' : row.revoked_at ? 'revoked' : open,
      createdAt: row.created_at,
      updatedAt: row.updated_at ?? row.created_at,
      expiresAt: row.expires_at,
      acceptedAt: row.accepted_at,
      acceptedByUserId: row.accepted_by,
      acceptedByEmail: row.accepted_email,
      revokedAt: row.revoked_at,
      lastEmailComposerOpenedAt: row.email_opened_at,
      lastShareSheetOpenedAt: row.share_opened_at,
    };
  }

  function find(id: string): Invitation {
    const row = database.first(`${SELECT} WHERE invitations.id = ?`, [id]);
    if (!row) throw new Refusal(404, 'This server has no such invitation.');
    return invitationOf(row);
  }

  /** Whoever holds the former code can't use it any more. */
  function reissue(id: string): IssuedInvitation {
    // Only an accepted invitation is final. A revoked or expired one becomes active again, which
    // is why the update clears `revoked_at` and sets a new end.
    if (find(id).status === 'accepted') {
      throw new Refusal(409, 'This invitation was already accepted: the account exists.');
    }
    // Overwriting the digest is what makes the former code useless.
    const code = newText(8);
    database.run(
      'UPDATE invitations SET code_digest = ?, expires_at = ?, updated_at = ?, revoked_at = NULL WHERE id = ?',
      [sha256Text(code), timeAfter(LIFETIME_MS), timeAfter(0), id],
    );
    return { invitation: find(id), code };
  }

  return {
    reissue,

    // Reissuing leaves `created_at` alone, so an invitation keeps its place in the list.
    list: (): Invitation[] => database.all(`${SELECT} ORDER BY created_at DESC`).map(invitationOf),

    /** An address has one invitation: a new code takes the place of the old one. */
    create(email: string): IssuedInvitation {
      // The insert only makes sure that there is a row; `reissue` then fills in the digest and the
      // end. If the address was invited before, the row keeps its id and creation time, and the
      // new id is dropped. If that invitation was accepted, `reissue` refuses with 409.
      database.run(
        `INSERT INTO invitations (id, email, code_digest, created_at, expires_at) VALUES (?, ?, '', ?, '')
         ON CONFLICT (email) DO NOTHING`,
        [newText(16), email, timeAfter(0)],
      );
      return reissue(String(database.first('SELECT id FROM invitations WHERE email = ?', [email])?.id));
    },

    revoke(id: string): Invitation {
      // An unknown id gets 404 from `find`, and a second revocation gets 409. The digest stays in
      // the row: the status is what stops the code from working.
      if (find(id).status !== 'active') throw new Refusal(409, 'Only an active invitation can be revoked.');
      database.run('UPDATE invitations SET revoked_at = ?, updated_at = ? WHERE id = ?', [
        timeAfter(0),
        timeAfter(0),
        id,
      ]);
      return find(id);
    },

    /** Whoever took an invited person's address would keep that person out. */
    requireUninvited(email: string) {
      // Only an active invitation reserves its address. One that is revoked, expired or accepted
      // doesn't stand in the way here.
      const row = database.first(`${SELECT} WHERE invitations.email = ?`, [email]);
      if (!row || invitationOf(row).status !== 'active') return;
      throw new Refusal(
        409,
        'Somebody was invited with this email address. The owner can revoke that invitation.',
      );
    },

    /** A message with the code was begun; nobody knows whether it was sent. */
    noteSharing(id: string, byEmail: boolean): Invitation {
      // A column name can't be a bound parameter, so it is chosen from these two and never taken
      // from the request.
      const column = byEmail ? 'email_opened_at' : 'share_opened_at';
      // An unknown id updates nothing, and `find` then answers with 404.
      database.run(`UPDATE invitations SET ${column} = ? WHERE id = ?`, [timeAfter(0), id]);
      return find(id);
    },

    accept(code: string, email: string, accountId: string) {
      // Address and code must fit the same row. The digest is exact, so the code has to arrive as
      // it was made, in lower case and without spaces.
      const row = database.first(`${SELECT} WHERE invitations.email = ? AND code_digest = ?`, [
        email,
        sha256Text(code),
      ]);
      const invitation = row && invitationOf(row);
      // The answer to a newcomer's first try may have been lost on its way.
      if (invitation?.status === 'accepted') {
        throw new Refusal(409, 'This invitation was accepted already: the account exists. Sign in to it.');
      }
      // A wrong code, a wrong address, a revoked and an expired invitation all get the same
      // answer.
      if (invitation?.status !== 'active') {
        throw new Refusal(
          403,
          `This invitation code is not valid for ${email}. Check both for a slip: it has to be the address that was invited. If both are right, ask the owner for a new code.`,
        );
      }
      const time = timeAfter(0);
      // `accepted_by` has no foreign key, so the id can be noted before its account row exists,
      // which is the order in which `accounts.create` works. If that fails afterwards, its
      // transaction undoes this too and the code can be used again.
      database.run('UPDATE invitations SET accepted_at = ?, updated_at = ?, accepted_by = ? WHERE id = ?', [
        time,
        time,
        accountId,
        invitation.id,
      ]);
    },
  };
}
