import { centreSpreadRad } from '../../ballistics/group-centre';
import { SIDE_WIND_QUESTION } from '../../ballistics/missing-at-zero';
import type { Question } from '../../core/asking';
import { counted, listed } from '../../shared/words';
import { aimPoints } from '../calibration/aim-points';
import { createPrintableTargetGeometry } from '../calibration/geometry';
import { isTrackingSheet } from '../calibration/tracking-sheet';
import { getTargetPageSpec, type TargetPaperSize } from '../page-specs';
import type { SignDoubt } from './corner-signs';
import type { TargetPhotoEvidence } from './evidence/evidence';
import type { PlanePoint } from './homography';
import { knownScale, missingOnPhoto, type OpenReview, reviewResult } from './open-review';
import type { TargetPhotoOriginal } from './photo-original';
import { isMistake, type PhotosAndShots, shotText } from './photo-tie';
import { placesOnSheet } from './sheet-places';
import { measuredOnPaper, otherPaperText } from './swapped-sheet';

type Marked = Pick<OpenReview, 'draft' | 'original'>;

/** What to mark, for whoever has never heard of a fiducial. */
export const CORNER_SIGNS =
  'The four fiducials are small signs that are printed near the corners: a circle with a dot (TL), a triangle (TR), a cross (BL) and a square within a square (BR). Mark the middle of each sign, not the corner of the paper.';

/** No other point of the paper stands for a sign: the group would be measured too large or too small. */
export const SIGN_CUT_OFF =
  'If a sign isn’t on the photo, nothing can be measured there: press DELETE THIS REVIEW and photograph the whole sheet, or measure the group with a ruler and enter it under Pending results.';

/** The way back is the main one: each of these groups is probably measured wrongly. */
const LOOK_AGAIN = { cancel: 'LOOK AGAIN', isCancelFirst: true };

const signQuestions = (ownSheet: string): Readonly<Record<SignDoubt, Question>> => ({
  elsewhere: {
    title: 'Is this the right sheet?',
    message: `The four corner marks aren’t on ${ownSheet}, but on another sheet beside it, so another group would be measured. Mark the signs, the aim and the holes of the right sheet.`,
    confirm: 'SAVE IT ANYWAY',
    ...LOOK_AGAIN,
  },
  beside: {
    title: 'Are these the printed signs?',
    message: `By your four corner marks, the code of this sheet isn’t where it was printed, so the group is measured wrongly. ${CORNER_SIGNS} ${SIGN_CUT_OFF}`,
    confirm: 'SAVE IT ANYWAY',
    ...LOOK_AGAIN,
  },
  turned: {
    title: 'Is the sheet the right way up?',
    message: `By the code of this sheet, it lies upside down or sideways on the photo, and your corner marks are on each other’s signs: high, low, left and right would change places. ${CORNER_SIGNS}`,
    confirm: 'SAVE IT ANYWAY',
    ...LOOK_AGAIN,
  },
  aim: {
    title: 'Did you aim beside the dots?',
    message: `By the four corner marks, AIM lies on none of the dots that are printed to aim at. Either AIM is beside its dot, or a corner mark is beside its sign. Drag it there, or the group is measured wrongly. ${SIGN_CUT_OFF}`,
    confirm: 'YES, I AIMED THERE',
    ...LOOK_AGAIN,
  },
  unchecked: {
    title: 'Are the corner marks on the signs?',
    message:
      'TallowVane doesn’t know where the code of this sheet lies on the photo, so it can’t check the four corner marks. Each must lie on its printed sign, 9 mm in from both edges of the paper. Measured from the corners of the paper itself, a group comes out too small. If the photo is on another phone, look there.',
    confirm: 'YES, ON THE SIGNS',
    ...LOOK_AGAIN,
  },
});

/** What is said of such marks on this photo, and asked before they are saved. */
export const signQuestion = (doubt: SignDoubt, original: TargetPhotoOriginal): Question =>
  // Of a sheet that hung in its place, the paper shows another ID, which stands above.
  signQuestions(otherPaperText(original) ? 'the sheet of this shot' : original.target.targetId)[doubt];

/** All that is asked before a group is saved, one after the other. */
export const questionsBeforeSave = (
  document: PhotosAndShots,
  open: OpenReview,
  signs: SignDoubt | null,
): Question[] =>
  [
    signs && signQuestion(signs, open.original),
    paperQuestion(document, open),
    otherBullQuestion(open),
    sameHoleQuestion(open),
    measuredBeforeQuestion(document, open),
  ].filter((question) => question !== null);

/** Asked before a group becomes the result of its shot; null where nothing hangs on its wind. */
export function windQuestion(open: OpenReview): Question | null {
  const { shot, original } = open;
  const result = reviewResult(open);
  const group = 'failure' in result ? null : result.group;
  const isOpen = !!group && !!missingOnPhoto(shot, group)?.isWindOpen;
  return isOpen && !isTrackingSheet(original.target) ? SIDE_WIND_QUESTION : null;
}

/**
 * Shots that went past the paper leave no hole: those on it are a smaller group, with another centre. Asked before a group becomes the
 * result of its shot, where a usual shot of it could have missed the sheet, or fewer are marked than were `fired` as its shooter has typed.
 */
export function missedPaperQuestion(open: OpenReview, fired: number | null): Question | null {
  const { draft, original, shot } = open;
  const result = reviewResult(open);
  const group = 'failure' in result ? null : result.group;
  if (!group || isTrackingSheet(original.target)) return null;
  const { shotCount } = group;
  const { distanceM } = shot.target;
  const spreadMm = Math.sqrt(shotCount) * centreSpreadRad(group, distanceM) * distanceM * 1000;
  const { widthMm, heightMm } = getTargetPageSpec(original.target.paperSize);
  const holes = placesOnSheet(original.target, draft)?.holes ?? [];
  const atEdge = holes.flatMap(({ x, y }, i) =>
    Math.min(x, widthMm - x, y, heightMm - y) < spreadMm ? [i] : [],
  );
  const reasons = [
    fired !== null &&
      fired > shotCount &&
      `You typed ${counted(fired, 'shot')}, and the group has ${shotCount}.`,
    atEdge.length > 0 &&
      `${shotNames(atEdge)} ${atEdge.length === 1 ? 'lies' : 'lie'} near the edge of the paper.`,
  ].filter(Boolean);
  if (reasons.length === 0) return null;
  return {
    title: 'Did all shots hit the paper?',
    message: `${reasons.join(' ')} If any went past it, the group is larger than it looks, and its centre lies farther out: then keep the photo as RECORD ONLY.`,
    confirm: 'YES, ALL OF THEM',
    ...LOOK_AGAIN,
  };
}

/** What a usual printer takes in place of a sheet that is too large for it. */
const LARGE_PAPERS: Partial<Record<TargetPaperSize, readonly [large: string, usual: string]>> = {
  a3: ['A3', 'A4'],
  tabloid: ['Tabloid', 'Letter'],
};

/** The check bars are taken for 100 mm until somebody measures them, and a printer that shrinks a sheet to half its paper says nothing. */
function paperQuestion(
  { targetPhotoWorkspace }: PhotosAndShots,
  { draft: { printScale }, original }: Marked,
): Question | null {
  const [large, usual] = LARGE_PAPERS[original.target.paperSize] ?? [];
  const isFullSize = printScale?.measuredHorizontalMm === 100 && printScale.measuredVerticalMm === 100;
  if (!large || !isFullSize || knownScale(targetPhotoWorkspace, original)) return null;
  return {
    title: `Is the paper ${large}?`,
    message: `This sheet is made for ${large} paper, which is twice as large as ${usual}. On smaller paper it was shrunk, and the group would be measured too large: then measure both 100 mm bars with a ruler, and enter in step 3 how long they are.`,
    confirm: `YES, ${large.toUpperCase()}`,
    cancel: 'MEASURE THE BARS',
    isCancelFirst: true,
  };
}

const shotNames = (indexes: readonly number[]) => listed(indexes.map((i) => `SHOT ${i + 1}`));

const distance = (a: PlanePoint, b: PlanePoint) => Math.hypot(a.x - b.x, a.y - b.y);

/** One photo measures from one aim, while a zero sheet has five bulls: holes at another one are another group. */
function otherBullQuestion({ draft, original: { target } }: Marked): Question | null {
  const { aim, holes } = placesOnSheet(target, draft) ?? { holes: [] };
  if (!aim || target.mode !== 'zero-group') return null;
  const nearestTo = <Place extends PlanePoint>(place: PlanePoint, among: readonly Place[]) =>
    among.reduce((nearest, other) => (distance(other, place) < distance(nearest, place) ? other : nearest));
  const bulls = aimPoints(createPrintableTargetGeometry(target.mode, target.paperSize));
  const own = nearestTo(aim, bulls);
  const others = bulls.filter((bull) => bull !== own);
  const strays = holes.flatMap((hole, i) => {
    const bull = nearestTo(hole, others);
    return distance(hole, bull) < distance(hole, aim) ? [{ i, label: bull.label }] : [];
  });
  if (strays.length === 0) return null;
  const labels = listed([...new Set(strays.map(({ label }) => label))]);
  const wayOut =
    strays.length === holes.length
      ? 'If you aimed there, put AIM on it in step 2.'
      : 'If you aimed there, they are a group of their own: remove them in step 2. Then record a shot for them on the Solution tab, and choose this photo again.';
  return {
    title: 'Did you aim at one bull only?',
    message: `${shotNames(strays.map(({ i }) => i))} ${strays.length === 1 ? 'lies' : 'lie'} nearer to ${labels} than to your AIM at ${own.label}. ${wayOut}`,
    confirm: 'YES, AT MY AIM ONLY',
    ...LOOK_AGAIN,
  };
}

/** As far as a finger strays that presses twice. Two holes that can be told apart are farther from each other, also in a tight group. */
const SAME_SPOT_MM = 2;

/** A finger that pressed twice may have marked a hole twice. At a tracking sheet the last shot belongs where the first one is. */
function sameHoleQuestion({ draft, original: { target } }: Marked): Question | null {
  if (isTrackingSheet(target)) return null;
  const holes = placesOnSheet(target, draft)?.holes ?? [];
  const again = holes.flatMap((hole, i) => {
    const first = holes.findIndex((other) => distance(other, hole) < SAME_SPOT_MM);
    return first < i ? [`SHOT ${i + 1} lies on SHOT ${first + 1}`] : [];
  });
  if (again.length === 0) return null;
  return {
    title: 'Two bullets through one hole?',
    message: `${listed(again)}. Each mark counts as a shot and moves the centre: if a finger pressed twice, remove the second one in step 2 first.`,
    confirm: 'YES, COUNT BOTH',
    ...LOOK_AGAIN,
  };
}

/** Half a bullet's width: so near, two fingers may have meant one hole on two photos. */
const SAME_HOLE_MM = 3;

/** A sheet may be shot in several groups, and be photographed after each: only the holes tell whether this one is new. */
function measuredBeforeQuestion(
  { targetPhotoWorkspace, calibration }: PhotosAndShots,
  { draft, original, shot }: OpenReview,
): Question | null {
  const { target } = original;
  const holes = placesOnSheet(target, draft)?.holes ?? [];
  const isMeasuredBy = ({ annotations }: TargetPhotoEvidence) => {
    const known = placesOnSheet(target, annotations)?.holes ?? [];
    const again = holes.filter((hole) => known.some((place) => distance(place, hole) < SAME_HOLE_MM));
    return again.length > 0 && 2 * again.length >= holes.length;
  };
  const measured = measuredOnPaper(targetPhotoWorkspace, original).filter(isMeasuredBy);
  const other = calibration.shotEvents.findLast(
    ({ id }) =>
      id !== shot.id &&
      measured.some(({ shotEventIds }) => shotEventIds.includes(id)) &&
      !isMistake(calibration, id),
  );
  if (!other) return null;
  return {
    title: 'Is this another group?',
    message: `Holes at the same places of this sheet were measured for ${shotText(other)}. The same holes must not count for two shots: if these are they, press DELETE THIS REVIEW.`,
    confirm: 'YES, ANOTHER GROUP',
    ...LOOK_AGAIN,
  };
}
