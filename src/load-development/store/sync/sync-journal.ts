/*
 * Keeps a journal of pushes, one row for each, and moves the queued commands along with it.
 * Preparing writes a pending row and marks its commands as sent; confirming or rejecting settles
 * those commands and closes the row for good. The functions that write expect the caller's
 * transaction, because journal and queue have to change together: a row written without its
 * commands being marked could not be ended later. The lookups find the push that is still open and
 * the last one confirmed.
 */
import type { SqlRow } from '../../../platform/database-connection';
import { type Instant, isoTime } from '../../model/values/creation';
import { areInState, markSent, OUTSTANDING, settleCommands } from '../queue/outbox-states';
import type { StoreHandle } from '../tables/handle';

/** One push to the server, written down before it is sent so that a retry sends the very same. */
export interface LoadDevelopmentSyncTransaction {
  accountId: string;
  /**
   * Chosen by the caller and looked up together with the account.
   */
  transactionId: string;
  /**
   * The text as prepared; a rejected push has "{}" here instead.
   */
  requestBodyJson: string;
  /** The commands that it carries. */
  outboxIds: readonly string[];
  state: 'pending' | 'confirmed' | 'rejected';
  createdAt: string;
  /** When it was confirmed or rejected. */
  confirmedAt: string | null;
  /**
   * Null while the push is pending, and afterwards if it was confirmed without a receipt.
   */
  receiptJson: string | null;
}

type PushedCommands = Pick<LoadDevelopmentSyncTransaction, 'transactionId' | 'outboxIds'>;

const LONGEST_ID = 200;
const MOST_COMMANDS = 500;

/**
 * Both the entry and its list of IDs are frozen, so a caller can't alter what a retry is compared
 * with.
 */
function syncTransactionRecord(row: SqlRow): LoadDevelopmentSyncTransaction {
  return Object.freeze({
    accountId: String(row.account_id),
    transactionId: String(row.transaction_id),
    requestBodyJson: String(row.request_body_json),
    outboxIds: Object.freeze(storedIds(String(row.outbox_ids_json))),
    state: row.state as LoadDevelopmentSyncTransaction['state'],
    createdAt: String(row.created_at),
    confirmedAt: row.confirmed_at as string | null,
    receiptJson: row.receipt_json as string | null,
  });
}

/**
 * Broken JSON and JSON of the wrong shape end in the same error. An empty list passes, since a
 * push may carry no commands.
 */
function storedIds(text: string): string[] {
  try {
    const ids: unknown = JSON.parse(text);
    if (Array.isArray(ids) && ids.every((id) => typeof id === 'string' && id.trim())) return ids;
  } catch {
    // What can't be read names no commands either.
  }
  throw new Error('Stored sync journal command IDs are invalid.');
}

function requireSyncTransactionId(given: string): string {
  const id = given.trim();
  if (!id || id.length > LONGEST_ID) throw new Error('A durable sync transaction ID is required.');
  return id;
}

/**
 * Duplicates are looked for after trimming: "a" and " a" give two IDs but a set of one, so the
 * list is refused. The trimmed IDs are what gets stored and compared.
 */
function syncTransactionIds(given: readonly string[]): string[] {
  const ids = given.map((id) => id.trim());
  if (ids.length > MOST_COMMANDS || ids.includes('') || new Set(ids).size < ids.length) {
    throw new Error('A sync transaction must capture zero to 500 unique outbox IDs.');
  }
  return ids;
}

/**
 * The order counts. Comparing JSON keeps the single ID "a,b" apart from the two IDs "a" and "b",
 * which a plain join would not.
 */
const isSameList = (a: readonly string[], b: readonly string[]): boolean =>
  JSON.stringify(a) === JSON.stringify(b);

/** The push of which nobody knows yet whether the server took it. There is one at most. */
export async function loadPendingSyncTransaction(
  handle: StoreHandle,
): Promise<LoadDevelopmentSyncTransaction | null> {
  const sql = "SELECT * FROM ld_sync_journal WHERE account_id = ? AND state = 'pending'";
  const row = await handle.first(sql, [handle.accountId]);
  return row && syncTransactionRecord(row);
}

/** A command of the last push that the server took. One that has lost any push since has lost this one, too. */
export async function lastConfirmedCommand(
  handle: StoreHandle,
): Promise<{ commandId: string; workspaceId: string } | null> {
  // From the end of the table: every other way reads the texts of all pushes.
  const row = await handle.first(
    `SELECT json_extract(request_body_json, '$.commands[0].commandId') AS command_id,
        json_extract(request_body_json, '$.commands[0].scope.workspaceId') AS workspace_id
      FROM ld_sync_journal NOT INDEXED WHERE account_id = ? AND state = 'confirmed' ORDER BY rowid DESC LIMIT 1`,
    [handle.accountId],
  );
  return row && { commandId: String(row.command_id), workspaceId: String(row.workspace_id) };
}

/**
 * Finds a push in any state, ended ones included. An ID that belongs to another account reads as
 * unknown.
 */
async function journalEntry(
  handle: StoreHandle,
  transactionId: string,
): Promise<LoadDevelopmentSyncTransaction | null> {
  const sql = 'SELECT * FROM ld_sync_journal WHERE account_id = ? AND transaction_id = ?';
  const row = await handle.first(sql, [handle.accountId, transactionId]);
  return row && syncTransactionRecord(row);
}

/** Writes a push down before it is sent. Done again it gives what stands there already. */
export async function prepareSyncTransactionIn(
  transaction: StoreHandle,
  push: PushedCommands & { requestBodyJson: string; createdAt?: Instant },
): Promise<LoadDevelopmentSyncTransaction> {
  const { accountId } = transaction;
  const { requestBodyJson } = push;
  const transactionId = requireSyncTransactionId(push.transactionId);
  if (!requestBodyJson.trim())
    throw new Error('A durable sync transaction requires immutable request bytes.');
  const outboxIds = syncTransactionIds(push.outboxIds);
  // The open push is looked up before the given ID, because it blocks any other. If it has the
  // same ID, this is a retry and goes on to the comparison below.
  const pending = await loadPendingSyncTransaction(transaction);
  if (pending && pending.transactionId !== transactionId) {
    throw new Error('Another durable sync transaction is still pending for this account.');
  }
  // This may be a push that has ended. It is then returned as it stands and nothing is marked as
  // sent, so the caller has to look at its state.
  const known = pending ?? (await journalEntry(transaction, transactionId));
  if (known) {
    // The body is compared as text, so the same JSON with other spacing is refused. A retry has to
    // pass the very string it passed before.
    if (known.requestBodyJson === requestBodyJson && isSameList(known.outboxIds, outboxIds)) return known;
    throw new Error(
      'A durable sync transaction ID cannot be reused with different request bytes or outbox IDs.',
    );
  }
  // Checked before the first write, so a list that has gone stale leaves neither a row nor marked
  // commands.
  if (!(await areInState(transaction, outboxIds, OUTSTANDING))) {
    throw new Error('A sync transaction can only capture active outbox IDs belonging to this account.');
  }
  const createdAt = isoTime(push.createdAt);
  await transaction.run(
    `INSERT INTO ld_sync_journal (account_id, transaction_id, request_body_json, outbox_ids_json, state, created_at)
      VALUES (?, ?, ?, ?, 'pending', ?)`,
    [accountId, transactionId, requestBodyJson, JSON.stringify(outboxIds), createdAt],
  );
  // Puts the commands in flight, the state that `endPush` demands of them when the answer comes.
  // They share the time of the journal row.
  await markSent(transaction, outboxIds, createdAt);
  // Read back from the table, so the first call gives the same values as a repeat. The row was
  // inserted just above in this transaction, so it is there.
  return (await journalEntry(transaction, transactionId))!;
}

/** How a push can end, and what is said when it can't. */
const ENDS = {
  confirmed: {
    blank: 'A verified sync receipt cannot be blank.',
    otherCommands: "Server receipts do not match this transaction's captured outbox IDs.",
    otherReceipt: 'A confirmed sync transaction cannot be assigned different receipt bytes.',
    endedOtherwise: 'Only a pending sync transaction can be confirmed.',
    changed: 'Captured outbox work changed before its server receipt could be confirmed.',
  },
  rejected: {
    blank: 'A proven sync rollback cannot have blank receipt bytes.',
    otherCommands: "Rollback proof does not match this transaction's captured outbox IDs.",
    otherReceipt: 'A rejected sync transaction cannot be assigned different rollback proof bytes.',
    endedOtherwise: 'Only a pending sync transaction can be rejected.',
    changed: 'Captured outbox work changed before its rollback could be recorded.',
  },
};

/** Notes what the server said of a push. Hearing the same again is harmless. */
async function endPush(
  transaction: StoreHandle,
  state: keyof typeof ENDS,
  push: PushedCommands & { receiptJson?: string; time?: Instant },
): Promise<void> {
  const refusals = ENDS[state];
  const transactionId = requireSyncTransactionId(push.transactionId);
  const outboxIds = syncTransactionIds(push.outboxIds);
  const { receiptJson } = push;
  // A receipt left out passes here, but one that is given has to say something.
  if (receiptJson?.trim() === '') throw new Error(refusals.blank);
  const entry = await journalEntry(transaction, transactionId);
  if (!entry) {
    throw new Error('This durable sync transaction does not belong to the authenticated account.');
  }
  // The answer has to name the same commands in the same order as the entry, otherwise it is taken
  // to be about something else.
  if (!isSameList(entry.outboxIds, outboxIds)) throw new Error(refusals.otherCommands);
  // Has to come before the test for pending, or a repeated answer would fail. It also returns
  // before any command is touched: if "push-1" was rejected and its commands are in flight with
  // "push-2", hearing the rejection again leaves them there.
  if (entry.state === state) {
    // Without a receipt a repeat agrees with whatever is stored. A receipt that arrives after the
    // push ended without one counts as different.
    if (receiptJson === undefined || receiptJson === entry.receiptJson) return;
    throw new Error(refusals.otherReceipt);
  }
  // What remains here has ended the other way, such as a confirmation for a push already rejected.
  if (entry.state !== 'pending') throw new Error(refusals.endedOtherwise);
  // One command that has left flight in the meantime stops the whole push from ending, so its
  // newer state isn't overwritten.
  if (!(await areInState(transaction, outboxIds, "state = 'in_flight'"))) throw new Error(refusals.changed);
  const time = isoTime(push.time);
  await settleCommands(
    transaction,
    outboxIds,
    state === 'confirmed'
      ? { state: 'delivered', time }
      : {
          state: 'failed',
          lastError: `Server proved atomic rollback for transaction ${transactionId}.`,
          time,
        },
  );
  // What was refused may be long, and goes under another name.
  const body = state === 'confirmed' ? entry.requestBodyJson : '{}';
  // With its body replaced by "{}", a rejected push no longer matches the text it was prepared
  // with. Preparing that text again under the old ID therefore fails, and the commands need a new
  // one.
  await transaction.run(
    `UPDATE ld_sync_journal SET state = ?, confirmed_at = ?, receipt_json = ?, request_body_json = ?
      WHERE account_id = ? AND transaction_id = ?`,
    [state, time, receiptJson ?? null, body, transaction.accountId, transactionId],
  );
}

/**
 * The receipt is optional here, while a rejection has to bring its proof.
 */
export const confirmSyncTransactionIn = (
  transaction: StoreHandle,
  push: PushedCommands & { receiptJson?: string; confirmedAt?: Instant },
) => endPush(transaction, 'confirmed', { ...push, time: push.confirmedAt });

/** The server proved that it took nothing of the push, so its commands may go again. */
export const rejectSyncTransactionIn = (
  transaction: StoreHandle,
  push: PushedCommands & { receiptJson: string; rejectedAt?: Instant },
) => endPush(transaction, 'rejected', { ...push, time: push.rejectedAt });
