import { inTurns } from '../../../shared/in-turns';
import { nowMs } from '../../../shared/times';
import { createCommandWorld } from '../../commands/graph';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { type Introductions, introducePhone, introduceWorkspaces } from './introduce';
import type { UnifiedSyncOptions } from './options';
import { selectCommands } from './preflight';
import { type AtomicSyncRequest, atomicSyncBodyFits } from './protocol';
import { buildQueue, commitsOf, type QueuedCommand, TOO_LARGE } from './queue';
import type { Reading } from './reading';
import { RefusedCommitError, transmit } from './transmit';

/** As many queued changes as are looked at together. */
const ROUND = 500;

export interface Sent {
  commits: number;
  delivered: number;
  /** Why changes stay on the phone. */
  waiting: string[];
}

/** What one pass sends, and what it needs for that. */
interface Sending {
  options: UnifiedSyncOptions;
  introductions: Introductions;
  reading: Reading;
  sent: Sent;
}

/** Puts some commands on the server, all or none. */
async function commit(queued: readonly QueuedCommand[], { options, reading, sent }: Sending): Promise<void> {
  const { api, device, repository } = options;
  const settled = new Map(
    queued.filter(({ settles }) => settles).map(({ command, change }) => [command.commandId, change]),
  );
  const { commands, expectedVersions, refusals } = await selectCommands(
    queued.map(({ command }) => command),
    ({ commandId }) => settled.has(commandId),
    { api, deviceId: device.id },
  );
  sent.waiting.push(...refusals);
  // The server has them all.
  if (commands.length === 0) return;
  // Behind these versions nothing may stand that this phone doesn't know.
  await reading.assertUpToDate();
  const transactionId = createDevelopmentId('sync-transaction');
  const request: AtomicSyncRequest = { transactionId, deviceId: device.id, expectedVersions, commands };
  const requestBodyJson = canonicalDevelopmentJson(request);
  if (!atomicSyncBodyFits(requestBodyJson)) throw new RefusedCommitError(TOO_LARGE);
  const outboxIds = commands.flatMap(({ commandId }) => settled.get(commandId) ?? []);
  const transaction = await repository.prepareSyncTransaction({ transactionId, requestBodyJson, outboxIds });
  sent.commits += 1;
  await reading.notePassed(await transmit(transaction, options, reading));
  sent.delivered += outboxIds.length;
}

/** A queued change that the server won't take, and why. */
type Refusal = [change: string, reason: string];

/** The same in smaller commits where the server refuses one, until a single change is to blame: it is given. */
async function commitOrFind(queued: readonly QueuedCommand[], sending: Sending): Promise<Refusal | null> {
  try {
    await commit(queued, sending);
    return null;
  } catch (error) {
    // The change may be right, and the server a new one that knows nobody.
    if (!(error instanceof RefusedCommitError) || sending.introductions.areOld) throw error;
    const changes = [...new Set(queued.map(({ change }) => change))];
    if (changes.length === 1) return [changes[0]!, error.message];
    // What tells of one change stays together.
    const middle = queued.findIndex(({ change }) => change === changes[changes.length >> 1]);
    return (
      (await commitOrFind(queued.slice(0, middle), sending)) ??
      (await commitOrFind(queued.slice(middle), sending))
    );
  }
}

/** So many are found in one pass: a server that refuses everything isn't asked without end. */
const MOST_REFUSALS = 10;

/** Until then the server isn't asked about a refused change again, unless the owner wants it. */
const REFUSED_FOR_MS = 60 * 60_000;

/** Sends all that is queued, from the oldest change on, in as many commits as it needs. */
export async function sendQueue(
  options: UnifiedSyncOptions,
  introductions: Introductions,
  reading: Reading,
  sent: Sent,
): Promise<void> {
  const { repository, device, timers } = options;
  let found = 0;
  let after: string | null = null;
  for (;;) {
    const { snapshot, outbox } = await repository.captureSyncSnapshot(ROUND, after);
    if (outbox.length === 0) return;
    await introducePhone(options, introductions);
    const { scopes, problems } = introductions;
    const strangers = snapshot.profiles.filter(({ id }) => !scopes.has(id) && !problems.has(id));
    await introduceWorkspaces(options, strangers, introductions);
    const runIds = outbox.filter(({ entityType }) => entityType === 'run').map(({ entityId }) => entityId);
    const heardRuns = await repository.listHeardRuns(runIds);
    const world = createCommandWorld({ snapshot, receipts: scopes, deviceId: device.id }, heardRuns);
    const { commands, waiting } = await inTurns(buildQueue(outbox, world), timers);
    let refusal: Refusal | null = null;
    for (const queued of found < MOST_REFUSALS ? commitsOf(commands) : []) {
      refusal ??= await commitOrFind(queued, { options, introductions, reading, sent });
    }
    if (refusal) {
      const [change, reason] = refusal;
      // The others go without it; a later version of the same record tells what this one would have.
      await repository.markOutboxFailed(change, reason, nowMs() + REFUSED_FOR_MS);
      await repository.withdrawOvertaken([change]);
      found += 1;
      continue;
    }
    if (waiting.size > 0) {
      for (const id of await repository.withdrawOvertaken([...waiting.keys()])) waiting.delete(id);
      sent.waiting.push(...waiting.values());
    }
    after = outbox.at(-1)!.id;
  }
}
