/*
 * Carries out the owner's choice between two versions of one record, within the caller's
 * transaction. The request must match the stored conflict, and assertUnchanged must find the
 * record, the payloads and the waiting commands as they were, before anything is written. Then the
 * old commands are withdrawn, the chosen version is completed and written, and a new command is
 * queued if the server needs to hear of it. Last, the conflict is settled and the server's version
 * is noted as shown.
 */
import { membersOf, textOf } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import { RECORD_KINDS } from '../../kinds/kinds';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import { outstandingIds, settleCommands } from '../queue/outbox-states';
import { earlierVersions, keepShownVersion } from '../queue/shown-versions';
import type { StoreHandle } from '../tables/handle';
import { changeRecord, readRecord, storedRecord } from '../tables/record-rows';
import type { ConflictingVersions } from './conflict-error';
import { type LoadDevelopmentSyncConflict, settleConflictsIn, storedConflict } from './conflicts';
import { withNotesOf } from './join-changes';
import { isNewestThere, lastCommandSaying } from './receipts';
import {
  assertMutableConflictIdentity,
  completeVersion,
  contestedKind,
  type Version,
  withOwnShots,
} from './server-versions';
import { loadPendingSyncTransaction } from './sync-journal';

/** What the owner chose, and the versions that were compared. */
export interface LoadDevelopmentConflictResolutionRequest
  extends Pick<ConflictingVersions, 'conflictId' | 'accountId' | 'entityType' | 'entityId'> {
  /**
   * Both fingerprints must equal those in the stored conflict, so a choice made while looking at
   * other versions is turned away.
   */
  expectedLocalFingerprint: string;
  expectedRemoteFingerprint: string;
  choice: 'keep_local' | 'accept_remote';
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
  const conflict = await storedConflict(transaction, conflictId);
  if (!conflict) throw new Error('This sync conflict does not exist for the authenticated owner.');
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
  // Repeating the same choice returns the settled conflict and writes nothing. This has to come
  // before assertUnchanged: once the server's version was accepted, the local record no longer has
  // the fingerprint that the check expects.
  if (conflict.status === status) return conflict;
  if (conflict.status !== 'unresolved') {
    throw new Error('This conflict was already resolved with a different choice.');
  }
  await assertUnchanged(transaction, conflict);

  const resolvedAt = nowIso();
  // Withdrawn before the resolution is queued below, so that the new command takes the place of
  // the waiting ones.
  await settleCommands(transaction, conflict.pendingCommandIds, {
    state: 'superseded',
    lastError: `Retained after explicit ${choice} resolution of conflict ${conflictId}.`,
    time: resolvedAt,
  });
  const name = contestedKind(entityType)!;
  const local = conflict.localPayload as unknown as Version;
  const remote = await withOwnShots(transaction, name, conflict.remotePayload);
  // From here on "own" is the chosen side, which is the server's version for accept_remote.
  const [own, other] = isKept ? [local, remote] : [remote, local];
  const { payloads, isLost } = await earlierVersions(transaction, name, entityId, null);
  // Notes are joined only when the first earlier version is still there to compare with. If the
  // history is lost or empty, the completed version stands as it is.
  const origin = payloads[0] && !isLost ? readRecord(name, payloads[0]) : null;
  const complete = completeVersion(name, own, other);
  const chosen = origin ? withNotesOf(name, complete, other, origin) : complete;
  const record = withColumns(chosen, resolvedAt);
  // Made from chosen, not from record, so values filled in for the columns don't enter the
  // payload.
  const payload = canonicalDevelopmentJson(chosen);
  // Compared by identity: a kept local version that nothing was added to is already in the row.
  if (chosen !== local) await changeRecord(transaction, name, record, payload);
  // A version that this phone sent may stand behind the chosen one: the other phones would go on with that.
  const isNewsThere =
    chosen !== remote || !(await isNewestThere(transaction, name, entityId, remoteFingerprint));
  // Null when the server's version was accepted unaltered and is still the newest there. A kind
  // without a change command is sent as new, although the record is already stored.
  const resolutionCommandId = isNewsThere
    ? await queueCommand(transaction, name, record, payload, {
        isNew: !RECORD_KINDS[name].command.change,
        savedAt: resolvedAt,
      })
    : null;
  const settled = Object.freeze({ ...conflict, status, resolutionCommandId, resolvedAt } as const);
  // A sync that is under way may have met a later version: that is another question.
  const commandId = await lastCommandSaying(transaction, entityType, entityId, remoteFingerprint);
  await settleConflictsIn(transaction, settled, commandId);
  // The payload as the conflict holds it, not `remote`, which has been through withOwnShots.
  const shown = canonicalDevelopmentJson(conflict.remotePayload);
  await keepShownVersion(transaction, name, entityId, shown, commandId);
  return settled;
}

/** What the columns repeat must be there, even if the server's version lacks it. */
const withColumns = (version: Version, updatedAt: string): Version => {
  // Only the time has a fallback of its own, the moment of the resolution.
  const members = membersOf(version);
  return {
    ...version,
    activeRevisionId: textOf(members.activeRevisionId),
    status: textOf(members.status),
    updatedAt: textOf(members.updatedAt) || updatedAt,
  } as Version;
};

/**
 * Throws at the first thing that differs and writes nothing, so it has to run before the commands
 * are settled.
 */
async function assertUnchanged(
  transaction: StoreHandle,
  conflict: LoadDevelopmentSyncConflict,
): Promise<void> {
  const { accountId, entityType, entityId, localPayload, remotePayload, pendingCommandIds } = conflict;
  const name = contestedKind(entityType)!;
  // A record that is gone gives undefined here, fails the account comparison and is reported as
  // changed, before a fingerprint is attempted.
  const current = (await storedRecord(transaction, name, entityId))?.record;
  if (current?.accountId !== accountId || developmentFingerprint(current) !== conflict.localFingerprint) {
    throw new Error(
      'The local record changed after this conflict was shown; review the current versions again.',
    );
  }
  // Recomputed from the stored payloads, since these are what the resolution is about to write.
  if (
    developmentFingerprint(localPayload) !== conflict.localFingerprint ||
    developmentFingerprint(remotePayload) !== conflict.remoteFingerprint
  ) {
    throw new Error('Stored conflict recovery payloads failed their integrity preconditions.');
  }
  assertMutableConflictIdentity(entityType, accountId, entityId, localPayload, remotePayload);
  const outstanding = await outstandingIds(transaction, RECORD_KINDS[name].command.entityType, entityId);
  // The joined text is sensitive to additions, removals and order: with "a,b" shown, both "a,b,c"
  // and "b,a" are refused.
  if (outstanding.join() !== pendingCommandIds.join()) {
    throw new Error(
      'Pending sync work changed after this conflict was shown; review the current versions again.',
    );
  }
  // The server may be taking them at this moment. Withdrawn, they could never be settled, and no other push could begin.
  const push = await loadPendingSyncTransaction(transaction);
  // One shared command is enough to refuse. Without a pending push there is nothing to wait for.
  if (push?.outboxIds.some((id) => outstanding.includes(id))) {
    throw new Error('This record is on its way to the server; let that sync finish, then choose again.');
  }
}
