/*
 * Lets a second, empty phone of the same owner fetch what a first one has developed, against a
 * local server. The connection is a bare store that the tests set by hand, so they decide when the
 * restore may begin and through which request function. A restore starts in the same step in which
 * its last condition is met, which is why `ended` can be awaited directly after connecting.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Fault } from '../../../../../local-server/faults';
import { startServerWithOwner } from '../../../../../local-server/testing';
import {
  type DevelopmentConnection,
  ESTABLISHING,
} from '../../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../../account/development-session/request';
import { sha256Bytes } from '../../../../shared/sha256';
import { systemTimers } from '../../../../shared/timers';
import { memoryFiles } from '../../../../testing/memory-files';
import { memorySecureStore } from '../../../../testing/test-platform';
import { createDevelopmentId } from '../../../model/values/ids';
import { developedPhone } from '../../../restore/testing/developed-phone';
import { emptyDatabase } from '../../../store/testing/open-store';
import { createWorkbench } from '../../workbench';
import { areRecordsToCome, createOwnerRestore } from './owner-restore';

/** An owner who has developed a load takes another phone, and isn't connected yet. */
async function newPhone() {
  const server = await startServerWithOwner();
  const first = await developedPhone(server);
  const { ownerUserId, api } = first;
  const workbench = createWorkbench({
    ownerUserId,
    database: emptyDatabase(),
    secureStore: memorySecureStore(),
  });
  const connection = createStore<
    Pick<DevelopmentConnection, 'loadDevelopmentRequest' | 'connectedDevelopmentReason'>
  >(() => ({ loadDevelopmentRequest: null, connectedDevelopmentReason: '' }));
  const restore = createOwnerRestore({
    workbench,
    connection: { ...connection, reconnect: () => {} } as never,
    timers: systemTimers,
    files: memoryFiles(),
    sha256: async (bytes) => sha256Bytes(bytes),
  });
  onTestFinished(restore.close);
  const doing: string[] = [];
  // Runs at each change of the state, so a text may be noted twice when another field changes. The
  // null at the end isn't noted.
  restore.subscribe((state) => state.doing && doing.push(state.doing));
  return {
    server,
    first,
    workbench,
    restore,
    doing,
    connection,
    // Only a missing argument gives the first phone's `api`; null is passed on and cuts the
    // connection.
    connect: (request: LoadDevelopmentRequest | null = api) =>
      connection.setState({ loadDevelopmentRequest: request }),
    ended: () => vi.waitUntil(() => !restore.isRestoring()),
  };
}

test('a new phone gets everything by itself, photos last', async () => {
  const { first, workbench, restore, doing, connect, ended } = await newPhone();
  await workbench.open();
  // An open workbench alone starts nothing without a request function.
  expect(restore.getState().phase).toBe('waiting');
  connect();
  await ended();
  const outcome = 'Your load development is here again · plans: 1 · runs: 1';
  expect(restore.getState()).toEqual({ phase: 'ended', doing: null, outcome, leftOut: [] });
  expect(workbench.getState().snapshot).toEqual(await first.repository.loadSnapshot());
  const { id, sourceFingerprint } = first.photo;
  expect(await workbench.repository().findMediaLocation('evidence', id, sourceFingerprint!)).toBeTruthy();
  expect(doing).toContain('Reading your records · 100 %');
  // Clearing `doing` at the end adds no entry, so the last one is the count of files.
  expect(doing.at(-1)).toBe('Photos and files · 1 of 1');

  // There is more by now.
  const [run] = workbench.getState().snapshot.runs;
  // New ids keep the copy from replacing the stored results, and the nested records are emptied
  // because they would bring their old ids along.
  const results = run!.results.map((result) => ({
    ...{ ...result, id: createDevelopmentId('result') },
    ...{ shots: [], captures: [], functionObservations: [] },
  }));
  await workbench.repository().saveRun({ ...run!, id: createDevelopmentId('run'), results });
  await workbench.refresh();
  // The outcome said `runs: 1`. With two runs the sentence for the current snapshot reads `runs:
  // 2`, and an outcome that differs from it is cleared.
  expect(restore.getState().outcome).toBe('');

  // Once is enough.
  connect(null);
  // A new connection makes the restore consider again, but it begins only from `waiting`, and the
  // phase is `ended`.
  connect();
  expect(restore.isRestoring()).toBe(false);
});

test.each<[said: string, fault: Fault]>([
  ['Closed for repairs.', { kind: 'status', status: 503, body: { detail: 'Closed for repairs.' } }],
  ['The server could not be reached.', { kind: 'drop' }],
])('a failure says why, and the owner can try again: %s', async (said, fault) => {
  const { server, workbench, restore, connect, ended } = await newPhone();
  server.server.faults.next('GET /load-development/workspace', fault);
  // Connects before the workbench is open, the other way round than above: here it is the opening
  // that starts the restore.
  connect();
  await workbench.open();
  await ended();
  expect(restore.getState()).toMatchObject({ phase: 'failed', outcome: expect.stringContaining(said) });
  expect(workbench.getState().snapshot.profiles).toEqual([]);
  // The connection is still there, so this puts `failed` back to `waiting` and begins again at
  // once.
  restore.retry();
  await ended();
  expect(restore.getState().phase).toBe('ended');
  expect(workbench.getState().snapshot.profiles).toHaveLength(1);
});

test('what was saved but not shown is shown by the next try', async () => {
  const { workbench, restore, connect, ended } = await newPhone();
  await workbench.open();
  // Taken before the spy replaces it, and bound below because it is called apart from its
  // repository.
  const { loadSnapshot } = workbench.repository();
  // The restore loads the snapshot once before it fetches and once after it has saved. The first
  // load goes through and the second fails, which leaves the records in the database but not on
  // show. Later loads are real again.
  vi.spyOn(workbench.repository(), 'loadSnapshot')
    .mockImplementationOnce(loadSnapshot.bind(workbench.repository()))
    .mockRejectedValueOnce(new Error('It took too long.'));
  connect();
  await ended();
  expect(restore.getState().outcome).toContain('It took too long.');
  // The refresh at the start of this try finds the saved records, so they aren't fetched a second
  // time.
  restore.retry();
  await ended();
  expect(restore.getState().phase).toBe('ended');
  expect(workbench.getState().snapshot.runs).toHaveLength(1);
});

test('no workspace is begun while the way to the server is being opened', async () => {
  const { workbench, restore, connection, connect } = await newPhone();
  await workbench.open();
  expect(areRecordsToCome(restore.getState())).toBe(false);
  connection.setState({ connectedDevelopmentReason: ESTABLISHING });
  // The phase is still `waiting`; what counts is that `doing` now says that the phone is
  // connecting.
  expect(areRecordsToCome(restore.getState())).toBe(true);
  connection.setState({ connectedDevelopmentReason: 'Closed for repairs.' });
  // Any other reason sets `doing` back to null, so the owner may begin a workspace without the
  // server.
  expect(areRecordsToCome(restore.getState())).toBe(false);
  connect();
  // True through the phase this time, which is `records` as soon as there is a request function.
  expect(areRecordsToCome(restore.getState())).toBe(true);
});

test.each(['before', 'while'])(
  'whoever began a workspace %s the server answered is given nothing',
  async (when) => {
    const { first, workbench, restore, connect, ended } = await newPhone();
    await workbench.open();
    const { rifle, projectile } = (await first.repository.loadSnapshot()).profiles[0]!;
    const begin = () => workbench.do.openWorkspace(rifle, projectile);
    if (when === 'before') await begin();
    // In the `while` case the workspace is begun after the server has replied but before the
    // restore sees the reply, so its second look at the profiles stops it from saving. In the
    // `before` case the restore doesn't start, and this function isn't called by it.
    connect(async (...asked) => {
      const reply = await first.api(...asked);
      if (when === 'while') await begin();
      return reply;
    });
    await ended();
    expect(restore.getState()).toMatchObject({ outcome: '', leftOut: [] });
    // `[{}]` fits a list of exactly one profile, whatever it holds. The first phone's plan must
    // not have come along.
    expect(workbench.getState().snapshot).toMatchObject({ profiles: [{}], plans: [] });
  },
);
