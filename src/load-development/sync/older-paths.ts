/*
 * Pushes commands that come either from the rows of the outbox or from a whole snapshot, and holds
 * both to the same rule: each command needs its receipt, or the call throws.
 * `synchronizeLoadDevelopmentWorkspace` reconciles the scopes first, because the adapter for the
 * outbox looks up in them where a row belongs. It then pulls, if someone handles the changes, and
 * flushes the queue last. Only the flush marks rows, so the snapshot path leaves the outbox as it
 * is.
 */
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { errorText } from '../../shared/error-text';
import { membersOf, textOf } from '../../shared/stored-values';
import { nowMs } from '../../shared/times';
import type { CabinetBootstrapReply, SyncCommand } from '../commands/envelope';
import { buildCanonicalNormalizedDevelopmentSnapshot, type GraphInput } from '../commands/graph';
import { adaptLoadDevelopmentOutboxRecord, type OutboxAdapter } from '../commands/projections';
import type { LoadDevelopmentOutboxRecord } from '../store/queue/outbox';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { reconcileLoadDevelopmentScopes, type ScopeReconciliation } from './cabinet-scopes';
import { type ChangeHandler, pullLoadDevelopmentChanges } from './pull';

// Changes that go one by one, whatever others have made of the plan meanwhile. The app itself sends whole commits, by
// `synchronizeUnifiedLoadDevelopmentWorkspace`.

const MOST_COMMANDS = 100;
/**
 * Added to the present time when rows fail, so that a flush soon afterwards passes them over.
 */
const RETRY_MS = 30_000;

interface SyncPush {
  route: '/v1/load-development/sync/push';
  idempotencyKey: string;
  body: { deviceId: string; commands: readonly SyncCommand[] };
}

/**
 * Needs at least one command. The first one's id serves as the key, so the same list sent again
 * carries the same key.
 */
const pushOf = (deviceId: string, commands: readonly SyncCommand[]): SyncPush => ({
  route: '/v1/load-development/sync/push',
  idempotencyKey: commands[0]!.commandId,
  body: { deviceId, commands },
});

/** Gives the receipts that the server answers with; null when it has none at all. */
async function send(
  { route, idempotencyKey, body }: SyncPush,
  api: LoadDevelopmentRequest,
): Promise<readonly unknown[] | null> {
  const reply = await api(route, { method: 'POST', body, headers: { 'Idempotency-Key': idempotencyKey } });
  const { receipts } = membersOf(reply);
  return Array.isArray(receipts) ? receipts : null;
}

/** Fails unless each command has its receipt. */
function requireReceipts({ body }: SyncPush, receipts: readonly unknown[], refusal: string): void {
  // Receipts are matched by command id alone: their order, repeats and receipts for other commands
  // make no difference.
  const received = new Set(receipts.map((receipt) => membersOf(receipt).commandId));
  if (!body.commands.every(({ commandId }) => received.has(commandId))) throw new Error(refusal);
}

export function createLoadDevelopmentSyncPush(
  records: readonly LoadDevelopmentOutboxRecord[],
  adapter: OutboxAdapter,
): SyncPush {
  // Checked before anything is adapted, since an empty list has no first command to give the
  // device id and the key.
  if (records.length < 1 || records.length > MOST_COMMANDS) {
    throw new Error('A sync push must contain 1 to 100 load-development commands.');
  }
  const commands = records.map((record) => adaptLoadDevelopmentOutboxRecord(record, adapter));
  return pushOf(commands[0]!.deviceId, commands);
}

/**
 * Sends slices in order, each one after the receipts for the one before. 250 commands go as 100,
 * 100 and 50. If a receipt is missing from the second slice, the third isn't sent, while the first
 * has already been taken. An empty list sends nothing and gives 0.
 */
export async function pushCanonicalNormalizedDevelopmentGraph({
  api,
  deviceId,
  commands,
}: {
  api: LoadDevelopmentRequest;
  deviceId: string;
  commands: readonly SyncCommand[];
}): Promise<{ delivered: number }> {
  for (let start = 0; start < commands.length; start += MOST_COMMANDS) {
    const push = pushOf(deviceId, commands.slice(start, start + MOST_COMMANDS));
    const receipts = await send(push, api);
    if (!receipts) throw new Error('Canonical normalized sync returned no command receipts.');
    requireReceipts(push, receipts, 'Canonical normalized sync omitted a dependency command receipt.');
  }
  return { delivered: commands.length };
}

export async function synchronizeCanonicalNormalizedDevelopmentSnapshot({
  api,
  ...input
}: GraphInput & { api: LoadDevelopmentRequest }): Promise<{ delivered: number; commandCount: number }> {
  const commands = buildCanonicalNormalizedDevelopmentSnapshot(input);
  const { delivered } = await pushCanonicalNormalizedDevelopmentGraph({ ...input, api, commands });
  return { delivered, commandCount: commands.length };
}

interface Flushed {
  attempted: number;
  delivered: number;
  commandIds: readonly string[];
}

/** Sends what is queued now. Accepted loads have no record of their own on the server, and stay. */
export async function flushLoadDevelopmentOutbox({
  repository,
  api,
  adapter,
  limit = MOST_COMMANDS,
}: {
  repository: SQLiteLoadDevelopmentRepository;
  api: LoadDevelopmentRequest;
  adapter: OutboxAdapter;
  limit?: number;
}): Promise<Flushed> {
  // A higher limit is cut to 100, the most that a push may hold. Accepted loads are dropped after
  // the limit applies: 100 due rows with 3 of them make a push of 97.
  const due = await repository.listOutbox(Math.min(MOST_COMMANDS, limit));
  const records = due.filter(({ entityType }) => entityType !== 'accepted_load');
  const commandIds = records.map(({ id }) => id);
  if (records.length === 0) return { attempted: 0, delivered: 0, commandIds };
  // Built before any row is marked, so a row without a scope throws here and leaves the states in
  // the queue untouched.
  const push = createLoadDevelopmentSyncPush(records, adapter);
  for (const id of commandIds) await repository.markOutboxInFlight(id);
  try {
    // A reply without a list of receipts counts as an empty one, and so fails like a missing
    // receipt.
    const receipts = (await send(push, api)) ?? [];
    requireReceipts(push, receipts, 'Canonical sync response omitted one or more command receipts.');
    for (const id of commandIds) await repository.markOutboxDelivered(id);
  } catch (error) {
    const reason = errorText(error, 'Load-development sync failed.');
    // The batch fails as a whole: with one receipt missing, the rows that did get theirs are
    // marked as failed too.
    for (const id of commandIds) await repository.markOutboxFailed(id, reason, nowMs() + RETRY_MS);
    throw error;
  }
  return { attempted: records.length, delivered: records.length, commandIds };
}

/** Introduces the workspaces, reads one page of news, and sends what is queued. */
export async function synchronizeLoadDevelopmentWorkspace({
  cursor = 0,
  onPulledChanges,
  ...host
}: ScopeReconciliation & {
  repository: SQLiteLoadDevelopmentRepository;
  cursor?: number;
  onPulledChanges?: ChangeHandler;
}): Promise<{
  scopes: ReadonlyMap<string, CabinetBootstrapReply>;
  delivered: number;
  nextCursor: number;
}> {
  const { api, device, profiles } = host;
  const scopes = await reconcileLoadDevelopmentScopes(host);
  // Without a handler nothing is pulled and the cursor comes back unchanged, so no news is skipped
  // unread.
  const { nextCursor } = onPulledChanges
    ? await pullLoadDevelopmentChanges({ api, cursor, onChanges: onPulledChanges })
    : { nextCursor: cursor };
  // With no scope at all no row could be placed, so the queue isn't even read.
  if (scopes.size === 0) return { scopes, delivered: 0, nextCursor };
  const adapter: OutboxAdapter = {
    deviceId: device.id,
    // A profile's row is looked up by its own id, other rows by the profile that their payload
    // names. An empty or blank name falls back on the first profile; a name that has no scope
    // throws instead.
    resolveScope({ entityType, entityId }, { rifleProjectileProfileId }) {
      const named = entityType === 'profile' ? entityId : textOf(rifleProjectileProfileId);
      const reply = scopes.get(named.trim() ? named : profiles[0]!.id);
      if (reply) return reply.scope;
      throw new Error('Every projected outbox record needs a reconciled rifle/projectile cabinet scope.');
    },
  };
  const { delivered } = await flushLoadDevelopmentOutbox({ ...host, adapter });
  return { scopes, delivered, nextCursor };
}
