import type { SqlRow } from '../../../platform/database-connection';
import { nowIso } from '../../../shared/times';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { StoreHandle } from '../tables/handle';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import type { ConflictingVersions } from './conflict-error';
import type { Payload } from './server-versions';

// A record that was changed here and elsewhere: the owner chooses one version, and the other one stays on record.

export interface LoadDevelopmentSyncConflict extends ConflictingVersions {
  status: 'unresolved' | 'resolved_keep_local' | 'resolved_accept_remote';
  /** The command that tells the server of the choice, unless it holds that version as its newest. */
  resolutionCommandId: string | null;
  detectedAt: string;
  resolvedAt: string | null;
}

function syncConflictRecord(row: SqlRow): LoadDevelopmentSyncConflict {
  const localPayload: Payload = JSON.parse(String(row.local_payload_json));
  const remotePayload: Payload = JSON.parse(String(row.remote_payload_json));
  return Object.freeze({
    conflictId: String(row.id),
    accountId: String(row.account_id),
    entityType: row.entity_type as LoadDevelopmentSyncConflict['entityType'],
    entityId: String(row.entity_id),
    localFingerprint: String(row.local_fingerprint),
    remoteFingerprint: String(row.remote_fingerprint),
    localPayload: Object.freeze(localPayload),
    remotePayload: Object.freeze(remotePayload),
    differences: describeLoadDevelopmentConflictDifferences(localPayload, remotePayload),
    pendingCommandIds: Object.freeze(JSON.parse(String(row.pending_command_ids_json))),
    status: row.status as LoadDevelopmentSyncConflict['status'],
    resolutionCommandId: row.resolution_command_id as string | null,
    detectedAt: String(row.detected_at),
    resolvedAt: row.resolved_at as string | null,
  });
}

/** Those that the owner still has to settle, or all, the newest first. */
export async function listSyncConflicts(
  handle: StoreHandle,
  { includeResolved = false } = {},
): Promise<readonly LoadDevelopmentSyncConflict[]> {
  const rows = await handle.all(
    `SELECT * FROM ld_sync_conflicts WHERE account_id = ? AND (? OR status = 'unresolved')
      ORDER BY detected_at DESC, rowid DESC`,
    [handle.accountId, Number(includeResolved)],
  );
  return Object.freeze(rows.map(syncConflictRecord));
}

export async function storedConflict(
  handle: StoreHandle,
  id: string,
): Promise<LoadDevelopmentSyncConflict | null> {
  const sql = 'SELECT * FROM ld_sync_conflicts WHERE id = ? AND account_id = ?';
  const row = await handle.first(sql, [id, handle.accountId]);
  return row && syncConflictRecord(row);
}

/**
 * Keeps both versions until the owner chooses. Met again, the conflict stays as it was found first, but for the commands:
 * the owner is shown those of today, and a choice must fit what was shown. If the server's version was chosen then, the
 * record has changed back since, and there is a new choice to make.
 */
export async function noteConflictIn(transaction: StoreHandle, versions: ConflictingVersions): Promise<void> {
  await transaction.run(
    `INSERT INTO ld_sync_conflicts (
      id, account_id, entity_type, entity_id, local_fingerprint, remote_fingerprint,
      local_payload_json, remote_payload_json, pending_command_ids_json, status, detected_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, 'unresolved', ?)
    ON CONFLICT DO UPDATE SET
      pending_command_ids_json = excluded.pending_command_ids_json, status = 'unresolved', resolved_at = NULL`,
    [
      versions.conflictId,
      versions.accountId,
      versions.entityType,
      versions.entityId,
      versions.localFingerprint,
      versions.remoteFingerprint,
      canonicalDevelopmentJson(versions.localPayload),
      canonicalDevelopmentJson(versions.remotePayload),
      canonicalDevelopmentJson(versions.pendingCommandIds),
      nowIso(),
    ],
  );
}

/** Whether the owner has kept the phone's version against this very one of the server. */
export async function wasKept(handle: StoreHandle, conflictId: string): Promise<boolean> {
  return (await storedConflict(handle, conflictId))?.status === 'resolved_keep_local';
}

/** Whether there was ever a choice to make about this version of the server, and the owner hasn't kept the phone's. */
export async function wasContested(
  handle: StoreHandle,
  entityType: string,
  entityId: string,
  remoteFingerprint: string,
): Promise<boolean> {
  const conflict = await handle.first(
    `SELECT 1 FROM ld_sync_conflicts WHERE account_id = ? AND entity_type = ? AND entity_id = ?
      AND remote_fingerprint = ? AND status <> 'resolved_keep_local'`,
    [handle.accountId, entityType, entityId, remoteFingerprint],
  );
  return conflict !== null;
}

const OPEN_ABOUT = "account_id = ? AND entity_type = ? AND entity_id = ? AND status = 'unresolved'";

/** Whether the owner still has to choose between the phone's version and one of the server; or this one, if it is given. */
export async function awaitsChoice(
  handle: StoreHandle,
  entityType: string,
  entityId: string,
  remoteFingerprint: string | null = null,
): Promise<boolean> {
  const open = await handle.first(
    `SELECT 1 FROM ld_sync_conflicts WHERE ${OPEN_ABOUT} AND remote_fingerprint = coalesce(?, remote_fingerprint)`,
    [handle.accountId, entityType, entityId, remoteFingerprint],
  );
  return open !== null;
}

/**
 * Ends all that was open about a record, but for versions that the server has shown after this command: each may say
 * something else.
 */
export async function settleConflictsIn(
  transaction: StoreHandle,
  { entityType, entityId, status, resolutionCommandId, resolvedAt }: Settlement,
  commandId: string | null = null,
): Promise<void> {
  await transaction.run(
    `UPDATE ld_sync_conflicts SET status = ?, resolution_command_id = ?, resolved_at = ?
      WHERE ${OPEN_ABOUT} AND remote_fingerprint NOT IN (
        SELECT later.snapshot_fingerprint FROM ld_canonical_projection_receipts AS shown
          JOIN ld_canonical_projection_receipts AS later ON later.account_id = shown.account_id
            AND later.entity_type = shown.entity_type AND later.entity_id = shown.entity_id
            AND later.rowid > shown.rowid
          WHERE shown.account_id = ld_sync_conflicts.account_id AND shown.command_id = ?)`,
    [status, resolutionCommandId, resolvedAt, transaction.accountId, entityType, entityId, commandId],
  );
}

type Settlement = Pick<
  LoadDevelopmentSyncConflict,
  'entityType' | 'entityId' | 'status' | 'resolutionCommandId' | 'resolvedAt'
>;
