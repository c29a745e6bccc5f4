import type { SqlValue } from '../../../platform/database-connection';
import { nowIso } from '../../../shared/times';
import { type Instant, isoTime } from '../../model/values/creation';
import type { StoreHandle } from '../tables/handle';
import { type LoadDevelopmentOutboxRecord, OUTBOX_COLUMNS, type OutboxState } from './outbox';

// What becomes of the commands in the queue. None is ever removed.

const MOST_LISTED = 500;

/** What the server may not have heard yet. */
export const OUTSTANDING = "state IN ('pending', 'in_flight', 'failed')";

/**
 * Commands of the account by their ids, which stand in one value as a JSON list. The plus keeps the engine from going through all
 * that the account has.
 */
export const NAMED = '+account_id = ? AND id IN (SELECT value FROM json_each(?))';

async function listCommands(
  handle: StoreHandle,
  condition: string,
  values: SqlValue[],
  limit: number,
): Promise<LoadDevelopmentOutboxRecord[]> {
  const rows = await handle.all(
    `SELECT * FROM ld_outbox WHERE account_id = ? AND ${condition} ORDER BY rowid LIMIT ?`,
    [handle.accountId, ...values, limit],
  );
  return rows.map((row) => {
    const members = Object.entries(OUTBOX_COLUMNS).map(([column, member]) => [member, row[column]]);
    return Object.fromEntries(members);
  });
}

const atMost = (most: number, limit: number) => Math.min(most, Math.max(1, Math.trunc(limit)));

/** What may be sent now, the first queued first. */
export function listOutbox(handle: StoreHandle, limit = 100): Promise<LoadDevelopmentOutboxRecord[]> {
  const isDue = "state IN ('pending', 'failed') AND (next_attempt_at IS NULL OR next_attempt_at <= ?)";
  return listCommands(handle, isDue, [nowIso()], atMost(MOST_LISTED, limit));
}

/**
 * All that the server may not have heard yet, or what was queued after one of them. One more than a push holds tells that
 * there is more.
 */
export function listOutstandingOutboxIn(
  handle: StoreHandle,
  limit = 100,
  after: string | null = null,
): Promise<LoadDevelopmentOutboxRecord[]> {
  const isLater = `${OUTSTANDING} AND rowid > coalesce((SELECT rowid FROM ld_outbox WHERE id = ?), 0)`;
  return listCommands(handle, isLater, [after], atMost(MOST_LISTED + 1, limit));
}

/** The outstanding commands about one record. */
export async function outstandingIds(
  handle: StoreHandle,
  entityType: string,
  entityId: string,
): Promise<string[]> {
  const rows = await handle.all(
    `SELECT id FROM ld_outbox WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND ${OUTSTANDING}
      ORDER BY rowid`,
    [handle.accountId, entityType, entityId],
  );
  return rows.map(({ id }) => String(id));
}

/** Whether all of the commands are this account's and in one of these states. */
export async function areInState(
  handle: StoreHandle,
  ids: readonly string[],
  condition: string,
): Promise<boolean> {
  const sql = `SELECT count(*) AS commands FROM ld_outbox WHERE ${NAMED} AND ${condition}`;
  const row = await handle.first(sql, [handle.accountId, JSON.stringify(ids)]);
  return row?.commands === ids.length;
}

export async function markSent(
  transaction: StoreHandle,
  ids: readonly string[],
  time?: Instant,
): Promise<void> {
  await transaction.run(
    `UPDATE ld_outbox SET state = 'in_flight', attempt_count = attempt_count + 1, updated_at = ? WHERE ${NAMED}`,
    [isoTime(time), transaction.accountId, JSON.stringify(ids)],
  );
}

interface Settlement {
  state: Exclude<OutboxState, 'pending' | 'in_flight'>;
  lastError?: string;
  nextAttemptAt?: Instant;
  time?: Instant;
}

const LONGEST_ERROR = 2000;

export async function settleCommands(
  transaction: StoreHandle,
  ids: readonly string[],
  { state, lastError, nextAttemptAt, time }: Settlement,
): Promise<void> {
  await transaction.run(
    `UPDATE ld_outbox SET state = ?, last_error = ?, next_attempt_at = ?, updated_at = ? WHERE ${NAMED}`,
    [
      state,
      lastError?.slice(0, LONGEST_ERROR) ?? null,
      nextAttemptAt === undefined ? null : isoTime(nextAttemptAt),
      isoTime(time),
      transaction.accountId,
      JSON.stringify(ids),
    ],
  );
}

/** Takes back what a later version of the record has made needless. What is on its way goes on. */
export async function withdrawUnsent(transaction: StoreHandle, ids: readonly string[]): Promise<void> {
  await transaction.run(
    `UPDATE ld_outbox SET state = 'superseded', last_error = ? WHERE ${NAMED} AND state <> 'in_flight'`,
    ['Joined with what another phone has sent.', transaction.accountId, JSON.stringify(ids)],
  );
}

/** What was refused may go at once. */
export async function endWaits(transaction: StoreHandle): Promise<void> {
  const sql = "UPDATE ld_outbox SET next_attempt_at = NULL WHERE account_id = ? AND state = 'failed'";
  await transaction.run(sql, [transaction.accountId]);
}

export const markOutboxInFlight = (transaction: StoreHandle, id: string, time?: Instant) =>
  markSent(transaction, [id], time);

export const markOutboxDelivered = (transaction: StoreHandle, id: string) =>
  settleCommands(transaction, [id], { state: 'delivered' });

export const markOutboxFailed = (
  transaction: StoreHandle,
  id: string,
  lastError: string,
  nextAttemptAt: Instant,
  time?: Instant,
) => settleCommands(transaction, [id], { state: 'failed', lastError, nextAttemptAt, time });
