import { inTurns } from '../../../shared/in-turns';
import { createCommandWorld } from '../../commands/graph';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { type Introductions, introduceWorkspaces } from './introduce';
import type { UnifiedSyncOptions } from './options';
import { selectCommands } from './preflight';
import type { AtomicSyncRequest } from './protocol';
import { buildQueue, commitsOf, type QueuedCommand } from './queue';
import type { Reading } from './reading';
import { transmit } from './transmit';

/** As many queued changes as are looked at together. */
const ROUND = 500;

/** Puts some commands on the server, all or none. */
async function commit(
  queued: readonly QueuedCommand[],
  options: UnifiedSyncOptions,
  reading: Reading,
): Promise<Sent> {
  const { api, device, repository } = options;
  const settles = new Map(queued.map((one) => [one.command.commandId, one.settles]));
  const { commands, expectedVersions, refusals } = await selectCommands(
    queued.map(({ command }) => command),
    ({ commandId }) => Boolean(settles.get(commandId)),
    { api, deviceId: device.id },
  );
  // The server has them all.
  if (commands.length === 0) return { delivered: 0, waiting: refusals };
  // Behind these versions nothing may stand that this phone doesn't know.
  await reading.assertUpToDate();
  const transactionId = createDevelopmentId('sync-transaction');
  const request: AtomicSyncRequest = { transactionId, deviceId: device.id, expectedVersions, commands };
  const requestBodyJson = canonicalDevelopmentJson(request);
  const outboxIds = commands.flatMap(({ commandId }) => settles.get(commandId) ?? []);
  const transaction = await repository.prepareSyncTransaction({ transactionId, requestBodyJson, outboxIds });
  await reading.notePassed(await transmit(transaction, options, reading));
  return { delivered: outboxIds.length, waiting: refusals };
}

export interface Sent {
  delivered: number;
  /** Why changes stay on the phone. */
  waiting: string[];
}

/** Sends all that is queued, from the oldest change on, in as many commits as it needs. */
export async function sendQueue(
  options: UnifiedSyncOptions,
  introductions: Introductions,
  reading: Reading,
  sent: Sent,
): Promise<void> {
  const { repository, device, timers } = options;
  let after: string | null = null;
  for (;;) {
    const { snapshot, outbox } = await repository.captureSyncSnapshot(ROUND, after);
    if (outbox.length === 0) return;
    const { scopes, problems } = introductions;
    const strangers = snapshot.profiles.filter(({ id }) => !scopes.has(id) && !problems.has(id));
    await introduceWorkspaces(options, strangers, introductions);
    const runIds = outbox.filter(({ entityType }) => entityType === 'run').map(({ entityId }) => entityId);
    const heardRuns = await repository.listHeardRuns(runIds);
    const world = createCommandWorld({ snapshot, receipts: scopes, deviceId: device.id }, heardRuns);
    const { commands, waiting } = await inTurns(buildQueue(outbox, world), timers);
    sent.waiting.push(...waiting);
    for (const queued of commitsOf(commands)) {
      const { delivered, waiting: refusals } = await commit(queued, options, reading);
      sent.delivered += delivered;
      sent.waiting.push(...refusals);
    }
    after = outbox.at(-1)!.id;
  }
}
