import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import { membersOf } from '../../../shared/stored-values';
import { registerLoadDevelopmentDevice } from '../device';
import { type Introductions, introduceWorkspaces } from './introduce';
import type { UnifiedSyncOptions, UnifiedSyncResult } from './options';
import { isCommitted } from './preflight';
import type { AtomicSyncReceipt } from './protocol';
import { pullAll, readHeard, ServerSetBackError } from './pull-all';
import { sendQueue } from './send';
import { ProvenRollbackError, transmit } from './transmit';

async function requireAtomicSync(api: LoadDevelopmentRequest): Promise<void> {
  const { atomicWorkspaceSync } = membersOf(await api('/v1/load-development/capabilities'));
  if (atomicWorkspaceSync === 1) return;
  throw new Error(
    'Server update required for resumable atomic workspace sync. Local data remains stored; do not repeat Save.',
  );
}

/** A commit whose outcome nobody has heard goes first, just as it was sent; gives how many changes it settled. */
async function sendRetained(options: UnifiedSyncOptions): Promise<number> {
  const { api, repository, device } = options;
  const retained = await repository.loadPendingSyncTransaction();
  if (!retained) return 0;
  // A backup of this phone may have brought it from another one.
  const { deviceId } = membersOf(JSON.parse(retained.requestBodyJson));
  if (deviceId !== device.id) {
    await registerLoadDevelopmentDevice({ api, device: { ...device, id: String(deviceId) } });
  }
  try {
    await transmit(retained, options);
    return retained.outboxIds.length;
  } catch (error) {
    if (error instanceof ProvenRollbackError) return 0;
    throw error;
  }
}

/** The receipts' places in the server's history, if nobody else wrote anything between this phone's last look and them. */
function cursorAfter(cursor: number, { receipts }: AtomicSyncReceipt): number {
  const places = receipts.map((receipt) => receipt.cursor).sort((a, b) => a - b);
  const isNext = places.every((place, i) => place === cursor + 1 + i);
  return isNext ? cursor + places.length : cursor;
}

/** Another phone was faster: what it sent is read first, and then everything goes again. */
const MOST_ROLLBACKS = 3;

async function synchronize(options: UnifiedSyncOptions): Promise<UnifiedSyncResult> {
  const { api, repository, device } = options;
  const introductions: Introductions = { scopes: new Map(), problems: new Map() };

  await requireAtomicSync(api);
  await registerLoadDevelopmentDevice({ api, device });
  let delivered = await sendRetained(options);
  await introduceWorkspaces(options, (await repository.loadSnapshot()).profiles, introductions);

  let cursor = await pullNews(options);
  const onCommitted = async (receipt: AtomicSyncReceipt) => {
    const reached = cursorAfter(cursor, receipt);
    // What won't be read again is known now to stand behind all that others have sent.
    if (reached > cursor) {
      await repository.noteShownCommands(receipt.receipts.map(({ commandId }) => commandId));
    }
    cursor = reached;
  };
  for (let rollbacks = 0; ; rollbacks += 1) {
    try {
      const sent = await sendQueue(options, introductions, onCommitted);
      delivered += sent.delivered;
      cursor = await pullAll(options, cursor);
      const { scopes, problems } = introductions;
      return {
        scopes,
        delivered,
        nextCursor: cursor,
        workspaceProblems: Object.fromEntries(problems),
        waiting: sent.waiting,
      };
    } catch (error) {
      if (!(error instanceof ProvenRollbackError) || rollbacks === MOST_ROLLBACKS) throw error;
      cursor = await pullAll(options, cursor);
    }
  }
}

/** Reads what others have entered. */
async function pullNews(options: UnifiedSyncOptions): Promise<number> {
  const { recount } = options;
  if (await hasForgotten(options)) await recount.set();
  if (await recount.isSet()) return pullEverything(options);
  try {
    return await pullAll(options, options.cursor);
  } catch (error) {
    if (!(error instanceof ServerSetBackError)) throw error;
    await recount.set();
    return pullEverything(options);
  }
}

/** A server that was put back from a backup may have got ahead of this phone again, and still lack what it sent. */
async function hasForgotten({ api, device, repository }: UnifiedSyncOptions): Promise<boolean> {
  const last = await repository.lastConfirmedCommand();
  return last !== null && !(await isCommitted(last, { api, deviceId: device.id }));
}

/**
 * Reads the server's whole history, and queues what it lacks: an archive brought it, or the server has lost it. What this
 * phone has sent itself comes first, so that it isn't taken for older than what others have made since.
 */
async function pullEverything(options: UnifiedSyncOptions): Promise<number> {
  const { api, repository, recount } = options;
  const heard = await readHeard({ api });
  await repository.queueUnheardRecords(heard, { onlyOwn: true });
  const cursor = await pullAll(options, 0);
  await repository.queueUnheardRecords(heard);
  await recount.clear();
  return cursor;
}

const running = new Map<string, Promise<UnifiedSyncResult>>();

/** One pass that brings the phone and the server in step. Whoever asks while one is under way gets that one. */
export function synchronizeUnifiedLoadDevelopmentWorkspace(
  options: UnifiedSyncOptions,
): Promise<UnifiedSyncResult> {
  const key = `${options.repository.accountId}:${options.device.id}`;
  const pass =
    running.get(key) ??
    synchronize(options).finally(() => {
      if (running.get(key) === pass) running.delete(key);
    });
  running.set(key, pass);
  return pass;
}
