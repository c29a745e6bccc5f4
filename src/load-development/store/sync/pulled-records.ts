import { textOf } from '../../../shared/stored-values';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { damageText, isWhole, keyOf } from '../../kinds/record-members';
import type { RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { outstandingIds } from '../queue/outbox-states';
import { keepShownVersion } from '../queue/shown-versions';
import { saveRecordIn } from '../saves/saves';
import { assertOwner } from '../saves/write-rules';
import { PULLED, type StoreHandle } from '../tables/handle';
import { storedRecord } from '../tables/record-rows';
import { LoadDevelopmentSyncConflictError } from './conflict-error';
import { awaitsChoice } from './conflicts';
import { meetVersion } from './meet-version';
import type { ShownVersion } from './overtaken-versions';
import {
  disownWithdrawnIn,
  hasReceipt,
  insertReceipts,
  noteShownCommandsIn,
  pulledCommandId,
  replaceReceipt,
} from './receipts';
import { type ContestedKind, contestedKind, type Payload, saySame, type Version } from './server-versions';

// The server's version of a record is a "remote projection" in the names that others call. Everywhere else a projection is
// what was imported for one run.

export interface RemoteProjectionMetadata {
  /** The command of the server's history that holds the record. */
  canonicalCommandId?: string | null;
  /** The server is told of the record for the first time, or once more after it had lost it. */
  isFirstTold?: boolean;
  /** The server may have lost the command, and got it again with what the record said later. */
  isReadAnew?: boolean;
  /** What the server shows of the record before it, and this phone needn't meet. */
  overtaken?: readonly ShownVersion[];
}

export interface RemoteProjectionResult {
  /** "identical" when the phone holds the record already, or a later version of it. */
  outcome: 'applied' | 'identical';
  entityType: string;
  entityId: string;
  /** Of the version that the phone holds now. Hashing takes a phone long, so it waits until somebody asks. */
  readonly fingerprint: string;
}

const resultOf = (
  outcome: RemoteProjectionResult['outcome'],
  { entityType, entityId }: Pick<RemoteProjectionResult, 'entityType' | 'entityId'>,
  held: unknown,
): RemoteProjectionResult => ({
  outcome,
  entityType,
  entityId,
  get fingerprint() {
    return developmentFingerprint(held);
  },
});

/**
 * Takes over a record that the server sends. It isn't sent back, and it never replaces what was changed here: then the
 * result is the conflict, to be thrown once the transaction has kept it.
 */
export async function applyRemoteProjectionIn(
  transaction: StoreHandle,
  entityType: string,
  value: Payload,
  metadata: RemoteProjectionMetadata = {},
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  const name = COLLECTIONS.find((kind) => {
    const { pulledAs, isPulled } = RECORD_KINDS[kind];
    return pulledAs === entityType && (!isPulled || isPulled(value));
  });
  if (!name) throw new Error(`Unsupported remote Load Development projection ${entityType}.`);
  const record = value as unknown as RecordIn<typeof name>;
  const pulled = { entityType, entityId: keyOf(name, record).trim() };
  const commandId = textOf(metadata.canonicalCommandId).trim().toLowerCase();
  const contested = contestedKind(entityType);
  if (contested) await disownWithdrawnIn(transaction, commandId);
  if (await noteShownCommandsIn(transaction, [commandId])) {
    const stored = await storedRecord(transaction, name, pulled.entityId);
    return resultOf('identical', pulled, stored?.record ?? value);
  }
  if (!isWhole(name, value)) throw new Error(damageText(name, value, 'on the server'));
  if (contested) return applyContested(transaction, contested, entityType, value, metadata);
  const isNews = await saveRecordIn(transaction, name, record, PULLED);
  // What never changes counts as applied even if it was held already.
  return resultOf(isNews || !RECORD_KINDS[name].versions ? 'applied' : 'identical', pulled, value);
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
  { canonicalCommandId, isFirstTold = false, isReadAnew = false, overtaken = [] }: RemoteProjectionMetadata,
): Promise<RemoteProjectionResult | LoadDevelopmentSyncConflictError> {
  const { accountId } = transaction;
  const remote = value as unknown as Version;
  assertOwner(accountId, remote, 'Remote Load Development projection');
  const entityId = textOf(value.id).trim();
  if (!entityId) throw new Error(`Remote ${entityType} projection omitted its entity ID.`);
  const commandId = canonicalCommandId == null ? null : pulledCommandId(canonicalCommandId);
  const fingerprint = developmentFingerprint(value);
  const told = { isFirstTold, isReadAnew, overtaken };
  const pulled = { name, entityType, entityId, value, fingerprint, commandId, ...told };
  const found = await storedRecord(transaction, name, entityId);
  // The save refuses an id that another account of this phone holds.
  const stored = found?.record.accountId === accountId ? found : null;
  const receiptOf = (id: string, snapshotFingerprint: string) => ({
    ...{ accountId, commandId: id, entityType, entityId },
    snapshotFingerprint,
  });
  const receipt = commandId && receiptOf(commandId, fingerprint);
  const wasSeen = receipt && (await hasReceipt(transaction, receipt, isReadAnew));
  if (wasSeen && !(await awaitsChoice(transaction, entityType, entityId, fingerprint))) {
    return resultOf('identical', pulled, stored?.record ?? value);
  }
  const met = stored ? await meetVersion(transaction, pulled, stored) : remote;
  if (!stored) await saveRecordIn(transaction, name, remote, PULLED);
  for (const version of wasSeen ? [] : overtaken) {
    // While the owner has to choose, the phone hasn't gone on from it.
    const said = met instanceof LoadDevelopmentSyncConflictError ? '' : developmentFingerprint(version.value);
    await insertReceipts(transaction, [receiptOf(pulledCommandId(version.commandId), said)]);
  }
  if (receipt && !wasSeen) await replaceReceipt(transaction, receipt);
  if (met instanceof LoadDevelopmentSyncConflictError) return met;
  const waiting = await outstandingIds(transaction, RECORD_KINDS[name].command.entityType, entityId);
  if (receipt && (waiting.length > 0 || !saySame(name, met, remote))) {
    await keepShownVersion(transaction, name, entityId, canonicalDevelopmentJson(value), commandId);
  }
  const isKnown = stored !== null && saySame(name, stored.record, met);
  return resultOf(isKnown ? 'identical' : 'applied', pulled, met);
}
