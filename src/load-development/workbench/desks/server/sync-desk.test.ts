import { expect, test, vi } from 'vitest';
import { createDevelopmentSyncState } from '../../../../account/development-session/sync-state';
import { ownerPhone } from '../../../restore/testing/owner-phone';
import { openWorkspace, writePlan } from '../../../restore/testing/used-phone';

test('a question about a plan comes with the other phone’s revision of it', async () => {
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
  await expect(second.synchronise()).rejects.toThrow('Choose the phone or server copy');
  const reasons = second.workbench.getState().snapshot.revisions.map(({ changeReason }) => changeReason);
  expect(reasons).toEqual(expect.arrayContaining(['Smaller steps', 'Fewer rounds']));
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
    time.pass(5000);
    return getState().state === 'queued';
  };
  await vi.waitUntil(isQueued, { timeout: 10_000 });
});
