import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import type { SyncCommand } from '../../commands/envelope';
import { historyDifference } from './history';
import {
  type AggregateHead,
  aggregateKey,
  checkedPreflight,
  type PreflightQuestion,
  type SyncPreflight,
  syncCommandAggregate,
} from './protocol';

interface Asking {
  api: LoadDevelopmentRequest;
  deviceId: string;
}

async function preflight(asked: PreflightQuestion, { api, deviceId }: Asking): Promise<SyncPreflight> {
  const body = { deviceId, ...asked };
  return checkedPreflight(await api('/v1/load-development/sync/heads', { method: 'POST', body }), asked);
}

/** The commands that have to go, and the versions of the server that they build on. */
export interface SelectedCommands {
  commands: SyncCommand[];
  expectedVersions: AggregateHead[];
  /** Why others don't go: the server has something else in their place, and that stays. */
  refusals: string[];
}

/**
 * Asks the server what it has of these commands. Those that it has don't go again, but for the ones that answer for a
 * queued change: only a receipt takes that from the queue.
 */
export async function selectCommands(
  commands: readonly SyncCommand[],
  answersForQueue: (command: SyncCommand) => boolean,
  asking: Asking,
): Promise<SelectedCommands> {
  const workspaceId = commands[0]!.scope.workspaceId;
  const aggregates = new Map(
    commands.map(syncCommandAggregate).map((aggregate) => [aggregateKey(aggregate), aggregate]),
  );
  const asked = {
    workspaceId,
    aggregates: [...aggregates.values()],
    commandIds: commands.map(({ commandId }) => commandId),
  };
  const { heads, commandStatuses } = await preflight(asked, asking);
  const statuses = new Map(commandStatuses.map((status) => [status.commandId, status]));
  const refusals: string[] = [];
  const selected = commands.flatMap((command) => {
    const { status, command: committed } = statuses.get(command.commandId)!;
    if (status === 'unknown') return [command];
    const difference = historyDifference(command, committed);
    if (difference) refusals.push(difference);
    return !difference && committed && answersForQueue(command) ? [committed] : [];
  });
  const needed = new Set(selected.map((command) => aggregateKey(syncCommandAggregate(command))));
  const expectedVersions = heads.filter((head) => needed.has(aggregateKey(head)));
  return { commands: selected, expectedVersions, refusals };
}
