import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { record } from '../commands/field-checks';
import { PROJECTION } from '../commands/projections';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import type { ShownVersion } from '../store/sync/overtaken-versions';
import type { PulledChange } from './pull';

/** A command of a page. */
export interface Entry {
  change: PulledChange;
  command: Stored;
  /** Those with earlier versions of the record that it holds, to be taken over with it. */
  earlier?: readonly Entry[];
  /** Why it was refused; nothing where that is said of an earlier version. */
  reason?: string;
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

export const commandIdOf = (command: Stored): string => textOf(command.commandId).trim().toLowerCase();

/** Those of a page; fails for another account's. */
export const entriesOf = (changes: readonly PulledChange[], accountId: string): Entry[] =>
  listOf(changes)
    .filter(
      (change): change is PulledChange =>
        isRecord(change) && change.entity_type === 'load_development_command',
    )
    .map((change) => ({ change, command: commandOf(change, accountId) }));

/** The record that a command holds. */
export function recordNameOf({ command }: Entry): string {
  const { entityType, entityId } = membersOf(command.payload);
  return command.type === PROJECTION ? `${textOf(entityType)}:${textOf(entityId)}` : commandIdOf(command);
}

/** The version of it that a command holds. */
export function versionIn({ command }: Entry): ShownVersion | null {
  const { entityType, entityId, snapshot, operation } = membersOf(command.payload);
  if (command.type !== PROJECTION || !isRecord(snapshot)) return null;
  return {
    entityType: textOf(entityType),
    entityId: textOf(entityId),
    value: snapshot,
    commandId: commandIdOf(command),
    isFirstTold: operation === 'created',
  };
}

/** Puts the versions that are overtaken by a later one to that, and leaves those that the next page may overtake. */
export async function gatherVersions(
  repository: SQLiteLoadDevelopmentRepository,
  entries: readonly Entry[],
  hasMore: boolean,
): Promise<{ entries: Entry[]; postponed: Entry[] }> {
  const versions = entries.map((entry) => [versionIn(entry), entry] as const);
  const known = new Map(versions.flatMap(([version, entry]) => (version ? [[version, entry]] : [])));
  const { overtaken, open } = await repository.findOvertaken([...known.keys()]);
  const left = new Set([...overtaken.values()].flat());
  const gathered = versions.flatMap(([version, entry]) => {
    if (!version) return { entry, isPostponed: false };
    if (left.has(version)) return [];
    const earlier = overtaken.get(version)?.map((each) => known.get(each)!);
    return { entry: { ...entry, earlier }, isPostponed: hasMore && open.has(version) };
  });
  const those = (isPostponed: boolean) =>
    gathered.filter((each) => each.isPostponed === isPostponed).map(({ entry }) => entry);
  return { entries: those(false), postponed: those(true) };
}
