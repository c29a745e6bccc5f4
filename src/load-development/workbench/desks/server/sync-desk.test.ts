/*
 * Drives phones made by ownerPhone against a server whose replies can be replaced and a clock that
 * the tests move by hand, to check what the sync desk tells and when it tries again. A phone made
 * from another one gets at the same records, so a change goes out with one phone's pass and
 * arrives with the other's. Conflicts are read from the desk's own store, and what the owner reads
 * from the app-wide sync state. Passes end some time after the clock has moved, hence the waiting
 * with vi.waitUntil.
 */
import { expect, test, vi } from 'vitest';
import { createDevelopmentSyncState } from '../../../../account/development-session/sync-state';
import { LOOK_EVERY_MS } from '../../../../account/record-sync/last-heard';
import { createOtherPhones } from '../../../../core/other-phones';
import { ownerPhone } from '../../../restore/testing/owner-phone';
import { openWorkspace, writePlan } from '../../../restore/testing/used-phone';
import { createLoadDevelopmentConflictResolutionRequest } from '../../../screens/sync/conflict-choice';

type OwnerPhone = Awaited<ReturnType<typeof ownerPhone>>;

test('a question about a plan comes with the other phone’s revision of it, in which the plan goes on once it is chosen', async () => {
  const first = await ownerPhone();
  await openWorkspace(first);
  await writePlan(first);
  await first.synchronise();
  const { route } = first.workbench.getState();
  const second = await ownerPhone(first);
  await second.synchronise();
  second.workbench.goTo(route);

  await first.workbench.do.commitRevision({ title: 'Coarser' }, 'Fewer rounds');
  await first.synchronise();
  await second.workbench.do.commitRevision({ title: 'Finer' }, 'Smaller steps');
  // Both phones commit on top of the same revision, so the server's copy has moved on when the
  // second sends its own. The desk ends the waiting pass with its sentence for a conflict.
  await expect(second.synchronise()).rejects.toThrow('Choose the phone or server copy');
  // The desk refreshes the workbench even after an exchange that failed. Without that the owner
  // would have to choose without seeing the other revision.
  const reasons = second.workbench.getState().snapshot.revisions.map(({ changeReason }) => changeReason);
  expect(reasons).toEqual(expect.arrayContaining(['Smaller steps', 'Fewer rounds']));

  // What the other phone changes before the owner has chosen belongs to the question.
  await first.workbench.do.commitRevision({ title: 'Coarsest' }, 'Fewest rounds');
  await expect(first.synchronise()).resolves.toMatchObject({ conflict: null });
  const [plan] = first.workbench.getState().snapshot.plans;
  const { getState } = second.core.subject(createDevelopmentSyncState);
  // A conflict doesn't stop the looks: the desk plans the next one when it fails, and that look
  // replaces the stored conflict by one with the newer remote version.
  second.time.pass(LOOK_EVERY_MS);
  await vi.waitUntil(() => second.sync.getState().conflict?.remotePayload.updatedAt === plan?.updatedAt);
  expect(getState().state).toBe('conflict');

  // What was typed into the version that is given up stays in a draft.
  const { sync, planEditors, workbench } = second;
  await vi.waitUntil(() => planEditors.getState().editor?.revision.changeReason === 'Smaller steps');
  // Taken before the choice, because the draft belongs to the revision that is about to lose and
  // is looked up by this id afterwards.
  const given = workbench.place().revision!;
  planEditors.getState().editor!.edit((typed) => ({ ...typed, title: 'Finest', canonicalDirty: true }));
  const conflict = sync.getState().conflict!;
  await sync.resolve(createLoadDevelopmentConflictResolutionRequest(conflict, 'accept_remote'));
  await vi.waitUntil(() => planEditors.getState().editor?.revision.changeReason === 'Fewest rounds');
  expect(planEditors.getState()).toMatchObject({
    editor: { saved: { title: 'Coarsest' } },
    otherDrafts: [given.id],
  });
});

test('a server that is heard again but lets nobody in isn’t told as offline', async () => {
  const { core, connection, time } = await ownerPhone();
  const { getState } = core.subject(createDevelopmentSyncState);
  core.session.happened({ type: 'serverLost' });
  await vi.waitUntil(() => getState().state === 'offline');
  connection.replies['/auth/load-development-session'] = () =>
    Response.json({ detail: 'Sign in first.' }, { status: 401 });
  core.session.happened({ type: 'serverHeard' });
  const isQueued = () => {
    // The desk tells a missing way to a reachable server as queued after 5000 ms. That wait may
    // begin between two polls, so each poll passes the whole of it again.
    time.pass(5000);
    return getState().state === 'queued';
  };
  await vi.waitUntil(isQueued);
});

test('what is saved while a look waits for a slow server isn’t told as synchronized', async () => {
  const phone = await ownerPhone();
  await openWorkspace(phone);
  await phone.synchronise();
  const { core, connection, time } = phone;
  const { getState } = core.subject(createDevelopmentSyncState);
  let answer: ((reply: Response) => void) | undefined;
  connection.replies['&limit=200'] = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  time.pass(LOOK_EVERY_MS);
  await vi.waitUntil(() => answer);
  expect(getState().state).toBe('synchronized');
  await writePlan(phone);
  // A look is told as checking after 5000 ms, an ordinary attempt after 500 ms. Saving during the
  // look switches to the shorter wait.
  time.pass(500);
  expect(getState().state).toBe('checking');

  connection.replies = {};
  answer!(Response.json({ detail: 'Too busy.' }, { status: 503 }));
  await vi.waitUntil(() => getState().state === 'synchronized');
});

test('a failed attempt is told as the last one, and the next follows by itself', async () => {
  const phone = await ownerPhone();
  await openWorkspace(phone);
  await phone.synchronise();
  const { core, connection, time } = phone;
  const { getState } = core.subject(createDevelopmentSyncState);
  connection.replies['&limit=200'] = () => Response.json({ detail: 'Too busy.' }, { status: 503 });
  await expect(phone.synchronise()).rejects.toThrow('Too busy.');
  expect(getState()).toEqual({
    state: 'error',
    detail: 'It tries again by itself. Last attempt: Too busy.',
  });
  connection.replies = {};
  // The first failure after a success waits 15 000 × 2^0 = 15 000 ms; a second in a row would wait
  // 30 000 ms.
  time.pass(15_000);
  await vi.waitUntil(() => getState().state === 'synchronized');
});

test('a look at a server that knows the phone is one request', async () => {
  const phone = await ownerPhone();
  await openWorkspace(phone);
  await phone.synchronise();
  const { requests } = phone.connection;
  requests.length = 0;
  phone.time.pass(LOOK_EVERY_MS);
  await vi.waitUntil(() => requests.length > 0);
  await phone.synchronise();
  // One request belongs to the look and one to the pass asked for after it, so a look that needed
  // more would raise the count.
  expect(requests).toHaveLength(2);
});

test.each([
  ['presses SYNC NOW', ({ account }: OwnerPhone) => account.syncNow()],
  ['opens a page', ({ core }: OwnerPhone) => core.navigation.goTo({ tab: 'records', recordTab: 'loads' })],
  ['prints targets', ({ core }: OwnerPhone) => core.subject(createOtherPhones).hearFirst()],
])('whoever %s hears of a plan that another phone has made a moment ago', async (_, act) => {
  const first = await ownerPhone();
  await openWorkspace(first);
  await first.synchronise();
  const second = await ownerPhone(first);
  await second.synchronise();
  await writePlan(first);
  await first.synchronise();
  // The desk's lookSoon starts nothing while the server was heard within RECENT_MS, so the last
  // pass has to grow old first.
  second.time.pass(30_000);
  const plans = () => second.workbench.getState().snapshot.plans.length;
  const before = plans();
  await act(second);
  await vi.waitUntil(() => plans() > before);
});
