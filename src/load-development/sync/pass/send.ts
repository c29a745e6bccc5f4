import { inTurns } from '../../../shared/in-turns';
import { createCommandWorld } from '../../commands/graph';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { type Introductions, introduceWorkspaces } from './introduce';
import type { UnifiedSyncOptions } from './options';
import { selectCommands } from './preflight';
import type { AtomicSyncReceipt, AtomicSyncRequest } from './protocol';
import { buildQueue, commitsOf, type QueuedCommand } from './queue';
import { transmit } from './transmit';

/** As many queued changes as are looked at together. */
const ROUND = 500;

/** Puts some commands on the server, all or none. */
async function commit(
  queued: readonly QueuedCommand[],
  options: UnifiedSyncOptions,
): Promise<{ receipt: AtomicSyncReceipt | null; delivered: number; refusals: string[] }> {
  const { api, device, repository } = options;
  const settles = new Map(queued.map((one) => [one.command.commandId, one.settles]));
  const { commands, expectedVersions, refusals } = await selectCommands(
    queued.map(({ command }) => command),
    ({ commandId }) => Boolean(settles.get(commandId)),
    { api, deviceId: device.id },
  );
  // The server has them all.
  if (commands.length === 0) return { receipt: null, delivered: 0, refusals };
  const transactionId = createDevelopmentId('sync-transaction');
  const request: AtomicSyncRequest = { transactionId, deviceId: device.id, expectedVersions, commands };
  const requestBodyJson = canonicalDevelopmentJson(request);
  const outboxIds = commands.flatMap(({ commandId }) => settles.get(commandId) ?? []);
  const transaction = await repository.prepareSyncTransaction({ transactionId, requestBodyJson, outboxIds });
  return { receipt: await transmit(transaction, options), delivered: outboxIds.length, refusals };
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
  onCommitted: (receipt: AtomicSyncReceipt) => Promise<void>,
): Promise<Sent> {
  const { repository, device, timers } = options;
  const sent: Sent = { delivered: 0, waiting: [] };
  let after: string | null = null;
  for (;;) {
    const { snapshot, outbox } = await repository.captureSyncSnapshot(ROUND, after);
    if (outbox.length === 0) return sent;
    const { scopes, problems } = introductions;
    const strangers = snapshot.profiles.filter(({ id }) => !scopes.has(id) && !problems.has(id));
    await introduceWorkspaces(options, strangers, introductions);
    const runIds = outbox.filter(({ entityType }) => entityType === 'run').map(({ entityId }) => entityId);
    const heardRuns = await repository.listHeardRuns(runIds);
    const world = createCommandWorld({ snapshot, receipts: scopes, deviceId: device.id }, heardRuns);
    const { commands, waiting } = await inTurns(buildQueue(outbox, world), timers);
    sent.waiting.push(...waiting);
    for (const queued of commitsOf(commands)) {
      const { receipt, delivered, refusals } = await commit(queued, options);
      if (receipt) await onCommitted(receipt);
      sent.delivered += delivered;
      sent.waiting.push(...refusals);
    }
    after = outbox.at(-1)!.id;
  }
}
