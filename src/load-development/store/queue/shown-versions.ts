import { nowIso } from '../../../shared/times';
import { RECORD_KINDS } from '../../kinds/kinds';
import type { Collection } from '../../model/records/snapshot';
import type { StoreHandle } from '../tables/handle';

// Two phones' changes of a record can only be told apart by the version that both began with: the one that the server showed
// last. It stays in the queue as a command that the server has heard, which it is, though another phone sent it.

const shownRecord = ({ accountId }: StoreHandle, name: Collection, id: string) => [
  accountId,
  RECORD_KINDS[name].pulledAs,
  id,
];

/**
 * Remembers the version that the server showed with this command, or last, for the phone's next one builds on it. While the
 * owner still has to choose, it doesn't.
 */
export async function keepShownVersion(
  transaction: StoreHandle,
  name: Collection,
  id: string,
  payload: string,
  commandId: string | null = null,
): Promise<void> {
  const time = nowIso();
  await transaction.run(
    `INSERT OR IGNORE INTO ld_outbox
      (id, account_id, entity_type, entity_id, operation, payload_json, state, created_at, updated_at)
      SELECT command_id, account_id, ?, entity_id, 'shown', ?, 'delivered', ?, ?
        FROM (SELECT * FROM ld_canonical_projection_receipts
          WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND command_id = coalesce(?, command_id)
          ORDER BY rowid DESC LIMIT 1) AS shown
        WHERE NOT EXISTS (SELECT 1 FROM ld_sync_conflicts AS open
          WHERE open.account_id = shown.account_id AND open.entity_type = shown.entity_type
            AND open.entity_id = shown.entity_id AND open.status = 'unresolved'
            AND (? IS NULL OR open.remote_fingerprint = shown.snapshot_fingerprint))`,
    [
      ...[RECORD_KINDS[name].command.entityType, payload, time, time],
      ...[...shownRecord(transaction, name, id), commandId, commandId],
    ],
  );
}

/** What the phone's version of a record was made of. */
interface Earlier {
  /**
   * The last one first: the one that the server showed last before this command and before all that the owner still has to
   * choose about, or all that may be left there if the server has lost that. None when it never showed any, or the phone hasn't
   * built on it.
   */
  payloads: string[];
  /** Whether the server has lost it, and nobody knows what others have built on. */
  isLost: boolean;
}

export async function earlierVersions(
  handle: StoreHandle,
  name: Collection,
  id: string,
  commandId: string | null,
): Promise<Earlier> {
  const shown = await handle.first(
    `SELECT state, payload_json FROM ld_canonical_projection_receipts AS receipt
      JOIN ld_outbox AS version ON version.id = receipt.command_id
      WHERE receipt.account_id = ? AND receipt.entity_type = ? AND receipt.entity_id = ? AND NOT EXISTS (
        SELECT 1 FROM ld_canonical_projection_receipts AS met
          WHERE met.account_id = receipt.account_id AND met.entity_type = receipt.entity_type
            AND met.entity_id = receipt.entity_id AND met.rowid <= receipt.rowid
            AND (met.command_id = ? OR met.snapshot_fingerprint IN (
              SELECT remote_fingerprint FROM ld_sync_conflicts
                WHERE account_id = met.account_id AND entity_type = met.entity_type AND entity_id = met.entity_id
                  AND status = 'unresolved')))
      ORDER BY receipt.rowid DESC LIMIT 1`,
    [...shownRecord(handle, name, id), commandId],
  );
  if (!shown) return { payloads: [], isLost: false };
  if (shown.state !== 'superseded') return { payloads: [String(shown.payload_json)], isLost: false };
  return { payloads: await payloadsOf(handle, name, id, 'TRUE'), isLost: true };
}

/**
 * The phone's own versions of which the server has taken none, nor any later one. What the owner gave up for the server's is
 * no longer the phone's.
 */
export const untoldPayloads = (handle: StoreHandle, name: Collection, id: string) =>
  payloadsOf(
    handle,
    name,
    id,
    `operation <> 'shown' AND NOT EXISTS (SELECT 1 FROM ld_outbox
        WHERE account_id = version.account_id AND entity_type = version.entity_type AND entity_id = version.entity_id
          AND operation <> 'shown' AND state = 'delivered' AND rowid >= version.rowid)
      AND NOT EXISTS (SELECT 1 FROM ld_sync_conflicts AS choice, json_each(choice.pending_command_ids_json) AS withdrawn
        WHERE choice.account_id = version.account_id AND choice.entity_id = version.entity_id
          AND choice.status = 'resolved_accept_remote' AND withdrawn.value = version.id)`,
  );

/** What the server has shown of the record, or taken from here. */
export const toldPayloads = (handle: StoreHandle, name: Collection, id: string) =>
  payloadsOf(handle, name, id, "state = 'delivered'");

async function payloadsOf(
  handle: StoreHandle,
  name: Collection,
  id: string,
  condition: string,
): Promise<string[]> {
  const rows = await handle.all(
    `SELECT payload_json FROM ld_outbox AS version
      WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND ${condition} ORDER BY rowid DESC`,
    [handle.accountId, RECORD_KINDS[name].command.entityType, id],
  );
  return rows.map(({ payload_json }) => String(payload_json));
}
