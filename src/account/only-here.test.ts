/*
 * Builds a signed-in app with two target photos and two worksheet drafts, then adds files and
 * forms step by step and reads the message after each step.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createUnsavedForms } from '../core/unsaved-forms';
import { createReloadPhotoDraft } from '../reloading/photo/draft';
import { createTargetPhotoReviewDraft } from '../targets/photos/review/draft';
import { at, photoOf, workspaceWith } from '../targets/photos/testing/photographed-sheet';
import { signedInApp } from '../testing/signed-in-app';
import { onlyHere } from './only-here';

test('what only this phone has is told with its place, and what another phone has or nobody must finish isn’t', async () => {
  const shooter = createShooter();
  const [here, elsewhere] = [shooter.fire(100), shooter.fire(200)].map((shot, i) =>
    photoOf(shot, `photo-${i}`),
  );
  // Both target photos get a review draft, yet only the first one's file is written later, so the
  // message counts 1 and not 2.
  const drafts = [here!, elsewhere!].map(({ id }) =>
    createTargetPhotoReviewDraft({ id: `review-${id}`, photoId: id, createdAt: at(2) }),
  );
  // The second draft is stored as committed below, so it no longer waits to be entered.
  const [worksheet, entered] = ['sheet', 'entered'].map((id) =>
    createReloadPhotoDraft({
      id,
      ownerUserId: '',
      loadId: 'l',
      localImageUri: `file:///documents/reload-photos/${id}.jpg`,
    }),
  );
  const { core } = signedInApp({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({ originals: [here!, elsewhere!], drafts }),
    reloadPhotoDrafts: [worksheet, { ...entered, status: 'committed' }] as never,
  });
  const unsaved = core.subject(createUnsavedForms);
  unsaved.remember('shot-result', { next: { isInCentimetres: true } });
  // The records name photos, but none of the files exists yet, and a form choice that is merely
  // remembered is no begun form.
  expect(await onlyHere(core)).toBe('');

  for (const uri of [here!.originalUri, worksheet!.localImageUri]) {
    await core.platform.files.writeText(uri, 'a photo');
  }
  unsaved.keep('rifle', { name: 'Half' });
  expect(await onlyHere(core)).toBe(
    'Only this phone has 1 target photo to measure (DOPE), 1 worksheet photo to enter (RELOADING) and 1 begun form to save (MY WORKSPACE). Finish that before you give it away.',
  );
  // Nothing is left to do for this worksheet, but its photo would be lost, which adds the second
  // paragraph.
  await core.platform.files.writeText(entered!.localImageUri, 'a photo');
  expect(await onlyHere(core)).toMatch(
    /give it away\.\n\nPhotos of .* stay on the phone that took them\. .* 1 photo would be lost, .*\.$/,
  );
});
