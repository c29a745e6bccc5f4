/*
 * Checks, with a local server and two phones, what becomes of records that the server loses when
 * it is started again from an older copy of its data. Each test begins with `openPair`, syncs
 * something that the copy doesn't hold, calls `putBack` and goes on with the phones that this
 * returns. The order of the syncs then decides which phone tells the server first and which one
 * meets a difference.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { OWNER, startServer, startServerWithOwner } from '../../../../local-server/testing';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { updateDevelopmentPointResult, updateDevelopmentRun } from '../../model/runs/runs';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { createDevelopmentId } from '../../model/values/ids';
import { isLoadDevelopmentSyncConflictError } from '../../store/sync/conflict-error';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { type SyncedPhone, syncedPhone } from '../testing/synced-phone';
import { readHeard } from './pull-all';

/** Two phones in step over one run, and a way to put the server back to this moment. */
async function openPair() {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-server-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const [dataFolder, backup] = [join(folder, 'data'), join(folder, 'backup')];
  const server = await startServerWithOwner({ dataFolder });
  const phones = [await syncedPhone(server), await syncedPhone(server)] as const;
  const [{ repository, ownerUserId }] = phones;
  const profile = createRifleProjectileProfile({ accountId: ownerUserId, rifle, projectile });
  await repository.saveProfile(profile);
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const bundle = createReadyBundle(profile, acknowledgement);
  await repository.savePlanBundle(bundle);
  await repository.saveRun(createRun({ ...bundle, acknowledgement }));
  // One after the other: the first phone sends the records that it has just saved, so that the
  // second finds them on the server.
  for (const phone of phones) await phone.sync();
  // Whatever is synced after this copy is what the server loses.
  cpSync(dataFolder, backup, { recursive: true });

  return {
    phones,
    async putBack() {
      await server.stop();
      const restored = startServer({ dataFolder: backup });
      const owner = await restored.signIn('POST /auth/login', OWNER);
      // The database and the secure store are handed on, so the phones go on with what they had
      // stored; only the server's side is set back.
      const [first, second] = phones.map(({ database, secureStore }) =>
        syncedPhone({ ...server, ...restored, owner }, database, secureStore),
      );
      return [await first!, await second!] as const;
    },
  };
}

/**
 * Takes the first run, so the tests call it while a phone holds just one.
 */
const runOf = async ({ repository }: SyncedPhone) => (await repository.loadSnapshot()).runs[0]!;

const edit = async (phone: SyncedPhone, members: Partial<DevelopmentRun>) =>
  phone.repository.saveRun(updateDevelopmentRun(await runOf(phone), members));

test('a server that was put back from a backup hears again what it has lost', async () => {
  const { phones, putBack } = await openPair();
  await edit(phones[0], { notes: 'Gusts' });
  await phones[0].sync();
  const [first, second] = await putBack();
  await second.sync();
  // The second phone never had the note, so only this sync can bring it back to the server.
  await first.sync();
  await second.sync();
  expect((await runOf(second)).notes).toBe('Gusts');
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());
  expect(await first.sync()).toMatchObject({ delivered: 0, waiting: [] });
});

test('a phone knows such a server again, though it can’t tell how far it has read', async () => {
  const { phones, putBack } = await openPair();
  await edit(phones[0], { notes: 'Gusts' });
  await phones[0].sync();
  const [first, second] = await putBack();
  await first.forgetCursor();
  await first.sync();
  await second.sync();
  expect((await runOf(second)).notes).toBe('Gusts');
});

test('what it has lost doesn’t give way to what another phone made of the older state', async () => {
  const { phones, putBack } = await openPair();
  await edit(phones[0], { notes: 'Gusts' });
  await phones[0].sync();
  const [first, second] = await putBack();
  // Five versions, and one question.
  for (let save = 1; save <= 5; save += 1) await edit(second, { notes: `Calm ${save}` });
  await second.sync();
  // A sync that goes through gives its result here, which the next line throws as well, so the
  // test can't pass without a conflict.
  const error = await first.sync().catch((failure: unknown) => failure);
  if (!isLoadDevelopmentSyncConflictError(error)) throw error;
  const { conflict } = error;
  expect(conflict).toMatchObject({ localPayload: { notes: 'Gusts' }, remotePayload: { notes: 'Calm 5' } });
  // The fingerprints of both sides go along, which ties the choice to the two versions that were
  // compared.
  await first.repository.resolveSyncConflict({
    ...conflict,
    expectedLocalFingerprint: conflict.localFingerprint,
    expectedRemoteFingerprint: conflict.remoteFingerprint,
    choice: 'keep_local',
  });
  // The phone that made the choice goes first; otherwise the second would have nothing new to
  // read.
  await first.sync();
  await second.sync();
  expect(await runOf(second)).toEqual(await runOf(first));
});

test.each([
  [{ heldGrains: 42.9 }, { heldGrains: 41.5 }],
  [{ heldPowder: 'Harrier' }, { heldPowder: 'Kestrel' }],
])('what two phones have found in the same rounds is chosen between: %j and %j', async (lost, since) => {
  const { phones, putBack } = await openPair();
  // Both phones write to the first result of the same run, so their findings meet in one test
  // point.
  const find = async (phone: SyncedPhone, held: Partial<DevelopmentPointResult>) => {
    const run = await runOf(phone);
    const { testPointId } = run.results[0]!;
    await phone.repository.saveRun(updateDevelopmentPointResult(run, testPointId, held));
  };
  await find(phones[0], lost);
  await phones[0].sync();
  const [first, second] = await putBack();
  await find(second, since);
  await second.sync();
  // `{}` matches any result, but the lists must agree in length: the run has three results, and
  // only the first is compared in its members.
  await expect(first.sync()).rejects.toMatchObject({
    conflict: { localPayload: { results: [lost, {}, {}] }, remotePayload: { results: [since, {}, {}] } },
  });
});

test('what the phone took over before a question ended the pass isn’t lost with the phone that entered it', async () => {
  const { phones, putBack } = await openPair();
  const [here, there] = phones;
  const added = { ...(await runOf(there)), id: createDevelopmentId('run') };
  // Has to come before the second run is saved, as `edit` changes the first run that the snapshot
  // gives.
  await edit(there, { label: 'There' });
  await there.repository.saveRun(added);
  await there.sync();
  await edit(here, { label: 'Here' });
  const error = await here.sync().catch((failure: unknown) => failure);
  if (!isLoadDevelopmentSyncConflictError(error)) throw error;
  const [first] = await putBack();
  // `there` doesn't sync with the restored server, so the added run can only have come from this
  // phone, which took it over before the conflict.
  await first.sync();
  expect(await readHeard(first)).toContain(`test_run:${added.id}`);
});
