import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import { membersOf } from '../../../shared/stored-values';
import { registerLoadDevelopmentDevice } from '../device';
import { type Introductions, introduceWorkspaces } from './introduce';
import type { UnifiedSyncOptions, UnifiedSyncResult } from './options';
import { createReading, OvertakenError, type Reading } from './reading';
import { type Sent, sendQueue } from './send';
import { ProvenRollbackError, transmit } from './transmit';

async function requireAtomicSync(api: LoadDevelopmentRequest): Promise<void> {
  const { atomicWorkspaceSync } = membersOf(await api('/v1/load-development/capabilities'));
  if (atomicWorkspaceSync === 1) return;
  throw new Error(
    'Server update required for resumable atomic workspace sync. Local data remains stored; do not repeat Save.',
  );
}

const SET_BACK = JSON.stringify({ outcome: 'The server was put back from a backup.' });

/** A commit whose outcome nobody has heard goes first, just as it was sent; gives how many changes it settled. */
async function sendRetained(options: UnifiedSyncOptions, reading: Reading): Promise<number> {
  const { api, repository, device } = options;
  const retained = await repository.loadPendingSyncTransaction();
  if (!retained) return 0;
  if (await reading.isSetBack()) {
    // Other phones may have seen it, and would pass it over. So its changes go under new names.
    await repository.rejectSyncTransaction({ ...retained, receiptJson: SET_BACK });
    return 0;
  }
  // A backup of this phone may have brought it from another one.
  const { deviceId } = membersOf(JSON.parse(retained.requestBodyJson));
  if (deviceId !== device.id) {
    await registerLoadDevelopmentDevice({ api, device: { ...device, id: String(deviceId) } });
  }
  try {
    await transmit(retained, options, reading);
    return retained.outboxIds.length;
  } catch (error) {
    if (error instanceof ProvenRollbackError) return 0;
    throw error;
  }
}

/** So often in a row, another phone may be faster. */
const MOST_REPETITIONS = 3;

async function synchronize(options: UnifiedSyncOptions): Promise<UnifiedSyncResult> {
  const { api, repository, device } = options;
  const introductions: Introductions = { scopes: new Map(), problems: new Map() };
  const reading = createReading(options);

  await requireAtomicSync(api);
  await registerLoadDevelopmentDevice({ api, device });
  let delivered = await sendRetained(options, reading);
  await introduceWorkspaces(options, (await repository.loadSnapshot()).profiles, introductions);
  await reading.readNews();
  await repository.queueUntoldWorkspaces();

  for (let repetitions = 0; ; repetitions += 1) {
    const sent: Sent = { delivered: 0, waiting: [] };
    try {
      await sendQueue(options, introductions, reading, sent);
      await reading.readNews();
      const { scopes, problems } = introductions;
      return {
        scopes,
        delivered: delivered + sent.delivered,
        nextCursor: reading.cursor(),
        workspaceProblems: Object.fromEntries(problems),
        waiting: sent.waiting,
      };
    } catch (error) {
      if (!(error instanceof OvertakenError)) throw error;
      if (sent.delivered > 0) repetitions = 0;
      if (repetitions === MOST_REPETITIONS) throw error;
      delivered += sent.delivered;
      await reading.readNews();
    }
  }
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
