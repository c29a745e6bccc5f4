import { textOf } from '../../../shared/stored-values';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { portableRecordJson } from '../../kinds/portable-content';
import { keyOf } from '../../kinds/record-members';
import type { RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { outstandingIds } from '../queue/outbox-states';
import { saveRecordIn } from '../saves/saves';
import { assertOwner } from '../saves/write-rules';
import { PULLED, type StoreHandle } from '../tables/handle';
import { type RecordRow, storedRecord } from '../tables/record-rows';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import { type ConflictingVersions, LoadDevelopmentSyncConflictError } from './conflict-error';
import { awaitsChoice, noteConflictIn, wasKept } from './conflicts';
import { hasReceipt, insertReceipts, pulledCommandId } from './receipts';
import {
  type ContestedKind,
  contestedKind,
  isCanonicalScopeEnrichmentEcho,
  type Payload,
  withOwnShots,
} from './server-versions';

// The server's version of a record is a "remote projection" in the names that others call. Everywhere else a projection is
// what was imported for one run.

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
  const contested = contestedKind(entityType);
  if (contested) return applyContested(transaction, contested, entityType, value, metadata);
  const name = COLLECTIONS.find((kind) => {
    const { pulledAs, isPulled } = RECORD_KINDS[kind];
    return pulledAs === entityType && (!isPulled || isPulled(value));
  });
  if (!name) throw new Error(`Unsupported remote Load Development projection ${entityType}.`);
  const record = value as unknown as RecordIn<typeof name>;
  const isNews = await saveRecordIn(transaction, name, record, PULLED);
  return {
    // What never changes counts as applied even if it was held already.
    outcome: isNews || !RECORD_KINDS[name].versions ? 'applied' : 'identical',
    entityType,
    entityId: keyOf(name, record).trim(),
    fingerprint: developmentFingerprint(value),
  };
}

/**
 * A command that was seen once says nothing new: the server shows it again until a whole sync has succeeded, and an older
 * version must not become a conflict with what followed it here. Only a conflict that it led to stays until it is settled.
 */
async function applyContested(
  transaction: StoreHandle,
  name: ContestedKind,
  entityType: string,
  value: Payload,
  { canonicalCommandId }: RemoteProjectionMetadata,
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  const { accountId } = transaction;
  assertOwner(accountId, value as unknown as RecordIn<typeof name>, 'Remote Load Development projection');
  const entityId = textOf(value.id).trim();
  if (!entityId) throw new Error(`Remote ${entityType} projection omitted its entity ID.`);
  const found = await storedRecord(transaction, name, entityId);
  const pulled: PulledVersion = {
    name,
    entityType,
    entityId,
    value,
    fingerprint: developmentFingerprint(value),
    commandId: canonicalCommandId == null ? null : pulledCommandId(canonicalCommandId),
    // The save refuses an id that another account of this phone holds.
    stored: found?.record.accountId === accountId ? found : null,
  };
  const { commandId, fingerprint, stored } = pulled;
  const receipt = commandId && {
    accountId,
    commandId,
    entityType,
    entityId,
    snapshotFingerprint: fingerprint,
  };
  const wasSeen = receipt && (await hasReceipt(transaction, receipt));
  if (wasSeen && !(await awaitsChoice(transaction, receipt))) {
    const held = stored ? developmentFingerprint(stored.record) : fingerprint;
    return { outcome: 'identical', entityType, entityId, fingerprint: held };
  }
  const result = await meetVersion(transaction, pulled);
  if (receipt && !wasSeen) await insertReceipts(transaction, [receipt]);
  return result;
}

interface PulledVersion {
  name: ContestedKind;
  entityType: string;
  entityId: string;
  value: Payload;
  fingerprint: string;
  commandId: string | null;
  /** The phone's own version. */
  stored: RecordRow<RecordIn<ContestedKind>> | null;
}

async function meetVersion(
  transaction: StoreHandle,
  pulled: PulledVersion,
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  const { accountId } = transaction;
  const { name, entityType, entityId, value, fingerprint: remoteFingerprint, stored } = pulled;
  type Version = RecordIn<typeof name>;
  if (!stored) {
    await saveRecordIn(transaction, name, value as unknown as Version, PULLED);
    return { outcome: 'applied', entityType, entityId, fingerprint: remoteFingerprint };
  }
  const remote = (await withOwnShots(transaction, name, value)) as unknown as Version;
  const localPayload = stored.record as unknown as Payload;
  const localFingerprint = developmentFingerprint(localPayload);
  const pair = { accountId, entityType, entityId, localFingerprint, remoteFingerprint };
  const conflictId = developmentFingerprint(pair);
  if (
    portableRecordJson(name, stored.record) === portableRecordJson(name, remote) ||
    isCanonicalScopeEnrichmentEcho(entityType, localPayload, value) ||
    (await wasSent(transaction, pulled)) ||
    (await wasKept(transaction, conflictId))
  ) {
    return { outcome: 'identical', entityType, entityId, fingerprint: localFingerprint };
  }
  const versions: ConflictingVersions = {
    conflictId,
    ...pair,
    localPayload,
    remotePayload: value,
    differences: describeLoadDevelopmentConflictDifferences(localPayload, value),
    pendingCommandIds: await outstandingIds(transaction, RECORD_KINDS[name].command.entityType, entityId),
  };
  await noteConflictIn(transaction, versions);
  return new LoadDevelopmentSyncConflictError(versions);
}

/**
 * Whether the server shows a version that this phone sent or is about to send. Another phone whose owner went back to
 * that version sends it under a command of its own.
 */
async function wasSent(
  transaction: StoreHandle,
  { name, entityId, value, commandId }: PulledVersion,
): Promise<boolean> {
  const { command } = RECORD_KINDS[name];
  const sent = await transaction.first(
    `SELECT 1 FROM ld_outbox WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND payload_json = ?
      AND id = coalesce(?, id) AND state <> 'superseded'`,
    [transaction.accountId, command.entityType, entityId, canonicalDevelopmentJson(value), commandId],
  );
  return sent !== null;
}
