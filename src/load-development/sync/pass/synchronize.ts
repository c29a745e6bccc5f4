import { isUnreachable } from '../../../shared/server-reply';
import { membersOf } from '../../../shared/stored-values';
import { registerLoadDevelopmentDevice } from '../device';
import { forgetIntroductions, introducePhone, introduceWorkspaces, noIntroductions } from './introduce';
import type { UnifiedSyncOptions, UnifiedSyncResult } from './options';
import { createReading, OvertakenError, type Reading } from './reading';
import { type Sent, sendQueue } from './send';
import { ProvenRollbackError, transmit } from './transmit';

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

async function synchronize(given: UnifiedSyncOptions): Promise<UnifiedSyncResult> {
  const { repository, recount, introductions = noIntroductions() } = given;
  const options: UnifiedSyncOptions = {
    ...given,
    recount: {
      ...recount,
      async set() {
        forgetIntroductions(introductions);
        await recount.set();
      },
    },
  };
  const reading = createReading(options);

  introductions.areOld = introductions.isPhoneKnown;
  await introducePhone(options, introductions);
  let delivered = await sendRetained(options, reading);
  const { profiles } = await repository.loadSnapshot();
  const strangers = profiles.filter(({ id }) => !introductions.scopes.has(id));
  await introduceWorkspaces(options, strangers, introductions);
  await reading.readNews();
  await repository.queueUntoldWorkspaces();

  for (let repetitions = 0; ; repetitions += 1) {
    const sent: Sent = { commits: 0, delivered: 0, waiting: [] };
    try {
      await sendQueue(options, introductions, reading, sent);
      if (sent.commits > 0) await reading.readNews();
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
      // The server may say so because it doesn't know the phone any more.
      if (error instanceof ProvenRollbackError) forgetIntroductions(introductions);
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
    synchronize(options)
      .catch((error) => {
        // Whoever refuses something may not know the phone any more. A lost connection doesn't say that.
        if (options.introductions && !isUnreachable(error)) forgetIntroductions(options.introductions);
        throw error;
      })
      .finally(() => {
        if (running.get(key) === pass) running.delete(key);
      });
  running.set(key, pass);
  return pass;
}
