/*
 * Runs scope reconciliation against a started local server instead of a mocked reply. Each phone
 * gets its own empty database, secure store and profile, while the owner comes from the shared
 * server. Results are read back from the phone's repository, so the tests cover what was stored
 * and not just what was answered.
 */
import { expect, test } from 'vitest';
import { openDevelopmentService } from '../../../local-server/load-development/testing';
import { startServerWithOwner } from '../../../local-server/testing';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { memorySecureStore } from '../../testing/test-platform';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import { projectile, rifle } from '../model/testing/plan-fixture';
import { createLoadDevelopmentRepository } from '../store/repository';
import { emptyDatabase } from '../store/testing/open-store';
import {
  NULLABLE_PROJECTILE_DIAMETER_SERVER_UPDATE_REQUIRED,
  reconcileLoadDevelopmentScopes,
} from './cabinet-scopes';
import { loadOrCreateDevelopmentDeviceRegistration } from './device';

/** A new phone of the server's owner, with one workspace. */
async function phone(
  server: Awaited<ReturnType<typeof startServerWithOwner>>,
  calibre: string | null = '6.5 mm',
) {
  const { api, ownerUserId: accountId } = await openDevelopmentService(server, server.owner);
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), accountId);
  const profile = createRifleProjectileProfile({ accountId, rifle: { ...rifle, calibre }, projectile });
  await repository.saveProfile(profile);
  const device = await loadOrCreateDevelopmentDeviceRegistration(memorySecureStore());
  // The api can be swapped for one call while device, profile and repository stay the same.
  const reconcile = (over = api) =>
    reconcileLoadDevelopmentScopes({ api: over, device, profiles: [profile], repository });
  const scope = async () => (await repository.loadSnapshot()).profiles[0]?.canonicalScope;
  return { api, reconcile, scope };
}

test('two phones that open the same rifle and projectile get the same ids, and keep them', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await phone(server), await phone(server)];
  await first.reconcile();
  await first.reconcile();
  await second.reconcile();
  const scope = await first.scope();
  // Five scope ids and three version ids make eight. The set drops duplicates, so two equal ids
  // would give 7, and a scope that was never stored gives 0.
  expect(new Set(Object.values(scope ?? {})).size).toBe(8);
  expect(await second.scope()).toEqual(scope);
});

test('a workspace that the service can’t take yet says what is missing', async () => {
  const server = await startServerWithOwner();
  const { api, reconcile, scope } = await phone(server, null);
  await expect(reconcile()).rejects.toThrow(
    'Rifle chambering is required before canonical cabinet bootstrap.',
  );
  // Only the capabilities answer is replaced, and its versions stop at 2. The calibre is still
  // missing, yet the error is now about the diameter, because capabilities are checked before any
  // body is built.
  const older: LoadDevelopmentRequest = async (path, options) =>
    path.endsWith('capabilities') ? { workspaceSchemaVersions: [1, 2] } : api(path, options);
  await expect(reconcile(older)).rejects.toThrow(NULLABLE_PROJECTILE_DIAMETER_SERVER_UPDATE_REQUIRED);
  // Neither failed attempt may leave a scope behind.
  expect(await scope()).toBeNull();
});
