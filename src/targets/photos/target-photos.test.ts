import { expect, test, vi } from 'vitest';
import { appendDopeObservation } from '../../calibration/shots/observation';
import { createShooter } from '../../calibration/testing/outing';
import { createCore } from '../../core/core';
import { createDefaultData } from '../../document/defaults';
import { accountLocalDataKey } from '../../document/storage/document-storage';
import type { PickedPhoto } from '../../platform/photos';
import { sha256Bytes } from '../../shared/sha256';
import { scratchDatabases } from '../../testing/scratch-databases';
import { testPlatform } from '../../testing/test-platform';
import { createTargets } from '../targets';
import { withPrintedTargets } from './printed-targets';
import { createTargetPhotos } from './target-photos';
import { REVIEW_STEPS } from './testing/photographed-sheet';

const BYTES = new Uint8Array([255, 216, 255]);
const PICKED: PickedPhoto = {
  uri: 'file:///cache/picked.jpg',
  width: 2100,
  height: 2970,
  fileName: 'IMG_2041.JPEG',
  mediaType: 'image/jpeg',
};

/** A shooter who has fired at 300 m, on the sheet in use, and photographs it. */
function atTheTarget(pick: () => Promise<PickedPhoto | null> = async () => PICKED) {
  const device = testPlatform({ databases: scratchDatabases(), http: async () => new Response() });
  device.platform.photos.pick = pick;
  const core = createCore(device.platform);
  const { inUse } = core.subject(createTargets);
  const shooter = createShooter();
  const shot = shooter.fire(300);
  inUse.setState({ targetId: shot.targetId, mode: 'zero-group', paperSize: 'a4' }, true);
  const document = { ...createDefaultData(), calibration: shooter.ledger };
  core.documents.open({ document, recordKey: accountLocalDataKey('anna'), accountId: 'anna' });
  const photos = core.subject(createTargetPhotos);
  return {
    ...device,
    core,
    shot,
    inUse,
    photos,
    async capture() {
      await device.platform.files.writeBytes(PICKED.uri, BYTES);
      await photos.capture('library', shot);
    },
    resolve: () => photos.resolveQr(photos.knownTargets()[0]!.qrPayload),
    document: core.documents.latest,
  };
}

test('a photo becomes the result of the shot that was fired at its sheet', async () => {
  const { core, photos, capture, resolve, document, shot, shown, platform } = atTheTarget();
  const invitation = photos.getState().status;
  await capture();
  const { pending } = photos.getState();
  expect(pending).toMatchObject({ sha256: sha256Bytes(BYTES), shotEventId: shot.id });
  expect(pending!.uri).toBe(`file:///documents/target-photos/${pending!.id}.jpg`);
  expect(await platform.files.readBytes(pending!.uri)).toEqual(BYTES);

  resolve();
  const [original] = document().targetPhotoWorkspace.originals;
  expect(original).toMatchObject({ id: pending!.id, shotEventIds: [shot.id] });
  for (const step of REVIEW_STEPS) photos.review(step);
  expect(photos.finalize('calibration_candidate', 'high', appendDopeObservation)).toBe(true);

  const { targetPhotoWorkspace, calibration, pendingSync } = document();
  expect(targetPhotoWorkspace).toMatchObject({ drafts: [], legacyUnmigrated: [] });
  expect(calibration.dopeObservations).toMatchObject([
    { shotEventId: shot.id, confidence: { level: 'high' }, group: { centre: { source: 'photo_confirmed' } } },
  ]);
  expect(pendingSync).toBe(true);
  expect(shown).toEqual([]);
  expect(photos.getState().status).toContain('saved');
  core.navigation.goTo({ tab: 'records', recordTab: 'dope' });
  expect(photos.getState().status).toBe(invitation);

  photos.reviewAgain(original!.id);
  photos.reviewAgain(original!.id);
  expect(document().targetPhotoWorkspace.drafts).toHaveLength(1);
  for (const step of REVIEW_STEPS) photos.review(step);
  const before = document();
  photos.finalize('calibration_candidate', 'high', appendDopeObservation);
  expect(shown).toMatchObject([{ message: expect.stringContaining('Save this photo as RECORD ONLY.') }]);
  expect(document()).toBe(before);
  expect(photos.finalize('record_only', 'low', appendDopeObservation)).toBe(true);
  expect(document().targetPhotoWorkspace.evidenceRecords).toHaveLength(2);
});

test.each<[string, () => Promise<PickedPhoto | null>, object[]]>([
  ['the user changes their mind', async () => null, []],
  [
    'the phone forbids it',
    () => Promise.reject(new Error('Camera permission was not granted.')),
    [{ title: 'Target photo failed', message: 'Camera permission was not granted.' }],
  ],
  [
    'nobody can display it',
    async () => ({ ...PICKED, width: 0 }),
    [{ title: 'Target photo failed', message: 'The selected photo has no usable pixel dimensions.' }],
  ],
])('when %s, no photo is kept', async (_, pick, dialogs) => {
  const { photos, capture, shown } = atTheTarget(pick);
  await capture();
  expect(photos.getState()).toMatchObject({ pending: null, isBusy: false });
  expect(shown).toEqual(dialogs);
});

test('a photo that can’t be tied to a sheet waits, with what is wrong', async () => {
  const { photos, capture, shown, inUse, document } = atTheTarget();
  await capture();
  const [link] = photos.knownTargets();
  const other = { targetId: 'QNT-ZZZZZZZZZZZZ', mode: 'zero-group', paperSize: 'a4' } as const;
  photos.resolveQr('QNT1|0000000|000');
  photos.confirmTarget('none', link!.targetId, '');
  inUse.setState(other, true);
  photos.resolveQr(photos.knownTargets()[0]!.qrPayload);
  expect(shown.map(({ title }) => title)).toEqual([
    'QR not resolved',
    'Target required',
    'Target resolution failed',
  ]);
  expect(photos.getState().pending).not.toBeNull();
  expect(document().targetPhotoWorkspace.originals).toEqual([]);
});

test('the sheet of a shot is the one it was fired at, whichever is in use by now', () => {
  const { photos, inUse, core, shot } = atTheTarget();
  const link = photos.targetOfShot(shot.targetId);
  core.documents.update((document) => withPrintedTargets(document, [link]));
  inUse.setState({ targetId: 'QNT-ZZZZZZZZZZZZ', mode: 'zero-group', paperSize: 'a4' }, true);
  expect(photos.targetOfShot(shot.targetId)).toEqual(link);
  expect(photos.targetOfShot('QNT-111111111111').targetId).toBe('QNT-ZZZZZZZZZZZZ');
});

test('a photo taken for one account never reaches the next one', async () => {
  const notYet = (_: PickedPhoto) => {};
  let take = notYet;
  const { photos, capture, core } = atTheTarget(
    () =>
      new Promise((resolve) => {
        take = resolve;
      }),
  );
  core.session.happened({ type: 'identified', accountId: 'first' });
  const capturing = capture();
  await vi.waitFor(() => expect(take).not.toBe(notYet));
  core.session.happened({ type: 'identified', accountId: 'second' });
  take(PICKED);
  await capturing;
  expect(photos.getState()).toMatchObject({ pending: null, isBusy: false });
});
