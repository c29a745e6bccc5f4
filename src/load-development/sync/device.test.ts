/*
 * Checks that a phone's id lives in its secure store, apart from the database with its records.
 * The first test reads and replaces stored ids; the second opens one database with another secure
 * store and follows which ids the server is told.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import { memorySecureStore } from '../../testing/test-platform';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import { projectile, rifle } from '../model/testing/plan-fixture';
import { isDevelopmentUuid } from '../model/values/ids';
import { loadOrCreateDevelopmentDeviceRegistration as loadDevice } from './device';
import { syncedPhone } from './testing/synced-phone';

const KEY = 'quenlark.load-development.device-id.v1';

test('a phone keeps its id, and gets another one only for a damaged one', async () => {
  const id = 'A3C1F0DE-1111-4222-8333-444455556666';
  expect((await loadDevice(memorySecureStore(new Map([[KEY, id]])))).id).toBe(id);
  // An empty text, a first group of seven digits, and a UUID whose version digit is 5 instead of
  // 4.
  for (const damaged of ['', id.slice(1), id.replace('-4', '-5')]) {
    const store = memorySecureStore(new Map([[KEY, damaged]]));
    const device = await loadDevice(store);
    expect(device.id).not.toBe(damaged);
    expect(isDevelopmentUuid(device.id)).toBe(true);
    expect(await loadDevice(store)).toEqual(device);
  }
});

test('a commit from another phone’s backup goes under that phone’s id, once the server knows it', async () => {
  const given = await startServerWithOwner();
  const asked: string[] = [];
  const request = (address: string, init?: RequestInit) => {
    const [name] = /devices$|commit$/.exec(address) ?? [];
    if (name) {
      // A commit names its phone as deviceId, a registration as id.
      const { deviceId, id } = JSON.parse(String(init?.body));
      asked.push(`${name} ${deviceId ?? id}`);
    }
    return given.server.request(address, init);
  };
  const server = { ...given, server: { ...given.server, request } };
  const former = await syncedPhone(server);
  const { repository, ownerUserId: accountId, database } = former;
  await repository.saveProfile(createRifleProjectileProfile({ accountId, rifle, projectile }));
  // The failed commit stays in the shared database under the first phone's id, and the second
  // phone has to send it so.
  given.server.faults.next('POST /load-development/sync/commit', { kind: 'drop' });
  await expect(former.sync()).rejects.toThrow();

  // The first phone's own requests were noted as well and would spoil the order expected below.
  asked.length = 0;
  const phone = await syncedPhone(server, database);
  await phone.sync();
  const [own, other] = [(await loadDevice(phone.secureStore)).id, (await loadDevice(former.secureStore)).id];
  expect(asked).toEqual([`devices ${own}`, `devices ${other}`, `commit ${other}`]);
  expect(await phone.repository.listOutstandingOutbox()).toEqual([]);
});
