import type { Notice, Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { APP_NOTES } from '../../records/app-notes';
import { firedAtText } from '../../records/shot-time';
import { isNearlyAt } from '../../shared/near';
import { isSameContent } from '../../shared/same-content';
import { localDateOnly } from '../../shared/times';
import { counted } from '../../shared/words';
import type { PendingPhotoCapture } from './capture';
import type { TargetPhotoOriginal } from './photo-original';
import type { PhotographedShot } from './photographed-shot';
import { printedLink } from './printed-targets';
import { TARGET_REFERENCE, type TargetLink } from './target-link';
import type { TargetPhotoWorkspace } from './workspace/workspace';

export type PhotosAndShots = Pick<LocalData, 'targetPhotoWorkspace' | 'calibration'>;

export const shotText = (shot: PhotographedShot): string =>
  `the shot at ${shot.target.distanceM} m with ${shot.snapshot.load.name}, fired ${firedAtText(shot)}`;

/** Whether the shot was never fired as it was recorded. */
export const isMistake = ({ dopeObservations }: LocalData['calibration'], shotEventId: string): boolean =>
  dopeObservations.findLast((result) => result.shotEventId === shotEventId)?.notes === APP_NOTES.mistake;

/** What every code of a sheet has in common, in whichever version it was printed. */
const sheetOf = (code: string) => code.split('|')[1];

/** Whether a photo with this code shows the sheet for certain. */
export const provesSheet = (code: string, { qrPayload }: TargetLink): boolean =>
  TARGET_REFERENCE.test(code) && sheetOf(code) === sheetOf(qrPayload);

/** Whether a photo shows a sheet that the account hasn't printed: nobody knows its size. */
export const isSheetOfOthers = (code: string, known: readonly TargetLink[]): boolean =>
  TARGET_REFERENCE.test(code) && !known.some((target) => provesSheet(code, target));

/** Said of such a photo, with the ways on. */
export const SHEET_OF_OTHERS =
  'This sheet isn’t one that you have printed, so nothing can be measured on its photo. Measure the group on the paper with a ruler, and enter it under Pending results. Then press DELETE THIS PHOTO. If you printed the sheet with another phone, wait until both phones are in step, and press RESOLVE QR.';

/** Shots that have all of this in common get the same result from one group of holes. */
const circumstancesOf = ({ target, snapshot, actualInitialDial: dial, usedAt }: PhotographedShot) => [
  target.distanceM,
  snapshot.rifle.id,
  snapshot.load.id,
  dial.elevationClicks,
  dial.windClicks,
  localDateOnly(new Date(usedAt)),
];

/**
 * The shots that a photo of the sheet may be of: the chosen one, then those that wait for their result, the latest
 * first. One stands for all that were fired alike.
 */
export function shotsAtSheet(
  { calibration }: PhotosAndShots,
  { shotEventId }: PendingPhotoCapture,
  sheetId: string,
): PhotographedShot[] {
  const { shotEvents, dopeObservations } = calibration;
  const isWaiting = (id: string) => !dopeObservations.some((result) => result.shotEventId === id);
  const atSheet = shotEvents.filter(({ targetId }) => targetId === sheetId).reverse();
  const chosen = atSheet.filter(({ id }) => id === shotEventId && !isMistake(calibration, id));
  const others = atSheet.filter(({ id }) => id !== shotEventId && isWaiting(id));
  return [...chosen, ...others].filter(
    (shot, i, shots) =>
      shots.findIndex((other) => isSameContent(circumstancesOf(other), circumstancesOf(shot))) === i,
  );
}

/** Said while holes are marked on a sheet that other shots went at before; empty where none did. Those that were fired alike are one group. */
export function otherHolesText(
  { calibration }: Pick<LocalData, 'calibration'>,
  shot: PhotographedShot,
  { capturedAt }: Pick<TargetPhotoOriginal, 'capturedAt'>,
): string {
  const { shotEvents, dopeObservations } = calibration;
  const others = shotEvents.filter((other) => {
    if (other.targetId !== shot.targetId || other.id === shot.id || other.usedAt > capturedAt) return false;
    return dopeObservations.some(({ shotEventId }) => shotEventId === other.id)
      ? !isMistake(calibration, other.id)
      : !isSameContent(circumstancesOf(other), circumstancesOf(shot));
  });
  const last = others.at(-1);
  if (!last) return '';
  const more = others.length > 1 ? `, and ${counted(others.length - 1, 'other')}` : '';
  return `This sheet also has the holes of ${shotText(last)}${more}. Mark only those of this shot, or the old ones are measured again.`;
}

/** Said of a shot that was recorded without one of our sheets, while none was printed that its photo may show. */
export const NO_SHEET: Notice = {
  title: 'No sheet to measure on',
  message:
    'This shot was recorded without a TallowVane sheet. Enter its result by hand under Pending results.',
};

/** The same once one was printed: the code on the paper knows it. */
export const UNNAMED_SHEET =
  'If it was fired at a TallowVane sheet after all, take its photo: the code on the paper tells which one. If not, enter its result by hand under Pending results.';

/** What was noted of the shot that was chosen when the photo was taken. */
export function notedSheet(
  { calibration }: Pick<LocalData, 'calibration'>,
  { shotEventId, shotTargetId }: PendingPhotoCapture,
): string {
  if (isMistake(calibration, shotEventId)) return 'was recorded by mistake';
  return shotTargetId ? `was recorded with sheet ${shotTargetId}` : 'was recorded without a sheet';
}

/** Said when no shot at the sheet on the photo waits. */
export const noShotText = (
  document: PhotosAndShots,
  photo: PendingPhotoCapture,
  { targetId }: TargetLink,
): string =>
  `The photo shows sheet ${targetId}. The shot that you chose ${notedSheet(document, photo)}, and no shot at ${targetId} waits for its result.

If you chose the wrong photo, press DELETE THIS PHOTO, and take that of ${photo.shotTargetId || 'your shot'}. If these are the holes of your shot after all, press RECORDED BY MISTAKE under Pending results, record the shot again on the Solution tab with the sheet ${targetId}, and come back to this photo. Where that sheet can’t be chosen, measure the holes with a ruler, enter them under Pending results, and then delete the photo.`;

/** Asked when the code on the photo is that of another sheet than was noted, if any was: both may hang side by side. */
export function whichSheetQuestion(
  document: PhotosAndShots,
  photo: PendingPhotoCapture,
  target: TargetLink,
  /** The shot can be measured on the sheet that wasn't noted for it. */
  canBeOther: boolean,
): Notice {
  const { shotEventId, shotTargetId } = photo;
  const { targetId } = target;
  const title = 'Which sheet did you shoot at?';
  if (!canBeOther) {
    const both = `If ${shotTargetId} is on the photo, too, and has the holes of your shot, press IT WAS ${shotTargetId}.`;
    return { title, message: `${both}\n\n${noShotText(document, photo, target)}` };
  }
  const { calibration } = document;
  const { shotEvents } = calibration;
  const shot = shotEvents.find(({ id }) => id === shotEventId)!;
  const other = shotEvents.findLast((each) => each.targetId === targetId && !isMistake(calibration, each.id));
  const saysM = printedLink(document, targetId)?.printedForM;
  const facts = [
    `The code on the photo is that of sheet ${targetId}, and ${shotTargetId || 'no sheet'} was noted for ${shotText(shot)}.`,
    other ? `${targetId} was noted for ${shotText(other)}.` : `No other shot was noted at ${targetId}.`,
    saysM !== undefined && !isNearlyAt(shot.target.distanceM, saysM) && `The paper says ${saysM} m.`,
  ];
  return {
    title,
    message: `${facts.filter(Boolean).join(' ')}\n\nIf you chose the wrong photo, press CANCEL, and then DELETE THIS PHOTO.`,
  };
}

/** Asked when the code on a photo can't be read, or is of a sheet that the account doesn't know. */
export const unprovenSheetQuestion = (code: string, { targetId }: TargetLink): Question => ({
  title: 'Is it this sheet?',
  message: `${code ? `The code on the photo isn’t that of ${targetId}.` : 'No code could be read on the photo.'} Does the paper really show the ID ${targetId}?`,
  confirm: 'YES, IT DOES',
});

/**
 * Asked of each shot that a photo of the sheet may be of, when the chosen one isn't the only one. `others` come after a no: with the chosen
 * one among them, two sheets may have hung in each other's place.
 */
export function shotQuestion(
  document: PhotosAndShots,
  photo: PendingPhotoCapture,
  { targetId }: TargetLink,
  shot: PhotographedShot,
  others: readonly PhotographedShot[],
): Notice {
  const isIt = `Is it the photo of ${shotText(shot)}?`;
  const isChosen = ({ id }: PhotographedShot) => id === photo.shotEventId;
  const wasMistake = isMistake(document.calibration, photo.shotEventId);
  if (photo.shotTargetId === targetId && !wasMistake) {
    return {
      title: 'Which shot does this photo show?',
      message: `Several shots at sheet ${targetId} wait for their result.\n\n${isIt}`,
    };
  }
  const known = `The photo shows sheet ${targetId}. The shot that you chose ${notedSheet(document, photo)}.`;
  if (isChosen(shot)) {
    return { title: 'Is it the shot that you chose?', message: `${known}\n\n${isIt}` };
  }
  if (wasMistake) return { title: 'Which shot does this photo show?', message: `${known}\n\n${isIt}` };
  const wayOn = others.some(isChosen)
    ? 'If it is that of the shot that you chose, press NO, ANOTHER SHOT.'
    : 'If it is that of the shot that you chose, press CANCEL, measure the holes with a ruler and enter them under Pending results. Then press DELETE THIS PHOTO.';
  return { title: 'This is another sheet', message: `${known}\n\n${isIt} ${wayOn}` };
}

/** Whether something was measured on a photo, or is being. */
export const isInUse = ({ drafts, evidenceRecords }: TargetPhotoWorkspace, photoId: string): boolean =>
  [...drafts, ...evidenceRecords].some((use) => use.photoId === photoId);

/** Asked when the very same photo belongs to another shot already; null when it doesn't. */
export function secondShotQuestion(
  { targetPhotoWorkspace: workspace, calibration }: PhotosAndShots,
  { sha256, shotEventId }: PendingPhotoCapture,
): Question | null {
  const linkedTo = workspace.originals
    .filter((photo) => photo.sourceSha256 === `sha256:${sha256}` && isInUse(workspace, photo.id))
    .flatMap(({ shotEventIds }) => shotEventIds);
  const other = calibration.shotEvents.findLast(
    ({ id }) => id !== shotEventId && linkedTo.includes(id) && !isMistake(calibration, id),
  );
  if (!other || linkedTo.includes(shotEventId)) return null;
  return {
    title: 'Does this photo show both shots?',
    message: `It already belongs to ${shotText(other)}. The same holes must not count for two shots.`,
    confirm: 'YES, BOTH',
  };
}
