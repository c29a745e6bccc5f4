import { type MissingClicks, missingAtZero } from '../../ballistics/missing-at-zero';
import type { LocalData } from '../../document/local-data';
import { errorText } from '../../shared/error-text';
import { effectiveClickRadians, type TargetPhotoGroup } from './evidence/group';
import {
  buildTargetPhotoReviewViewModel,
  type ShotConditions,
  type TargetPhotoReviewViewModel,
} from './evidence/view-model';
import type { TargetPhotoOriginal } from './photo-original';
import type { PhotographedShot } from './photographed-shot';
import { soundScale } from './print-scale';
import { isUntouched, type PrintScaleConfirmation, type TargetPhotoReviewDraft } from './review/draft';
import { measuredOnPaper } from './swapped-sheet';
import type { TargetPhotoWorkspace } from './workspace/workspace';

/** A review with the photo and the shot that it is about. */
export interface OpenReview {
  draft: TargetPhotoReviewDraft;
  original: TargetPhotoOriginal;
  shot: PhotographedShot;
}

type PhotosAndShots = Pick<LocalData, 'targetPhotoWorkspace' | 'calibration'>;

/** The chosen draft, else the newest one. */
export function openDraft(
  { targetPhotoWorkspace }: PhotosAndShots,
  chosenId: string,
): TargetPhotoReviewDraft | undefined {
  const { drafts } = targetPhotoWorkspace;
  return drafts.find(({ id }) => id === chosenId) ?? drafts.at(-1);
}

/** Null while there is no draft, or while its photo or its shot is missing. */
export function openReview(document: PhotosAndShots, chosenId: string): OpenReview | null {
  const draft = openDraft(document, chosenId);
  const original = document.targetPhotoWorkspace.originals.find(({ id }) => id === draft?.photoId);
  const shot = document.calibration.shotEvents.find(({ id }) => id === original?.shotEventIds[0]);
  return draft && original && shot?.targetId === original.target.targetId ? { draft, original, shot } : null;
}

/**
 * What was confirmed on the photo of a new review before, as its newest evidence has it; null where there is nothing to take over. Of the
 * same picture that was chosen for another group of the sheet, that is where the paper lies on it: each group has its own aim and holes.
 */
export function earlierMarks(
  { evidenceRecords, originals }: TargetPhotoWorkspace,
  draft: TargetPhotoReviewDraft,
): Partial<TargetPhotoReviewDraft> | null {
  if (!isUntouched(draft)) return null;
  const newestOf = (isShown: (photoId: string) => boolean) =>
    evidenceRecords.findLast(({ photoId }) => isShown(photoId))?.annotations;
  const earlier = newestOf((photoId) => photoId === draft.photoId);
  if (earlier) {
    const { sourceProposalIds, ...marks } = earlier;
    return marks;
  }
  const photo = originals.find(({ id }) => id === draft.photoId);
  const isSamePicture = ({ sourceSha256, target }: TargetPhotoOriginal) =>
    sourceSha256 === photo?.sourceSha256 && target.templateChecksum === photo.target.templateChecksum;
  const copies = new Set(originals.filter(isSamePicture).map(({ id }) => id));
  const ofOther = newestOf((photoId) => copies.has(photoId));
  if (!ofOther?.orientation && !ofOther?.fiducials.length) return null;
  const { orientation, fiducials, printScale } = ofOther;
  return { orientation, fiducials, printScale };
}

/** How large this paper was printed, as it was measured for an earlier group. */
export const knownScale = (
  workspace: TargetPhotoWorkspace,
  original: TargetPhotoOriginal,
): PrintScaleConfirmation | undefined =>
  measuredOnPaper(workspace, original)
    .flatMap(({ annotations }) => soundScale(annotations.printScale) ?? [])
    .at(-1);

/** A shot has one result: what is entered later corrects it. */
export const hasResult = (
  { dopeObservations }: LocalData['calibration'],
  { id }: Pick<PhotographedShot, 'id'>,
): boolean => dopeObservations.some(({ shotEventId }) => shotEventId === id);

/** The distance and the turret that the shot was fired with. */
export function conditionsOf({ target, snapshot, actualInitialDial }: PhotographedShot): ShotConditions {
  const { clickUnit, clickValue } = snapshot.rifle;
  const { scopeTrackingScale } = actualInitialDial;
  return { distanceM: target.distanceM, clickSettings: { clickUnit, clickValue, scopeTrackingScale } };
}

/** What the load needs at the zero, by the clicks that a group on its photo needs beyond those that it was fired with. */
export function missingOnPhoto(
  shot: PhotographedShot,
  { centre, shotCount, size }: Pick<TargetPhotoGroup, 'centre' | 'shotCount' | 'size'>,
): MissingClicks | null {
  if (!centre) return null;
  const { vertical, horizontal } = centre.correctionClicks;
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  const clickRad = effectiveClickRadians(conditionsOf(shot).clickSettings);
  const centredRad = {
    elevation: (elevationClicks + vertical) * clickRad,
    wind: (windClicks + horizontal) * clickRad,
  };
  return missingAtZero(shot, centredRad, { shotCount, size });
}

/** The group that the marks on the photo make by themselves. */
export function markedGroup({ draft, ...open }: OpenReview): TargetPhotoGroup | null {
  const result = reviewResult({ ...open, draft: { ...draft, manualGroupMeasurement: null } });
  return 'failure' in result ? null : result.group;
}

export type ReviewResult = TargetPhotoReviewViewModel | { failure: string };

export function reviewResult({ original, draft, shot }: OpenReview): ReviewResult {
  try {
    return buildTargetPhotoReviewViewModel(original, draft, conditionsOf(shot));
  } catch (error) {
    return { failure: errorText(error, 'Photo geometry could not be calculated.') };
  }
}
