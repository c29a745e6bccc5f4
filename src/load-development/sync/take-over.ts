import { errorText } from '../../shared/error-text';
import { isRecord, textOf } from '../../shared/stored-values';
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
import { commandIdOf, type Entry, entriesOf, gatherVersions, recordNameOf, versionIn } from './page-entries';
import type { PageEnd, PulledChange } from './pull';
import { findSecondWorkspaces, isProfile, workspaceOf } from './second-workspaces';

/** What a page brought. */
export interface AppliedChanges {
  applied: number;
  ignoredNormalized: number;
  /** Why records can't be taken over, one sentence each: they stay on the server. */
  putAside: readonly string[];
  /** What other phones have for themselves: nothing is to be done about it. */
  elsewhere: readonly string[];
  /** The changes to be tried with the next page, too: what these records need may come later, or what follows on them. */
  refused: readonly PulledChange[];
}

async function applyCommand(
  repository: SQLiteLoadDevelopmentRepository,
  { command, earlier = [] }: Entry,
  isReadAnew: boolean,
): Promise<boolean> {
  const canonicalCommandId = commandIdOf(command);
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
  const overtaken = earlier.flatMap((entry) => versionIn(entry) ?? []);
  const metadata = { canonicalCommandId, isFirstTold, isReadAnew, overtaken };
  await repository.applyRemoteProjection(type, snapshot, metadata);
  return true;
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
      if (await applyCommand(repository, entry, isReadAnew)) applied += 1 + (entry.earlier?.length ?? 0);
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
  hasMore = false,
  isReadAnew = false,
}: {
  repository: SQLiteLoadDevelopmentRepository;
  changes: readonly PulledChange[];
  /** The next page may hold later versions. */
  hasMore?: boolean;
  /** The server's history is read from its beginning once more. */
  isReadAnew?: boolean;
}): Promise<AppliedChanges> {
  const commands = entriesOf(changes, repository.accountId);
  const { entries, postponed } = isReadAnew
    ? { entries: commands, postponed: [] }
    : await gatherVersions(repository, commands, hasMore);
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
  for (const entry of contested.reverse()) await applyCommand(repository, entry, isReadAnew);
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
    refused: [
      ...refused.filter(({ command }) => !second.has(workspaceOf(command)) || isProfile(command)),
      ...postponed,
    ].flatMap(({ earlier = [], change }) => [...earlier.map((entry) => entry.change), change]),
  };
}

type Left = Pick<AppliedChanges, 'putAside' | 'elsewhere' | 'refused'>;

/** Takes over one page after the other, and with each what the last one has left. */
export function createTakeOver(host: {
  repository(): SQLiteLoadDevelopmentRepository;
  isReadAnew(): Promise<boolean>;
}) {
  let left: Left = { putAside: [], elsewhere: [], refused: [] };
  let isUnfinished = false;
  return {
    left: () => left,
    async takeOver(news: readonly PulledChange[], { hasMore }: PageEnd): Promise<void> {
      if (news.length > 0 || isUnfinished) {
        const changes = [...left.refused, ...news];
        const isReadAnew = await host.isReadAnew();
        left = await applyPulledLoadDevelopmentChanges({
          repository: host.repository(),
          changes,
          hasMore,
          isReadAnew,
        });
      }
      isUnfinished = hasMore;
    },
  };
}
