import { nowIso } from '../../../shared/times';
import { RECORD_KINDS } from '../../kinds/kinds';
import { isMoved } from '../../kinds/record-members';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import { outstandingIds, withdrawUnsent } from '../queue/outbox-states';
import { earlierVersions, toldPayloads, untoldPayloads } from '../queue/shown-versions';
import type { StoreHandle } from '../tables/handle';
import { changeRecord, type RecordRow, readRecord } from '../tables/record-rows';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';
import { type ConflictingVersions, LoadDevelopmentSyncConflictError } from './conflict-error';
import { awaitsChoice, noteConflictIn, settleConflictsIn, wasContested, wasKept } from './conflicts';
import { joinChanges } from './join-changes';
import type { ShownVersion } from './overtaken-versions';
import { isLastWordOurs, lastShown } from './receipts';
import {
  type ContestedKind,
  choiceOf,
  completeVersion,
  isCanonicalScopeEnrichmentEcho,
  onlyAdds,
  type Payload,
  saySame,
  type Version,
  withAdded,
  withOwnShots,
} from './server-versions';
import { withSharedRevision } from './shared-revision';

/** A workspace, plan or run as the server shows it. */
export interface PulledVersion {
  name: ContestedKind;
  entityType: string;
  entityId: string;
  value: Payload;
  fingerprint: string;
  commandId: string | null;
  isFirstTold: boolean;
  isReadAnew: boolean;
  /** What the server has shown of the record just before, and this phone hasn't met. */
  overtaken: readonly ShownVersion[];
}

type Stored = RecordRow<Version>;

/**
 * What the phone holds once the server has shown its version. It follows the server where nothing was changed here, and
 * the owner chooses where both changed the same. What both phones only added stays either way, and is nothing to choose
 * between.
 */
export async function meetVersion(
  transaction: StoreHandle,
  pulled: PulledVersion,
  stored: Stored,
): Promise<Version | LoadDevelopmentSyncConflictError> {
  const { name, entityType, entityId, value } = pulled;
  const { record: held } = stored;
  if (
    isCanonicalScopeEnrichmentEcho(entityType, held as unknown as Payload, value) ||
    (await wasSent(transaction, pulled))
  ) {
    return held;
  }
  const shown = await withOwnShots(transaction, name, value);
  if (isMoved(name, held, shown)) throw new Error(RECORD_KINDS[name].versions!.moved);
  const isLast = await isLastWordOurs(transaction, name, entityId);
  if (!isLast && (await isFromServer(transaction, pulled))) {
    return hold(transaction, pulled, stored, withAdded(name, shown, held), shown);
  }
  const { local, remote } = await withSharedRevision(transaction, name, { local: held, remote: shown });
  const { origin, isLost } = await originOf(transaction, pulled, local);
  const isOrderKnown = !isLost && !pulled.isFirstTold;
  const isOriginKnown = origin !== null && isOrderKnown;
  // Where nobody knows what both began with, each version also says what the other one leaves open.
  const complete = isOriginKnown ? withAdded : completeVersion;
  const ours = complete(name, local, remote);
  const theirs = complete(name, remote, local);
  const isSame = saySame(name, ours, theirs);
  if (isSame && isLast) return hold(transaction, pulled, stored, ours, held);
  // What the owner still has to choose about stands behind it.
  if (isLast && (await isOldNews(transaction, pulled))) return keep(transaction, pulled, stored, ours, held);
  if (isSame) return hold(transaction, pulled, stored, theirs, shown);
  const areApart = (since: Version | null) =>
    !isOriginKnown && (choiceOf(name)!.areApart?.(local, remote, since) ?? false);
  if (areApart(isLost ? null : origin)) return askOwner(transaction, pulled, held);
  // Where one phone only added to what both began with, there is nothing to choose either.
  if (origin && !areApart(null) && onlyAdds(name, origin, remote, complete)) {
    return hold(transaction, pulled, stored, ours, held);
  }
  if (origin && onlyAdds(name, origin, local, complete)) {
    // What a server has lost is told again in any order. But what the owner still has to choose about isn't old.
    const isEarlier =
      pulled.isFirstTold &&
      remote.updatedAt < origin.updatedAt &&
      !(await awaitsChoice(transaction, entityType, entityId, pulled.fingerprint));
    return hold(transaction, pulled, stored, isEarlier ? ours : theirs, held);
  }
  const read = (payloads: string[]) => payloads.map((payload) => readRecord(name, payload));
  const left = isLast ? read(await untoldPayloads(transaction, name, entityId)) : [];
  const told = left.length > 0 && isOrderKnown ? await toldPayloads(transaction, name, entityId) : [];
  const joined = joinChanges(name, {
    origin: isOrderKnown ? origin : null,
    ours,
    theirs,
    left,
    passed: pulled.overtaken.map((version) => version.value as unknown as Version),
    told: () => read(told),
  });
  if (joined) return hold(transaction, pulled, stored, joined, remote);
  return askOwner(transaction, pulled, held);
}

/** The version that both phones' changes began with, null when nobody knows, and whether the server has lost it. */
async function originOf(
  transaction: StoreHandle,
  { name, entityId, commandId }: PulledVersion,
  local: Version,
): Promise<{ origin: Version | null; isLost: boolean }> {
  const { payloads, isLost } = await earlierVersions(transaction, name, entityId, commandId);
  let origin: Version | null = null;
  // Of several the server has lost the last. Another phone may have heard only what stood there before the phone's last words.
  for (const payload of payloads) {
    origin = readRecord(name, payload);
    if (!onlyAdds(name, origin, local)) break;
  }
  return { origin, isLost };
}

/** Holds the version from now on: it settles what was open about the record. */
async function hold(
  transaction: StoreHandle,
  pulled: PulledVersion,
  stored: Stored,
  version: Version,
  known: Version,
): Promise<Version> {
  const { entityType, entityId, commandId } = pulled;
  await keep(transaction, pulled, stored, version, known);
  const status = 'resolved_accept_remote';
  const settlement = {
    entityType,
    entityId,
    status,
    resolutionCommandId: null,
    resolvedAt: nowIso(),
  } as const;
  await settleConflictsIn(transaction, settlement, commandId);
  return version;
}

/** Stores the version, and tells the server what the one that it knows lacks of it. */
async function keep(
  transaction: StoreHandle,
  { name, entityId }: PulledVersion,
  stored: Stored,
  version: Version,
  known: Version,
): Promise<Version> {
  const payload = version === stored.record ? stored.payload : canonicalDevelopmentJson(version);
  if (payload !== stored.payload) await changeRecord(transaction, name, version, payload);
  const waiting = await outstandingIds(transaction, RECORD_KINDS[name].command.entityType, entityId);
  // What was queued before the last version knows nothing of the server's: behind that, it would pass for a change of it.
  const needless = version === known ? waiting.slice(0, -1) : waiting;
  if (needless.length > 0) await withdrawUnsent(transaction, needless);
  if (version !== known) await queueCommand(transaction, name, version, payload, { isNew: false });
  return version;
}

/** Whether another phone, told that the server has lost something, gave it a version that this one has gone on from. */
async function isOldNews(
  transaction: StoreHandle,
  { name, entityType, entityId, value, fingerprint, isFirstTold, isReadAnew }: PulledVersion,
): Promise<boolean> {
  if (!(isFirstTold || isReadAnew) || (await wasContested(transaction, entityType, entityId, fingerprint)))
    return false;
  const { accountId } = transaction;
  const held = await transaction.first(
    `SELECT 1 FROM ld_canonical_projection_receipts
      WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND snapshot_fingerprint = ?
    UNION ALL SELECT 1 FROM ld_outbox
      WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND payload_json = ? LIMIT 1`,
    [
      ...[accountId, entityType, entityId, fingerprint],
      ...[accountId, RECORD_KINDS[name].command.entityType, entityId, canonicalDevelopmentJson(value)],
    ],
  );
  return held !== null;
}

/** Whether the phone has its version from the server: an archive can bring another one. */
const isFromServer = async (
  transaction: StoreHandle,
  { entityType, entityId }: PulledVersion,
): Promise<boolean> =>
  (await lastShown(transaction, entityType, entityId)) !== null &&
  !(await awaitsChoice(transaction, entityType, entityId));

async function askOwner(
  transaction: StoreHandle,
  { name, entityType, entityId, value, fingerprint: remoteFingerprint }: PulledVersion,
  local: Version,
): Promise<Version | LoadDevelopmentSyncConflictError> {
  const localPayload = local as unknown as Payload;
  const localFingerprint = developmentFingerprint(local);
  const { accountId } = transaction;
  const pair = { accountId, entityType, entityId, localFingerprint, remoteFingerprint };
  const conflictId = developmentFingerprint(pair);
  if (await wasKept(transaction, conflictId)) return local;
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

/** Whether the phone has queued this very version, where no command's id tells. */
async function wasSent(
  transaction: StoreHandle,
  { name, entityId, value, commandId }: PulledVersion,
): Promise<boolean> {
  if (commandId !== null) return false;
  const sent = await transaction.first(
    `SELECT 1 FROM ld_outbox WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND payload_json = ?
      AND state <> 'superseded'`,
    [transaction.accountId, RECORD_KINDS[name].command.entityType, entityId, canonicalDevelopmentJson(value)],
  );
  return sent !== null;
}
