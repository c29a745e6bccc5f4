import type { SqlRow } from '../../../platform/database-connection';
import { textOf } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/fingerprint';
import type { StoreHandle } from '../handle';
import { queueCommand } from '../outbox';
import { outstandingIds, settleCommands } from '../outbox-states';
import { RECORD_KINDS, type RecordIn } from '../record-kinds';
import { changeRecord, storedRecord } from '../record-rows';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import type { ConflictingVersions } from './conflict-error';
import type { CanonicalProjectionReceipt } from './projection-receipts';
import {
  assertMutableConflictIdentity,
  MUTABLE_PROJECTIONS,
  type Payload,
  withOwnShots,
} from './server-versions';
import { loadPendingSyncTransaction } from './sync-journal';

// A record that was changed here and elsewhere: the owner chooses one version, and the other one stays on record.

export interface LoadDevelopmentSyncConflict extends ConflictingVersions {
  status: 'unresolved' | 'resolved_keep_local' | 'resolved_accept_remote';
  /** The command that tells the server of the phone's version, when that was chosen. */
  resolutionCommandId: string | null;
  detectedAt: string;
  resolvedAt: string | null;
}

/** What the owner chose, and the versions that were compared. */
export interface LoadDevelopmentConflictResolutionRequest
  extends Pick<ConflictingVersions, 'conflictId' | 'accountId' | 'entityType' | 'entityId'> {
  expectedLocalFingerprint: string;
  expectedRemoteFingerprint: string;
  choice: 'keep_local' | 'accept_remote';
}

type MutableRecord = RecordIn<(typeof MUTABLE_PROJECTIONS)[ConflictingVersions['entityType']]>;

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

/** The open conflicts with one version of the server: the phone's may have changed while the owner was asked. */
const OPEN_ABOUT =
  "account_id = ? AND entity_type = ? AND entity_id = ? AND remote_fingerprint = ? AND status = 'unresolved'";

async function storedConflict(handle: StoreHandle, id: string): Promise<SqlRow | null> {
  const sql = 'SELECT * FROM ld_sync_conflicts WHERE id = ? AND account_id = ?';
  return handle.first(sql, [id, handle.accountId]);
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

/** Whether the owner still has to choose between this version of the server and one of the phone. */
export async function awaitsChoice(
  handle: StoreHandle,
  { entityType, entityId, snapshotFingerprint }: CanonicalProjectionReceipt,
): Promise<boolean> {
  const open = await handle.first(`SELECT 1 FROM ld_sync_conflicts WHERE ${OPEN_ABOUT}`, [
    handle.accountId,
    entityType,
    entityId,
    snapshotFingerprint,
  ]);
  return open !== null;
}

/** Does what the owner chose, unless something has changed since the versions were shown. */
export async function resolveSyncConflictIn(
  transaction: StoreHandle,
  request: LoadDevelopmentConflictResolutionRequest,
): Promise<LoadDevelopmentSyncConflict> {
  const { conflictId, choice } = request;
  if (request.accountId !== transaction.accountId) {
    throw new Error('Conflict resolution cannot cross an account boundary.');
  }
  const row = await storedConflict(transaction, conflictId);
  if (!row) throw new Error('This sync conflict does not exist for the authenticated owner.');
  const conflict = syncConflictRecord(row);
  const { entityType, entityId, localFingerprint, remoteFingerprint } = conflict;
  if (
    request.entityType !== entityType ||
    request.entityId !== entityId ||
    request.expectedLocalFingerprint !== localFingerprint ||
    request.expectedRemoteFingerprint !== remoteFingerprint
  ) {
    throw new Error('This conflict resolution is stale or targets a different record.');
  }
  const isKept = choice === 'keep_local';
  const status = isKept ? 'resolved_keep_local' : 'resolved_accept_remote';
  if (conflict.status === status) return conflict;
  if (conflict.status !== 'unresolved') {
    throw new Error('This conflict was already resolved with a different choice.');
  }
  await assertUnchanged(transaction, conflict);

  const resolvedAt = nowIso();
  await settleCommands(transaction, conflict.pendingCommandIds, {
    state: 'superseded',
    lastError: `Retained after explicit ${choice} resolution of conflict ${conflictId}.`,
    time: resolvedAt,
  });
  const name = MUTABLE_PROJECTIONS[entityType];
  let resolutionCommandId: string | null = null;
  if (isKept) {
    const record = conflict.localPayload as unknown as MutableRecord;
    resolutionCommandId = await queueCommand(transaction, name, record, String(row.local_payload_json), {
      isNew: !RECORD_KINDS[name].command.change,
      savedAt: resolvedAt,
    });
  } else {
    const payload = await withOwnShots(transaction, entityType, conflict.remotePayload);
    const record = withColumns(payload, resolvedAt);
    await changeRecord(transaction, name, record, canonicalDevelopmentJson(payload));
  }
  await transaction.run(
    `UPDATE ld_sync_conflicts SET status = ?, resolution_command_id = ?, resolved_at = ? WHERE ${OPEN_ABOUT}`,
    [status, resolutionCommandId, resolvedAt, conflict.accountId, entityType, entityId, remoteFingerprint],
  );
  return Object.freeze({ ...conflict, status, resolutionCommandId, resolvedAt });
}

/** What the columns repeat must be there, even if the server's version lacks it. */
const withColumns = (payload: Payload, updatedAt: string) =>
  ({
    ...payload,
    activeRevisionId: textOf(payload.activeRevisionId),
    status: textOf(payload.status),
    updatedAt: textOf(payload.updatedAt) || updatedAt,
  }) as unknown as MutableRecord;

async function assertUnchanged(
  transaction: StoreHandle,
  conflict: LoadDevelopmentSyncConflict,
): Promise<void> {
  const { accountId, entityType, entityId, localPayload, remotePayload, pendingCommandIds } = conflict;
  const name = MUTABLE_PROJECTIONS[entityType];
  const current = (await storedRecord(transaction, name, entityId))?.record;
  if (current?.accountId !== accountId || developmentFingerprint(current) !== conflict.localFingerprint) {
    throw new Error(
      'The local record changed after this conflict was shown; review the current versions again.',
    );
  }
  if (
    developmentFingerprint(localPayload) !== conflict.localFingerprint ||
    developmentFingerprint(remotePayload) !== conflict.remoteFingerprint
  ) {
    throw new Error('Stored conflict recovery payloads failed their integrity preconditions.');
  }
  assertMutableConflictIdentity(entityType, accountId, entityId, localPayload, remotePayload);
  const outstanding = await outstandingIds(transaction, RECORD_KINDS[name].command.entityType, entityId);
  if (outstanding.join() !== pendingCommandIds.join()) {
    throw new Error(
      'Pending sync work changed after this conflict was shown; review the current versions again.',
    );
  }
  // The server may be taking them at this moment. Withdrawn, they could never be settled, and no other push could begin.
  const push = await loadPendingSyncTransaction(transaction);
  if (push?.outboxIds.some((id) => outstanding.includes(id))) {
    throw new Error('This record is on its way to the server; let that sync finish, then choose again.');
  }
}
