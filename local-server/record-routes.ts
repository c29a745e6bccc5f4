import { type Context, Hono } from 'hono';
import { isRecord } from '../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from './api';
import { MEGABYTE, Refusal, readRecord } from './requests';

const LARGEST_RECORD_BYTES = 100 * MEGABYTE;
const EMPTY_RECORD = '{"rifles":[],"loads":[]}';

const TABLE = `CREATE TABLE IF NOT EXISTS records (
  account_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  revision INTEGER NOT NULL,
  updated_at TEXT NOT NULL,
  state TEXT NOT NULL
)`;

/** The state goes out as the JSON that was stored: a long record is not parsed only to be sent. */
const sendRecord = (context: Context<ApiEnv>, revision: unknown, updatedAt: unknown, state: unknown) =>
  context.body(`{"revision":${revision},"updatedAt":"${updatedAt}","state":${state}}`, 200, {
    'Content-Type': 'application/json',
  });

function readBaseRevision(ifMatch = ''): number {
  const [, revision] = /^(?:W\/)?"(\d+)"$/.exec(ifMatch) ?? [];
  if (revision) return Number(revision);
  throw new Refusal(428, 'Name the revision this record is based on in the "If-Match" header.');
}

/** An account's personal record, written whole and only over the revision it is based on. */
export const recordRoutes: ApiRoutes = ({ database, now }) => {
  database.exec(TABLE);
  const timeNow = () => new Date(now()).toISOString();

  return (
    new Hono<ApiEnv>()
      // A new account starts with an empty record.
      .use('/beta/state', async (context, next) => {
        database.run(
          'INSERT OR IGNORE INTO records (account_id, revision, updated_at, state) VALUES (?, 1, ?, ?)',
          [context.get('account').id, timeNow(), EMPTY_RECORD],
        );
        await next();
      })

      .get('/beta/state', (context) => {
        const { id } = context.get('account');
        const row = database.first('SELECT * FROM records WHERE account_id = ?', [id]);
        return sendRecord(context, row?.revision, row?.updated_at, row?.state);
      })

      .put('/beta/state', async (context) => {
        const baseRevision = readBaseRevision(context.req.header('If-Match'));
        const { state } = await readRecord(context.req.raw, LARGEST_RECORD_BYTES);
        if (!isRecord(state) || !Array.isArray(state.rifles) || !Array.isArray(state.loads)) {
          throw new Refusal(422, 'The record is incomplete: it must hold the lists of rifles and loads.');
        }
        const { id } = context.get('account');
        const updatedAt = timeNow();
        const text = JSON.stringify(state);
        const { changes } = database.run(
          `UPDATE records SET revision = revision + 1, updated_at = ?, state = ?
         WHERE account_id = ? AND revision = ?`,
          [updatedAt, text, id, baseRevision],
        );
        if (changes > 0) return sendRecord(context, baseRevision + 1, updatedAt, text);

        const current = database.first('SELECT revision, updated_at FROM records WHERE account_id = ?', [id]);
        throw new Refusal(409, 'The record was changed on another device in the meantime.', {
          code: 'state_conflict',
          currentRevision: current?.revision,
          currentUpdatedAt: current?.updated_at,
        });
      })
  );
};
