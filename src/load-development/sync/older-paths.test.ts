/*
 * Tests the change-by-change push paths, first against a local server and then with push replies
 * that the test makes up. `planned` gives a phone whose queue holds a workspace and a plan, and
 * sends its requests through `takingPushes`. What arrived is read from the queue, from a second
 * phone or from the sizes of the pushes.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import type { SyncCommand } from '../commands/envelope';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import { projectile, rifle } from '../model/testing/plan-fixture';
import { createDevelopmentId } from '../model/values/ids';
import { createReadyBundle } from '../store/testing/ready-plan';
import {
  pushCanonicalNormalizedDevelopmentGraph,
  synchronizeCanonicalNormalizedDevelopmentSnapshot,
  synchronizeLoadDevelopmentWorkspace,
} from './older-paths';
import { syncCommandAggregate } from './pass/protocol';
import { syncedPhone } from './testing/synced-phone';

interface Pushed {
  deviceId: string;
  commands: SyncCommand[];
}

/** The service as it took single changes: it looks up by itself what versions they build on. */
const takingPushes =
  (api: LoadDevelopmentRequest): LoadDevelopmentRequest =>
  async (path, options) => {
    // Everything but a push goes through unchanged, so introductions and pulls reach the local
    // server as they are.
    if (!path.endsWith('/sync/push')) return api(path, options);
    const { deviceId, commands } = options!.body as Pushed;
    const post = (name: string, body: object, key = '') =>
      api(`/v1/load-development/sync/${name}`, {
        method: 'POST',
        body: { deviceId, ...body },
        headers: { 'Idempotency-Key': key },
      }) as Promise<{ heads: object[] }>;
    // The first command's workspace stands for all of them, so a push in these tests has to keep
    // to one workspace.
    const { workspaceId } = commands[0]!.scope;
    const aggregates = commands.map(syncCommandAggregate);
    // Has to come before the commit, which states these versions as the ones that it builds on.
    const { heads: expectedVersions } = await post('heads', { workspaceId, aggregates, commandIds: [] });
    const transactionId = createDevelopmentId('push');
    // The same id names the transaction in the body and in the header. The reply goes back as the
    // answer to the push, so the receipts are read from it.
    return post('commit', { transactionId, expectedVersions, commands }, transactionId);
  };

/** A phone with a workspace and a plan, and the service that it speaks to. */
async function planned() {
  const server = await startServerWithOwner();
  const phone = await syncedPhone(server);
  const { repository, ownerUserId: accountId } = phone;
  const profile = createRifleProjectileProfile({ accountId, rifle, projectile });
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  // Saved in the order in which they build on each other: the acknowledgement is made from the
  // profile, the bundle from both.
  await repository.saveProfile(profile);
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(createReadyBundle(profile, acknowledgement));
  const device = {
    id: createDevelopmentId('phone'),
    name: '',
    platform: '',
    appVersion: null,
    publicKey: null,
  };
  const api = takingPushes(phone.api);
  return { server, repository, host: { api, device, profiles: [profile], repository } };
}

test('what goes change by change is on the next phone, with all that it means', async () => {
  const { server, repository, host } = await planned();
  const { scopes, delivered } = await synchronizeLoadDevelopmentWorkspace(host);
  // Outstanding rows include failed ones that wait for their next try, so 0 means that nothing was
  // left behind.
  expect([delivered, (await repository.listOutstandingOutbox()).length]).toEqual([5, 0]);
  const { device, api } = host;
  const snapshot = await repository.loadSnapshot();
  const graph = { snapshot, receipts: scopes, deviceId: device.id, api };
  // Sends the same plan once more, now built from the snapshot instead of the queue, which makes
  // more commands than the five queued changes.
  const { commandCount } = await synchronizeCanonicalNormalizedDevelopmentSnapshot(graph);
  expect(commandCount).toBeGreaterThan(5);

  const other = await syncedPhone(server);
  await other.sync();
  expect(await other.repository.loadSnapshot()).toEqual(snapshot);
});

test('without a receipt a change stays in the queue, and waits a while', async () => {
  const { repository, host } = await planned();
  // Only the push is answered here. The scopes still come from the server; without them the flush
  // would never begin.
  const api: LoadDevelopmentRequest = async (path, options) =>
    path.endsWith('/sync/push') ? { receipts: [] } : host.api(path, options);
  const refusal = 'Canonical sync response omitted one or more command receipts.';
  await expect(synchronizeLoadDevelopmentWorkspace({ ...host, api })).rejects.toThrow(refusal);
  // The failed row isn't due for another 30 seconds, so it is missing here and yet outstanding
  // below.
  expect(await repository.listOutbox()).toEqual([]);
  const [first] = await repository.listOutstandingOutbox();
  expect(first).toMatchObject({ state: 'failed', lastError: refusal, attemptCount: 1 });
});

test('a long history goes in slices, and ends at one that was not taken whole', async () => {
  // Ids run from 0 to 249, so 170 falls into the second slice, 100 to 199.
  const commands = Array.from({ length: 250 }, (_, i) => ({ commandId: `${i}` }) as SyncCommand);
  const sizes: number[] = [];
  const api: LoadDevelopmentRequest = async (_, options) => {
    const { commands: receipts } = options!.body as Pushed;
    sizes.push(receipts.length);
    return { receipts: receipts.filter(({ commandId }) => commandId !== '170') };
  };
  const push = (some: SyncCommand[]) =>
    pushCanonicalNormalizedDevelopmentGraph({ api, deviceId: 'phone', commands: some });
  await expect(push(commands)).rejects.toThrow('omitted a dependency command receipt');
  // The last 50 are never sent, since the second slice lacks a receipt.
  expect(sizes).toEqual([100, 100]);
  // Ids 0 to 100 go as slices of 100 and 1, and 170 isn't among them.
  expect(await push(commands.slice(0, 101))).toEqual({ delivered: 101 });
});
