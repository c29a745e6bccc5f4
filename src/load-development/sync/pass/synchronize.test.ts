/*
 * Whole sync passes run here between one server and one or two phones of the same owner. Each test
 * starts its own server, fills a phone's repository through work, and lets the phones sync in
 * turn: what the first sends, the second can only fetch in a later pass. Faults are queued on the
 * server before the pass that is to meet them. What counts is what the repositories hold
 * afterwards, and which requests were made.
 */
import { expect, test, vi } from 'vitest';
import { ROLLED_BACK } from '../../../../local-server/load-development/testing';
import { startServerWithOwner } from '../../../../local-server/testing';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { type SyncedPhone, syncedPhone } from '../testing/synced-phone';

const COMMIT = 'POST /load-development/sync/commit';

/** A workspace with a plan that is ready to load, and a run with one shot. */
async function work({ repository, ownerUserId }: SyncedPhone, members: Partial<typeof rifle> = {}) {
  // The projectile takes its rifleId from this same object, so another id, such as "rifle-2",
  // gives a second workspace whose parts still belong together.
  const owned = { ...rifle, ...members };
  const profile = createRifleProjectileProfile({
    accountId: ownerUserId,
    rifle: owned,
    projectile: { ...projectile, rifleId: owned.id },
  });
  await repository.saveProfile(profile);
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const bundle = createReadyBundle(profile, acknowledgement);
  await repository.savePlanBundle(bundle);
  const planned = createRun({ revision: bundle.revision, acknowledgement });
  const [point] = planned.results;
  const run = updateDevelopmentPointResult(planned, point!.testPointId, { shots: [typedShot(1, 2700)] });
  await repository.saveRun(run);
  return { profile, run, ...bundle };
}

test('what one phone enters is on the other, and nothing goes twice', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await syncedPhone(server), await syncedPhone(server)];
  await work(first);
  expect((await first.sync()).waiting).toEqual([]);
  await second.sync();
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());
  expect(second.putAside).toEqual([]);

  // The second phone has only fetched so far. Had it queued what it fetched as changes of its own,
  // this pass would deliver more than 0.
  for (const phone of [first, second]) {
    expect(await phone.sync()).toMatchObject({ delivered: 0, waiting: [] });
    expect(await phone.repository.listOutstandingOutbox()).toEqual([]);
  }
});

test('a phone introduces itself and its workspaces once, however often the connection is lost', async () => {
  const server = await startServerWithOwner();
  const asked = vi.spyOn(server.server, 'request');
  const phone = await syncedPhone(server);
  await work(phone);
  await work(phone, { id: 'rifle-2' });
  const requestsOf = async (pass: Promise<unknown>) => {
    // Calls of earlier passes are dropped, so each list holds the requests of one pass only.
    asked.mockClear();
    await pass;
    return asked.mock.calls.map(([address]) => String(address).replace(/.*load-development/, ''));
  };
  const first = await requestsOf(phone.sync());
  // For the phone, and for both bullets of unknown diameter.
  expect(first.filter((path) => path === '/capabilities')).toHaveLength(2);
  expect(first.filter((path) => path === '/bootstrap/cabinet')).toHaveLength(2);
  // Each round starts with a pass that may ask for news and nothing else. In the second round this
  // shows that the dropped pull before it didn't make the phone forget its introductions, as a
  // refusal would.
  for (let losses = 0; losses < 2; losses += 1) {
    expect(await requestsOf(phone.sync())).toEqual([expect.stringContaining('/sync/pull?')]);
    server.server.faults.next('GET /load-development/sync/pull', { kind: 'drop' });
    await expect(phone.sync()).rejects.toThrow();
  }
});

test('a commit whose reply was lost counts once, and one that the server took back goes again', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await syncedPhone(server), await syncedPhone(server)];
  await work(first);
  server.server.faults.next(COMMIT, { kind: 'lose-reply' });
  await expect(first.sync()).rejects.toThrow();
  // A commit is confirmed only once its receipt has been read, so it is still written down here
  // and goes first in the next pass.
  expect(await first.repository.loadPendingSyncTransaction()).not.toBeNull();
  // This meets the retained commit. Its proven rollback counts as 0 delivered and doesn't end the
  // pass, so the same pass can send the changes again from the queue.
  server.server.faults.next(COMMIT, ROLLED_BACK);
  await first.sync();
  await second.sync();
  expect(await first.repository.listOutstandingOutbox()).toEqual([]);
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());
});

test('a rifle without a chambering keeps its own workspace from the server, and no other', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await syncedPhone(server), await syncedPhone(server)];
  // The workspace that can't be introduced is saved first, so its failure would show if it kept
  // the one after it from going.
  const { profile } = await work(first, { id: 'rifle-2', calibre: '' });
  await work(first);
  const { workspaceProblems } = await first.sync();
  // The whole object is compared: a problem with the other workspace would fail here, too.
  expect(workspaceProblems).toEqual({
    [profile.id]: 'Rifle chambering is required before canonical cabinet bootstrap.',
  });
  await second.sync();
  expect((await second.repository.loadSnapshot()).profiles).toHaveLength(1);
});
