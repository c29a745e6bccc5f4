import { expect, onTestFinished, test, vi } from 'vitest';
import { createCalibration } from '../../calibration/calibration';
import { saveMistake } from '../../calibration/shots/entry/mistake';
import { withMeasuredResult } from '../../calibration/shots/entry/save-result';
import { createShooter } from '../../calibration/testing/outing';
import type { LocalData } from '../../document/local-data';
import type { PickedPhoto } from '../../platform/photos';
import { roundTo } from '../../shared/numbers';
import { sha256Bytes } from '../../shared/sha256';
import { signedInApp } from '../../testing/signed-in-app';
import { createTargets } from '../targets';
import { questionsBeforeSave } from './before-save';
import { signDoubt } from './corner-signs';
import { openReview } from './open-review';
import { otherHolesText } from './photo-tie';
import { withPrintedTargets } from './printed-targets';
import { findSheetCodes } from './screens/use-sheet-codes';
import { otherPaperText } from './swapped-sheet';
import { createTargetPhotoTargetLink, targetPhotoTargetLinkKey } from './target-link';
import { createTargetPhotos } from './target-photos';
import { CODE, REVIEW_STEPS, review } from './testing/photographed-sheet';
import { mergeTargetPhotoWorkspaceStates } from './workspace/merge';
import { normalizeTargetPhotoWorkspaceState } from './workspace/restore';

const BYTES = new Uint8Array([255, 216, 255]);
const PICKED: PickedPhoto = {
  uri: 'file:///cache/picked.jpg',
  width: 2100,
  height: 2970,
  fileName: 'IMG_2041.JPEG',
  mediaType: 'image/jpeg',
};

const sheetOf = (targetId: string) =>
  createTargetPhotoTargetLink({ targetId, mode: 'zero-group', paperSize: 'a4' });

/** A shooter who has fired at 300 m, on the sheet in use, and photographs it. */
function atTheTarget(pick: () => Promise<PickedPhoto | null> = async () => PICKED) {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const otherShot = shooter.fire(400, 'QNT-444444444444');
  const device = signedInApp({ calibration: shooter.ledger });
  device.platform.photos.pick = pick;
  const { core } = device;
  const { inUse } = core.subject(createTargets);
  inUse.setState({ targetId: shot.targetId, mode: 'zero-group', paperSize: 'a4' }, true);
  const photos = core.subject(createTargetPhotos);
  return {
    ...device,
    core,
    shot,
    otherShot,
    /** The same phone once Android has ended the app. */
    reopen() {
      device.setAppState('background');
      return createTargetPhotos(core);
    },
    async answer(label: string) {
      await vi.waitFor(() => expect(device.shown).not.toEqual([]));
      device.shown
        .pop()!
        .buttons!.find((button) => button.label === label)!
        .onPress?.();
    },
    inUse,
    photos,
    async capture(photographed = shot) {
      await device.platform.files.writeBytes(PICKED.uri, BYTES);
      await photos.capture('library', photographed);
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

  await resolve();
  const [original] = document().targetPhotoWorkspace.originals;
  expect(original).toMatchObject({ id: pending!.id, shotEventIds: [shot.id] });
  for (const step of REVIEW_STEPS) photos.review(step);
  expect(photos.finalize('calibration_candidate', 'high', withMeasuredResult)).toBe(true);

  const { targetPhotoWorkspace, calibration, dopeRecords, pendingSync } = document();
  expect(targetPhotoWorkspace).toMatchObject({ drafts: [], legacyUnmigrated: [] });
  expect(calibration.dopeObservations).toMatchObject([
    { shotEventId: shot.id, confidence: { level: 'high' }, group: { centre: { source: 'photo_confirmed' } } },
  ]);
  const { centre } = calibration.dopeObservations[0]!.group;
  expect(dopeRecords).toMatchObject([
    { loadId: shot.snapshot.load.id, distanceM: 300, impactVerticalCm: roundTo(centre!.verticalMm / 10, 6) },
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
  photos.finalize('calibration_candidate', 'high', withMeasuredResult);
  expect(shown).toMatchObject([{ message: expect.stringContaining('Save this photo as RECORD ONLY.') }]);
  expect(document()).toBe(before);
  expect(photos.finalize('record_only', 'low', withMeasuredResult)).toBe(true);
  expect(document().targetPhotoWorkspace.evidenceRecords).toHaveLength(2);
});

test.each([
  ['of a phone that is ahead', '12:00'],
  ['that went back before the shot was fired', '07:00'],
])('a review on a clock %s ends after all that it follows', async (_, reviewedAt) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`2026-05-01T${reviewedAt}:00.000Z`) });
  onTestFinished(() => void vi.useRealTimers());
  const { photos, capture, resolve, document, shot } = atTheTarget();
  await capture();
  await resolve();
  for (const step of REVIEW_STEPS) photos.review(step);
  const onOtherPhone = document().targetPhotoWorkspace;
  vi.setSystemTime(Date.parse('2026-05-01T07:30:00.000Z'));
  expect(photos.finalize('calibration_candidate', 'high', withMeasuredResult)).toBe(true);
  const { targetPhotoWorkspace, calibration } = document();
  expect(mergeTargetPhotoWorkspaceStates(targetPhotoWorkspace, onOtherPhone).drafts).toEqual([]);
  expect(calibration.dopeObservations[0]!.observedAt > shot.usedAt).toBe(true);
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
    [{ title: 'Target photo failed', message: expect.stringContaining('no usable pixel dimensions') }],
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
  await photos.resolveQr('QNT1|0000000|000');
  await photos.confirmTarget('none', link!.targetId, '');
  inUse.setState(other, true);
  await photos.resolveQr(photos.knownTargets()[0]!.qrPayload);
  expect(shown.map(({ title }) => title)).toEqual([
    'QR not resolved',
    'Target required',
    'Target resolution failed',
  ]);
  // Nothing waits there: the photo is a wrong one, or the shot's record is.
  expect(shown[2]!.message).toMatch(/no shot at QNT-Z+ waits .*press DELETE THIS PHOTO.*with a ruler/s);
  // Somebody else has printed it: only a ruler helps.
  expect(shown[0]!.message).toContain('Measure the group on the paper with a ruler');
  expect(photos.getState().pending).not.toBeNull();
  expect(document().targetPhotoWorkspace.originals).toEqual([]);
});

test('whoever marks the holes on a sheet that was shot before reads whose the old ones are', () => {
  const shooter = createShooter();
  const sheet = 'QNT-555555555555';
  const [first, again, alike, elsewhere] = [
    shooter.fire(300, sheet),
    shooter.fire(300, sheet),
    shooter.fire(300, sheet),
    shooter.fire(300),
  ] as const;
  const told = (shot: typeof first) =>
    otherHolesText({ calibration: shooter.ledger } as LocalData, shot, { capturedAt: shooter.now() });
  // One group, for each shot of which somebody has pressed the button.
  expect(told(alike)).toBe('');
  shooter.enterResult(first);
  expect(told(again)).toMatch(
    /^This sheet also has the holes of the shot at 300 m with Match load, fired .*\. Mark/,
  );
  expect(told(elsewhere)).toBe('');
});

test('a photo goes to the shot that was fired at the sheet on it, whatever is confirmed by hand', async () => {
  const { photos, capture, core, document, platform, answer, shot, otherShot } = atTheTarget();
  const [sheet, otherSheet] = [shot, otherShot].map(({ targetId }) => sheetOf(targetId));
  core.documents.update((now) => withPrintedTargets(now, [sheet!, otherSheet!]));
  platform.codeScanner.findCodes = async () => [{ text: otherSheet!.qrPayload, middle: null }];
  await capture();
  const confirm = () => photos.confirmTarget(targetPhotoTargetLinkKey(sheet!), sheet!.targetId, '');
  const first = confirm();
  await answer('CANCEL');
  expect(await first).toBe(false);
  expect(document().targetPhotoWorkspace.originals).toEqual([]);
  const second = confirm();
  await answer('YES, LINK IT THERE');
  expect(await second).toBe(true);
  expect(document().targetPhotoWorkspace.originals).toMatchObject([{ shotEventIds: [otherShot.id] }]);

  platform.codeScanner.findCodes = async () => [{ text: sheet!.qrPayload, middle: null }];
  await capture();
  const again = confirm();
  await answer('CANCEL');
  expect(await again).toBe(false);
  expect(document().targetPhotoWorkspace.originals).toHaveLength(1);
  for (const codes of [['QNT1|0000000|000'], []]) {
    platform.codeScanner.findCodes = async () => codes.map((text) => ({ text, middle: null }));
    await capture();
    const unproven = confirm();
    await answer('CANCEL');
    expect(await unproven).toBe(false);
  }
});

test('a photo of another sheet than was noted takes its shot along, once its owner has said so', async () => {
  const { photos, capture, core, document, platform, answer, shot } = atTheTarget();
  const shown = sheetOf('QNT-777777777777');
  core.documents.update((now) => withPrintedTargets(now, [sheetOf(shot.targetId), shown]));
  platform.codeScanner.findCodes = async () => [{ text: shown.qrPayload, middle: null }];
  await capture();
  const resolve = () => photos.resolveQr(shown.qrPayload, core.subject(createCalibration).noteAtSheet);
  const refused = resolve();
  await answer('CANCEL');
  expect(await refused).toBe(false);
  const agreed = resolve();
  await answer(`IT WAS ${shown.targetId}`);
  expect(await agreed).toBe(true);
  const anew = document().calibration.shotEvents.at(-1)!;
  expect(anew).toMatchObject({ targetId: shown.targetId, usedAt: shot.usedAt });
  expect(document().targetPhotoWorkspace.originals).toMatchObject([{ shotEventIds: [anew.id] }]);
});

test('a photo on which only the neighbour’s code can be read belongs to the sheet that its owner names', async () => {
  const { photos, capture, core, document, platform, answer, shot } = atTheTarget();
  const neighbour = sheetOf('QNT-777777777777');
  core.documents.update((now) => withPrintedTargets(now, [sheetOf(shot.targetId), neighbour]));
  platform.codeScanner.findCodes = async () => [{ text: neighbour.qrPayload, middle: CODE }];
  await capture();
  const resolved = photos.resolveQr('', core.subject(createCalibration).noteAtSheet);
  await answer(`IT WAS ${shot.targetId}`);
  expect(await resolved).toBe(true);
  const [original] = document().targetPhotoWorkspace.originals;
  expect(original).toMatchObject({ target: { targetId: shot.targetId }, shotEventIds: [shot.id] });
  expect(otherPaperText(original!)).toBe('');
  // The signs around that code are the neighbour's.
  const codes = await findSheetCodes(platform.codeScanner, original!);
  expect(signDoubt(original!.target, review(), codes)).toBe('elsewhere');
});

test('two sheets of a plan that hung in each other’s place give each shot its own holes', async () => {
  const { photos, capture, core, document, platform, answer, shown } = atTheTarget();
  const shooter = createShooter();
  shooter.startDay();
  const shots = [shooter.fire(300), shooter.fire(400)] as const;
  const [sheet300, sheet400] = shots.map(({ targetId }) =>
    createTargetPhotoTargetLink({ targetId, mode: 'trajectory-validation', paperSize: 'a4' }),
  );
  core.documents.update((now) => ({
    ...withPrintedTargets(now, [sheet300!, sheet400!]),
    calibration: shooter.ledger,
  }));
  const measure = async (
    photographed: (typeof shots)[number],
    paper: typeof sheet300,
    answers: readonly string[],
  ) => {
    platform.codeScanner.findCodes = async () => [{ text: paper!.qrPayload, middle: null }];
    await capture(photographed);
    const isResolved = photos.resolveQr('', core.subject(createCalibration).noteAtSheet);
    for (const label of answers) await answer(label);
    expect(await isResolved).toBe(true);
    for (const step of REVIEW_STEPS) photos.review(step);
  };
  const save = () => photos.finalize('calibration_candidate', 'high', withMeasuredResult);

  await measure(shots[1], sheet300, [
    'NO, ANOTHER SHOT',
    'YES, LINK IT THERE',
    `IT WAS ${sheet300!.targetId}`,
  ]);
  expect(save()).toBe(true);
  // The same paper once more, for the shot that it was planned for.
  await measure(shots[0], sheet300, ['YES, BOTH']);
  const again = openReview(document(), '')!;
  expect(questionsBeforeSave(document(), again, null)).toMatchObject([{ title: 'Is this another group?' }]);
  photos.deleteReview();
  await answer('DELETE REVIEW');

  await measure(shots[0], sheet400, [`IT WAS ${sheet400!.targetId}`, 'YES, BOTH']);
  expect(save()).toBe(true);
  expect(shown).toEqual([]);
  const { calibration, targetPhotoWorkspace } = document();
  expect(calibration.dopeObservations.map(({ shotEventId }) => shotEventId)).toEqual([
    shots[1].id,
    shots[0].id,
  ]);
  const onNextStart = normalizeTargetPhotoWorkspaceState(JSON.parse(JSON.stringify(targetPhotoWorkspace)));
  expect(onNextStart).toEqual(targetPhotoWorkspace);
  expect(onNextStart.originals.map(otherPaperText)).toEqual([
    expect.stringContaining(`is ${sheet300!.targetId}.`),
    '', // Of the review that was deleted.
    expect.stringContaining(`is ${sheet400!.targetId}.`),
  ]);
});

test('a photo finds the sheet of a shot for which none was noted', async () => {
  const { photos, capture, core, document, platform, answer, shown } = atTheTarget();
  const shooter = createShooter();
  const hand = () => core.documents.update((now) => ({ ...now, calibration: shooter.ledger }));
  const unnamed = shooter.fire(200, 'QNT-888888888888');
  hand();
  await capture(unnamed);
  expect(shown.pop()).toMatchObject({ title: 'No sheet to measure on' });
  const sheet = { ...sheetOf('QNT-777777777777'), printedForM: 100 };
  core.documents.update((now) => withPrintedTargets(now, [sheet]));
  platform.codeScanner.findCodes = async () => [{ text: sheet.qrPayload, middle: null }];
  const resolve = async () => {
    await capture(unnamed);
    return photos.resolveQr('', core.subject(createCalibration).noteAtSheet);
  };
  const photographed = () => document().targetPhotoWorkspace.originals.at(-1)!.shotEventIds;

  const refused = resolve();
  await vi.waitFor(() => expect(shown).toMatchObject([{ title: 'Which sheet did you shoot at?' }]));
  expect(shown[0]!.message).toMatch(
    /and no sheet was noted for the shot at 200 m .* The paper says 100 m\.\n/,
  );
  await answer('CANCEL');
  expect(await refused).toBe(false);

  const waiting = shooter.fire(300, sheet.targetId);
  hand();
  const ofOther = resolve();
  await answer('YES, LINK IT THERE');
  expect(await ofOther).toBe(true);
  expect(photographed()).toEqual([waiting.id]);
  photos.deleteReview();

  const ofChosen = resolve();
  await answer('NO, ANOTHER SHOT');
  await answer('YES, LINK IT THERE');
  expect(await ofChosen).toBe(true);
  const anew = document().calibration.shotEvents.at(-1)!;
  expect(anew).toMatchObject({ targetId: sheet.targetId, target: { distanceM: 200 } });
  expect(photographed()).toEqual([anew.id]);
});

test('a photo of a sheet that was shot from two distances goes to the shot that it shows', async () => {
  const { photos, capture, resolve, core, answer, document, shown } = atTheTarget();
  const shooter = createShooter();
  const photographed = () => document().targetPhotoWorkspace.originals.at(-1)!.shotEventIds;
  const hand = () => core.documents.update((now) => ({ ...now, calibration: shooter.ledger }));
  const near = shooter.fire(300);
  const nearAgain = shooter.fire(300);
  hand();
  await capture(near);
  expect(await resolve()).toBe(true);
  expect(shown).toEqual([]);
  expect(photographed()).toEqual([near.id]);
  photos.deleteReview();

  const far = shooter.fire(400);
  hand();
  await capture(far);
  const given = resolve();
  await answer('NO, ANOTHER SHOT');
  await answer('CANCEL');
  expect(await given).toBe(false);
  const corrected = resolve();
  await answer('NO, ANOTHER SHOT');
  await answer('YES, LINK IT THERE');
  expect(await corrected).toBe(true);
  expect(photographed()).toEqual([nearAgain.id]);
});

test('the photo of a shot that was recorded by mistake goes to the one that was recorded again', async () => {
  const { capture, resolve, core, answer, document, shown } = atTheTarget();
  const shooter = createShooter();
  const hand = () => core.documents.update((now) => ({ ...now, calibration: shooter.ledger }));
  const mistake = shooter.fire(300);
  hand();
  await capture(mistake);
  shooter.take(saveMistake(shooter.ledger, mistake.id, shooter.now()));
  const again = shooter.fire(300);
  hand();
  const resolved = resolve();
  await vi.waitFor(() => expect(shown).toHaveLength(1));
  await answer('YES, LINK IT THERE');
  expect(await resolved).toBe(true);
  expect(document().targetPhotoWorkspace.originals).toMatchObject([{ shotEventIds: [again.id] }]);
});

test('a photo waits for its sheet over the app’s end, until it is tied or deleted', async () => {
  const { capture, photos, platform, core, answer, reopen, otherShot } = atTheTarget();
  core.documents.update((now) => withPrintedTargets(now, [sheetOf(otherShot.targetId)]));
  await capture();
  const { pending } = photos.getState();
  const reopened = reopen();
  expect(reopened.getState().pending).toEqual(pending);
  const next = reopened.capture('library', otherShot);
  await answer('CANCEL');
  await next;
  expect(reopened.getState().pending).toEqual(pending);
  reopened.discardPhoto();
  await answer('DELETE PHOTO');
  expect(await platform.files.info(pending!.uri)).toMatchObject({ exists: false });
  expect(reopen().getState().pending).toBeNull();
  expect(core.documents.latest().targetPhotoWorkspace.originals).toEqual([]);
});

test('a review that was begun by mistake goes with its photo, one of a measured photo alone', async () => {
  const { photos, capture, resolve, document, platform, answer } = atTheTarget();
  const isKept = async (uri: string) => (await platform.files.info(uri)).exists;
  await capture();
  await resolve();
  const [photo] = document().targetPhotoWorkspace.originals;
  photos.review(REVIEW_STEPS[0]!);
  photos.deleteReview();
  expect(document().targetPhotoWorkspace.drafts).toHaveLength(1);
  await answer('DELETE REVIEW');
  expect(document().targetPhotoWorkspace.drafts).toEqual([]);
  expect(await isKept(photo!.originalUri)).toBe(false);

  await capture();
  await resolve();
  const { id, originalUri } = document().targetPhotoWorkspace.originals[1]!;
  photos.finalize('record_only', 'low', withMeasuredResult);
  photos.reviewAgain(id);
  photos.deleteReview();
  expect(document().targetPhotoWorkspace).toMatchObject({ drafts: [], evidenceRecords: [{ photoId: id }] });
  expect(await isKept(originalUri)).toBe(true);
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
