import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { errorText } from '../../shared/error-text';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { assertPulledAudit } from '../audit/pulled-audit';
import { record } from '../commands/field-checks';
import { PROJECTION, SERVER_ENTITY_TYPES } from '../commands/projections';
import { findIn } from '../kinds/find-records';
import { audits } from '../kinds/outcome-kinds';
import type { AcceptedLoad } from '../model/records/outcome-types';
import { isDevelopmentUuid } from '../model/values/ids';
import { LoadDevelopmentCommitOutcomeUnknownError } from '../store/plan-commits/commit-identity';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { isLoadDevelopmentSyncConflictError } from '../store/sync/conflict-error';
import { PULLED } from '../store/tables/handle';
import { findSecondWorkspaces, isProfile, workspaceOf } from './second-workspaces';

/** One line of the server's history. Only commands tell a phone something: the rest are the server's own records. */
export interface PulledChange {
  entity_type: string;
  payload: unknown;
}

export type ChangeHandler = (changes: readonly PulledChange[]) => Promise<void>;

const MOST_CHANGES = 500;
const USUAL_CHANGES = 200;

const wholeFrom = (least: number, value: number | null | undefined): number =>
  Math.max(least, Math.trunc(value || 0));

/** Reads one page of what has changed on the server, and gives where the next one begins once this one was handled. */
export async function pullLoadDevelopmentChanges({
  api,
  cursor,
  limit,
  onChanges,
}: {
  api: LoadDevelopmentRequest;
  cursor: number;
  limit?: number;
  onChanges: ChangeHandler;
}): Promise<{ nextCursor: number; hasMore: boolean; changeCount: number }> {
  const from = wholeFrom(0, cursor);
  const most = Math.min(MOST_CHANGES, wholeFrom(1, limit || USUAL_CHANGES));
  const reply = await api(`/v1/load-development/sync/pull?cursor=${from}&limit=${most}`);
  if (!isRecord(reply)) throw new Error('Canonical sync pull returned an invalid response.');
  const { changes, nextCursor, hasMore } = reply;
  if (!Array.isArray(changes) || !Number.isInteger(nextCursor) || typeof hasMore !== 'boolean') {
    throw new Error('Canonical sync pull response is incomplete.');
  }
  await onChanges(changes);
  return { nextCursor: nextCursor as number, hasMore, changeCount: changes.length };
}

/** What a page brought. */
export interface AppliedChanges {
  applied: number;
  ignoredNormalized: number;
  /** Why records can't be taken over, one sentence each: they stay on the server. */
  putAside: readonly string[];
  /** What other phones have for themselves: nothing is to be done about it. */
  elsewhere: readonly string[];
  /** The changes that hold them, to be tried again with the next page: what they need may come later. */
  refused: readonly PulledChange[];
}

/** The command of a line that holds one; fails for another account's, whatever it says. */
function commandOf({ payload }: PulledChange, accountId: string): Stored {
  const { command } = record(payload, 'Pulled Load Development command payload');
  const envelope = record(command, 'Pulled Load Development event');
  if (record(envelope.scope, 'Pulled Load Development scope').ownerUserId !== accountId) {
    throw new Error('Pulled Load Development event crossed the authenticated owner scope.');
  }
  return envelope;
}

async function applyCommand(
  repository: SQLiteLoadDevelopmentRepository,
  command: Stored,
  isReadAnew: boolean,
): Promise<boolean> {
  const canonicalCommandId = textOf(command.commandId).trim().toLowerCase();
  if (!isDevelopmentUuid(canonicalCommandId)) {
    throw new Error('Pulled Load Development command envelope has an invalid command ID.');
  }
  if (command.type === 'accept_load_from_decision') {
    const { recordSnapshot } = record(record(command.payload, 'Pulled accepted load').recipe, 'Its recipe');
    // Loads that were accepted elsewhere have no record that a phone made.
    if (!isRecord(recordSnapshot)) return false;
    await repository.saveAcceptedLoad(recordSnapshot as unknown as AcceptedLoad, PULLED);
    return true;
  }
  if (command.type !== PROJECTION) return false;
  const { entityType, snapshot, operation } = record(command.payload, 'Pulled Load Development projection');
  const type = textOf(entityType);
  if (!SERVER_ENTITY_TYPES.has(type)) {
    throw new Error(`Pulled Load Development projection type ${type || '(missing)'} is unsupported.`);
  }
  if (!isRecord(snapshot)) {
    throw new Error('Pulled Load Development projection omitted its exact local snapshot.');
  }
  if (type === audits.pulledAs) {
    assertPulledAudit(snapshot, repository.accountId, findIn(await repository.loadSnapshot()));
  }
  const isFirstTold = operation === 'created';
  const metadata = { canonicalCommandId, isFirstTold, isReadAnew };
  await repository.applyRemoteProjection(type, snapshot, metadata);
  return true;
}

interface Entry {
  change: PulledChange;
  command: Stored;
  /** Why it was refused; nothing where that is said of an earlier version. */
  reason?: string;
}

/** The record that a command holds. */
function recordNameOf({ command }: Entry): string {
  const { entityType, entityId } = membersOf(command.payload);
  return `${textOf(entityType)}:${textOf(entityId)}`;
}

/**
 * One try with each. Gives those that were refused, and those that the owner has to choose about. A later
 * version of a record waits for the earlier one.
 */
async function tryEach(
  repository: SQLiteLoadDevelopmentRepository,
  entries: readonly Entry[],
  isReadAnew: boolean,
) {
  const refused: Entry[] = [];
  const refusedRecords = new Set<string>();
  const contested: Entry[] = [];
  let applied = 0;
  for (const entry of entries) {
    const name = recordNameOf(entry);
    if (refusedRecords.has(name)) {
      refused.push({ ...entry, reason: undefined });
      continue;
    }
    try {
      if (await applyCommand(repository, entry.command, isReadAnew)) applied += 1;
    } catch (error) {
      // Nothing may be read past an interrupted save.
      if (error instanceof LoadDevelopmentCommitOutcomeUnknownError) throw error;
      if (isLoadDevelopmentSyncConflictError(error)) {
        contested.push(entry);
      } else {
        const reason = errorText(error, 'A record of the server could not be read.');
        refused.push({ ...entry, reason });
        refusedRecords.add(name);
      }
    }
  }
  return { refused, contested, applied };
}

/**
 * Takes over what other phones have entered. One record that can't be, such as one of a newer app, is put aside and named:
 * it must not keep the owner from all that follows. What stands before a record that it needs gets further tries.
 */
export async function applyPulledLoadDevelopmentChanges({
  repository,
  changes,
  isReadAnew = false,
}: {
  repository: SQLiteLoadDevelopmentRepository;
  changes: readonly PulledChange[];
  /** The server's history is read from its beginning once more. */
  isReadAnew?: boolean;
}): Promise<AppliedChanges> {
  const entries = listOf(changes)
    .filter((change): change is PulledChange => membersIsCommand(change))
    .map((change) => ({ change, command: commandOf(change, repository.accountId) }));
  let tried = await tryEach(repository, entries, isReadAnew);
  let { applied } = tried;
  const contested = [...tried.contested];
  for (let left = entries.length; tried.refused.length > 0 && tried.refused.length < left; ) {
    left = tried.refused.length;
    tried = await tryEach(repository, tried.refused, isReadAnew);
    applied += tried.applied;
    contested.push(...tried.contested);
  }
  // The owner is asked about the newest version of a record. Where that settled the matter, this finds nothing to ask.
  for (const { command } of contested.reverse()) await applyCommand(repository, command, isReadAnew);
  const { refused } = tried;
  const second = await findSecondWorkspaces(
    repository,
    refused.map(({ command }) => command),
  );
  return {
    applied,
    ignoredNormalized: changes.length - applied - refused.length,
    putAside: refused.flatMap(({ command, reason }) =>
      reason && !second.has(workspaceOf(command)) ? [reason] : [],
    ),
    elsewhere: [...second.values()],
    // Of a second workspace its own entry is enough to know it by.
    refused: refused
      .filter(({ command }) => !second.has(workspaceOf(command)) || isProfile(command))
      .map(({ change }) => change),
  };
}

const membersIsCommand = (change: unknown): boolean =>
  isRecord(change) && change.entity_type === 'load_development_command';
