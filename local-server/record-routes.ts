/*
 * Serves and replaces one JSON record per account under `/beta/state`. A middleware runs before
 * both handlers and makes sure that the account has a row, so they may count on one. Reading
 * compares the tag first and loads the state only when it differs. Writing checks the body, then
 * replaces the row in one conditional UPDATE, and a stale base ends in a 409. The account comes
 * from the context, so these routes must be mounted behind the sign-in.
 */
import { type Context, Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from './api';
import { findMembers, isList, plainValue } from './json-members';
import { givenText, MEGABYTE, Refusal, readMembers, takesPacked } from './requests';

const LARGEST_RECORD_MB = 50;
const TOO_LARGE = `Your record has grown beyond the ${LARGEST_RECORD_MB} MB that this server keeps for an account. Delete what you no longer need, then sync again.`;
const EMPTY_RECORD = '{"rifles":[],"loads":[]}';

/**
 * The primary key allows one row per account, so a write replaces the record and keeps no older
 * revision.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS records (
  account_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  revision INTEGER NOT NULL,
  updated_at TEXT NOT NULL,
  state TEXT NOT NULL
)`;

/** The state goes out as the JSON that was stored: a long record is not parsed only to be sent. */
function sendRecord(context: Context<ApiEnv>, revision: unknown, updatedAt: unknown, state: Uint8Array) {
  // The id is spliced into handwritten JSON, so it is quoted and escaped here. The revision is a
  // number and the time an ISO text, which need no escaping.
  const owner = JSON.stringify(context.get('account').id);
  const start = Buffer.from(
    `{"revision":${revision},"updatedAt":"${updatedAt}","ownerAccountId":${owner},"state":`,
  );
  const body = Buffer.concat([start, state, Buffer.from('}')]);
  return context.body(body, 200, { 'Content-Type': 'application/json' });
}

/** A backup that was put back counts its revisions again, so only the time tells two records apart. */
const tagOf = (revision: unknown, updatedAt: unknown) =>
  `W/"${revision} ${encodeURIComponent(String(updatedAt))}"`;

/**
 * Both `"7"` and `W/"7"` give 7. A missing header becomes an empty text, matches nothing and is
 * refused like any other form.
 */
function readBaseRevision(ifMatch = ''): number {
  const [, revision] = /^(?:W\/)?"(\d+)"$/.exec(ifMatch) ?? [];
  if (revision) return Number(revision);
  throw new Refusal(428, 'Name the revision this record is based on in the "If-Match" header.');
}

/** An account's personal record, written whole and only over the revision it is based on. */
export const recordRoutes: ApiRoutes = ({ database, now }) => {
  database.exec(TABLE);
  const timeNow = () => new Date(now()).toISOString();
  // The size is read without the state, so that room for a reply can be booked before the long
  // text is loaded.
  const headOf = (id: string) =>
    database.first(
      'SELECT revision, updated_at, octet_length(state) AS bytes FROM records WHERE account_id = ?',
      [id],
    );

  return (
    new Hono<ApiEnv>()
      // A new account starts with an empty record.
      .use('/beta/state', takesPacked, async (context, next) => {
        // The row starts at revision 1, so the first write of a new account must name 1 as its
        // base.
        const { id } = context.get('account');
        if (!headOf(id)) {
          database.run('INSERT INTO records (account_id, revision, updated_at, state) VALUES (?, 1, ?, ?)', [
            id,
            timeNow(),
            EMPTY_RECORD,
          ]);
        }
        await next();
      })

      .get('/beta/state', (context) => {
        const { id } = context.get('account');
        const head = headOf(id);
        // Without the header this compares undefined with a text and is false. A match ends before
        // `makeRoom`, so an unchanged record takes up none of the account's room.
        const isKnown = context.req.header('If-None-Match') === tagOf(head?.revision, head?.updated_at);
        if (isKnown) return context.body(null, 304);
        context.get('makeRoom')?.(Number(head?.bytes));
        // As a BLOB the state arrives as bytes, which `sendRecord` joins to its own without
        // decoding them.
        const row = database.first('SELECT CAST(state AS BLOB) AS state FROM records WHERE account_id = ?', [
          id,
        ]);
        return sendRecord(context, head?.revision, head?.updated_at, row?.state as Uint8Array);
      })

      .put('/beta/state', async (context) => {
        const baseRevision = readBaseRevision(context.req.header('If-Match'));
        const { state, updatedAt: baseTime } = await readMembers(
          context,
          ['state', 'updatedAt'],
          LARGEST_RECORD_MB * MEGABYTE,
          TOO_LARGE,
        );
        const { id } = context.get('account');
        const members = state && (await findMembers(state, ['rifles', 'loads', 'ownerAccountId']));
        if (!state || !isList(members?.rifles) || !isList(members?.loads)) {
          throw new Refusal(422, 'The record is incomplete: it must hold the lists of rifles and loads.');
        }
        // A record that names no owner is accepted; one that names an owner must name this
        // account.
        if (members?.ownerAccountId && plainValue(members.ownerAccountId) !== id) {
          throw new Refusal(422, 'This record belongs to another account.');
        }
        // Searching the body was awaited, so the sign-in is checked once more. Nothing is awaited
        // between here and the UPDATE, and that should stay so.
        context.get('admit')?.();
        const isReceiptEnough = context.req.header('Prefer') === 'return=minimal';
        // Room for the full reply is booked before the write: a refusal here leaves the stored
        // record as it was.
        if (!isReceiptEnough) context.get('makeRoom')?.(state.length);
        const updatedAt = timeNow();
        // Beside the screens' tests the engine takes a Buffer for no bytes.
        const bytes = new Uint8Array(state);
        // The WHERE clause is the lock. If two devices both send base 7, the first changes one row
        // and makes it 8; the second finds no row with 7 and changes none. Without a base time,
        // `coalesce` compares the column with itself, and the revision alone decides.
        const { changes } = database.run(
          `UPDATE records SET revision = revision + 1, updated_at = ?, state = CAST(? AS TEXT)
         WHERE account_id = ? AND revision = ? AND updated_at = coalesce(?, updated_at)`,
          [updatedAt, bytes, id, baseRevision, givenText(plainValue(baseTime)) || null],
        );
        if (changes > 0 && isReceiptEnough) return context.json({ revision: baseRevision + 1, updatedAt });
        if (changes > 0) return sendRecord(context, baseRevision + 1, updatedAt, state);

        // Read again, so that the refused device learns which revision won.
        const current = headOf(id);
        throw new Refusal(409, 'The record was changed on another device in the meantime.', {
          code: 'state_conflict',
          currentRevision: current?.revision,
          currentUpdatedAt: current?.updated_at,
        });
      })
  );
};
