/*
 * Gives tests a phone with one developed load that is already on the server. The records are saved
 * in the order in which they build on each other: profile, acknowledgement, plan, run, photo.
 * Records are synchronised before attachments, because sending the photo needs the profile id that
 * the first synchronisation brings back.
 */
import type { startServerWithOwner } from '../../../../local-server/testing';
import { sha256Bytes } from '../../../shared/sha256';
import { memoryFiles } from '../../../testing/memory-files';
import { serverId } from '../../commands/testing/history';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { synchronizePendingLoadDevelopmentAttachments } from '../../sync/send-attachments';
import { syncedPhone } from '../../sync/testing/synced-phone';

/**
 * Serves both as the content of the file and as the source of the photo's fingerprint, so the two
 * agree.
 */
const PHOTO = new Uint8Array([1, 2, 3]);

/** A phone of the server's owner, on which a load was planned, shot and photographed. The server has all of it. */
export async function developedPhone(server: Awaited<ReturnType<typeof startServerWithOwner>>) {
  const phone = await syncedPhone(server);
  const { repository, ownerUserId: accountId } = phone;
  const profile = createRifleProjectileProfile({ accountId, rifle, projectile });
  await repository.saveProfile(profile);
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const bundle = createReadyBundle(profile, acknowledgement);
  await repository.savePlanBundle(bundle);
  const rifleConfigurationEpochId = serverId('epoch');
  // The run is planned with its points still without shots. The first point then gets a single
  // typed shot of 2700, and it is the updated run that is saved and that the photo belongs to.
  const planned = createRun({ ...bundle, acknowledgement }, { rifleConfigurationEpochId });
  const { testPointId } = planned.results[0]!;
  const run = updateDevelopmentPointResult(planned, testPointId, { shots: [typedShot(1, 2700)] });
  await repository.saveRun(run);
  // The path must be the same as `durableOriginalUri` below, or the photo would have no file
  // behind it.
  const files = memoryFiles(new Map([['file:///photo.jpg', PHOTO]]));
  const photo = createDevelopmentEvidenceEnvelope({
    run,
    kind: 'target_photo',
    payload: { durableOriginalUri: 'file:///photo.jpg', mimeType: 'image/jpeg' },
    sourceFingerprint: sha256Bytes(PHOTO),
  });
  await repository.saveEvidence(photo);
  // `scopes` is looked up by the phone's own profile id and holds the scope under which the server
  // keeps that profile.
  const { scopes } = await phone.sync();
  await synchronizePendingLoadDevelopmentAttachments({
    ...phone,
    files,
    // Wrapped because `sha256Bytes` gives its result at once, while a promise is handed over here.
    sha256: async (bytes) => sha256Bytes(bytes),
    canonicalProfileIdByLocalId: new Map([
      [profile.id, scopes.get(profile.id)!.scope.rifleProjectileProfileId],
    ]),
  });
  return { ...phone, photo };
}
