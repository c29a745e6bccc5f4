import type { SqlRow } from '../../platform/database-connection';

/** One push to the server, written down before it is sent so that a retry sends the very same. */
export interface LoadDevelopmentSyncTransaction {
  accountId: string;
  transactionId: string;
  requestBodyJson: string;
  /** The commands that it carries. */
  outboxIds: readonly string[];
  state: 'pending' | 'confirmed' | 'rejected';
  createdAt: string;
  /** When it was confirmed or rejected. */
  confirmedAt: string | null;
  receiptJson: string | null;
}

export function syncTransactionRecord(row: SqlRow): LoadDevelopmentSyncTransaction {
  return Object.freeze({
    accountId: String(row.account_id),
    transactionId: String(row.transaction_id),
    requestBodyJson: String(row.request_body_json),
    outboxIds: Object.freeze(commandIds(String(row.outbox_ids_json))),
    state: row.state as LoadDevelopmentSyncTransaction['state'],
    createdAt: String(row.created_at),
    confirmedAt: row.confirmed_at as string | null,
    receiptJson: row.receipt_json as string | null,
  });
}

function commandIds(text: string): string[] {
  try {
    const ids: unknown = JSON.parse(text);
    if (Array.isArray(ids) && ids.every((id) => typeof id === 'string' && id.trim())) return ids;
  } catch {
    // What can't be read names no commands either.
  }
  throw new Error('Stored sync journal command IDs are invalid.');
}
