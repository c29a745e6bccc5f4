import { textOf } from '../../../shared/stored-values';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/fingerprint';
import type { StoreHandle } from '../handle';
import { outstandingIds } from '../outbox-states';
import { COLLECTIONS, RECORD_KINDS, type RecordIn } from '../record-kinds';
import { keyOf, storedRecord } from '../record-rows';
import { saveRecordIn } from '../saves';
import { assertOwner } from '../write-rules';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import { type ConflictingVersions, LoadDevelopmentSyncConflictError } from './conflict-error';
import { noteConflictIn, wasKept } from './conflicts';
import {
  CANONICAL_UUID,
  type CanonicalProjectionReceipt,
  isCanonicalScopeEnrichmentEcho,
  MUTABLE_PROJECTIONS,
  type MutableProjectionType,
  type Payload,
} from './server-versions';

const PULLED = { enqueueOutbox: false };

export interface RemoteProjectionMetadata {
  /** The command of the server's history that holds the record. */
  canonicalCommandId?: string | null;
}

export interface RemoteProjectionResult {
  /** "identical" when the phone holds the record already, or a later version of it. */
  outcome: 'applied' | 'identical';
  entityType: string;
  entityId: string;
  /** Of the version that the phone holds now. */
  fingerprint: string;
}

/**
 * Takes over a record that the server sends. It isn't sent back, and it never replaces another version of a workspace,
 * plan or run: then the result is the conflict, to be thrown once the transaction has kept it.
 */
export async function applyRemoteProjectionIn(
  transaction: StoreHandle,
  entityType: string,
  value: Payload,
  metadata: RemoteProjectionMetadata = {},
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  if (isMutable(entityType)) return applyMutable(transaction, entityType, value, metadata);
  const name = COLLECTIONS.find(
    (kind) =>
      RECORD_KINDS[kind].pulledAs === entityType &&
      // The server has one word for evidence and for the projection of a run's.
      (kind !== 'evidence' || !Array.isArray(value.events)),
  );
  if (!name) throw new Error(`Unsupported remote Load Development projection ${entityType}.`);
  const record = value as unknown as RecordIn<typeof name>;
  const isNews = await saveRecordIn(transaction, name, record, PULLED);
  return {
    // What never changes counts as applied even if it was held already.
    outcome: isNews || !RECORD_KINDS[name].changes ? 'applied' : 'identical',
    entityType,
    entityId: keyOf(name, record).trim(),
    fingerprint: developmentFingerprint(value),
  };
}

const isMutable = (entityType: string): entityType is MutableProjectionType =>
  Object.hasOwn(MUTABLE_PROJECTIONS, entityType);

async function applyMutable(
  transaction: StoreHandle,
  entityType: MutableProjectionType,
  value: Payload,
  { canonicalCommandId }: RemoteProjectionMetadata,
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  const { accountId } = transaction;
  const name = MUTABLE_PROJECTIONS[entityType];
  const record = value as unknown as RecordIn<typeof name>;
  assertOwner(accountId, record, 'Remote Load Development projection');
  const entityId = textOf(value.id).trim();
  if (!entityId) throw new Error(`Remote ${entityType} projection omitted its entity ID.`);
  const payload = canonicalDevelopmentJson(value);
  const remoteFingerprint = developmentFingerprint(value);
  const found = await storedRecord(transaction, name, entityId);
  // The save refuses an id that another account of this phone holds.
  const stored = found?.record.accountId === accountId ? found : null;
  const result = (outcome: RemoteProjectionResult['outcome'], fingerprint: string) => ({
    outcome,
    entityType,
    entityId,
    fingerprint,
  });

  const remote = { entityType, entityId, snapshotFingerprint: remoteFingerprint };
  if (canonicalCommandId != null && (await wasRestored(transaction, canonicalCommandId, remote))) {
    return result('identical', stored ? developmentFingerprint(stored.record) : remoteFingerprint);
  }
  if (stored?.payload === payload) return result('identical', remoteFingerprint);
  if (!stored) {
    await saveRecordIn(transaction, name, record, PULLED);
    return result('applied', remoteFingerprint);
  }

  const localPayload = stored.record as unknown as Payload;
  const localFingerprint = developmentFingerprint(localPayload);
  const pair = { accountId, entityType, entityId, localFingerprint, remoteFingerprint };
  const conflictId = developmentFingerprint(pair);
  const { entityType: commandedAs } = RECORD_KINDS[name].command;
  if (
    isCanonicalScopeEnrichmentEcho(entityType, localPayload, value) ||
    (await wasSent(transaction, commandedAs, entityId, payload)) ||
    (await wasKept(transaction, conflictId))
  ) {
    return result('identical', localFingerprint);
  }
  const versions: ConflictingVersions = {
    conflictId,
    ...pair,
    localPayload,
    remotePayload: value,
    differences: describeLoadDevelopmentConflictDifferences(localPayload, value),
    pendingCommandIds: await outstandingIds(transaction, commandedAs, entityId),
  };
  await noteConflictIn(transaction, versions);
  return new LoadDevelopmentSyncConflictError(versions);
}

/** Whether the server shows a version that this phone sent or is about to send. */
async function wasSent(
  transaction: StoreHandle,
  entityType: string,
  entityId: string,
  payload: string,
): Promise<boolean> {
  const command = await transaction.first(
    `SELECT 1 FROM ld_outbox WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND payload_json = ?
      AND state <> 'superseded'`,
    [transaction.accountId, entityType, entityId, payload],
  );
  return command !== null;
}

/** Whether the command is part of the history from which this phone was restored. */
async function wasRestored(
  transaction: StoreHandle,
  givenId: string,
  remote: Pick<CanonicalProjectionReceipt, 'entityType' | 'entityId' | 'snapshotFingerprint'>,
): Promise<boolean> {
  const commandId = givenId.trim().toLowerCase();
  if (!CANONICAL_UUID.test(commandId)) {
    throw new Error('Remote Load Development projection command ID is invalid.');
  }
  const receipt = await transaction.first(
    `SELECT entity_type, entity_id, snapshot_fingerprint FROM ld_canonical_projection_receipts
      WHERE account_id = ? AND command_id = ?`,
    [transaction.accountId, commandId],
  );
  if (!receipt) return false;
  if (
    receipt.entity_type !== remote.entityType ||
    receipt.entity_id !== remote.entityId ||
    receipt.snapshot_fingerprint !== remote.snapshotFingerprint
  ) {
    throw new Error(
      'Remote Load Development projection does not match its imported canonical command receipt.',
    );
  }
  return true;
}
