import { roundedClicks } from '../../ballistics/angles';
import { dialText } from '../../ballistics/dial-text';
import { howToZero, isHitAtZero, type MissingClicks } from '../../ballistics/missing-at-zero';
import type { DocumentSettings } from '../../document/local-data';
import { firedAtText } from '../../records/shot-time';
import { fixedText, roundTo } from '../../shared/numbers';
import { distanceFirst, inScopeUnit, moaFirst, onTargetFirst } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { counted, inWords } from '../../shared/words';
import { HOW_IT_TRACKS, isTrackingSheet, NO_ZERO_FROM_TRACKING } from '../calibration/tracking-sheet';
import { signQuestion } from './before-save';
import { areMarksWrong, type SignDoubt, type WrongMarks } from './corner-signs';
import { type CorrectionClicks, effectiveClickRadians, type TargetPhotoGroup } from './evidence/group';
import type { ReviewBlocker } from './evidence/view-model';
import { conditionsOf, missingOnPhoto, type OpenReview, type ReviewResult } from './open-review';
import type { PhotographedShot } from './photographed-shot';
import { soundScale } from './print-scale';
import type { GroupMeasurement, PrintScaleConfirmation } from './review/draft';
import type { PhotoMarks } from './sheet-places';
import type { TargetLink } from './target-link';
import { turretTravel } from './turret-travel';

const shownMm = (mm: number | null): string => (mm === null ? '—' : fixedText(mm, 2));

/** A signed value as people say it: "35.97 mm LOW", never "-35.97 mm HIGH". */
const directed = (
  value: number,
  decimals: number,
  tell: (size: number) => string,
  positive: string,
  negative: string,
) => `${tell(Math.abs(value))} ${roundTo(value, decimals) < 0 ? negative : positive}`;

const clicks = (count: number, positive: string, negative: string) =>
  `${counted(Math.abs(count), 'click')} ${count < 0 ? negative : positive}`;

export interface GroupTexts {
  title: string;
  lines: readonly string[];
  /** What the group doesn't tell. */
  warning?: string;
}

/** What was measured on a photo, in its review and later. */
export interface Measured {
  target: TargetLink | undefined;
  marks: PhotoMarks;
  signs?: SignDoubt | null;
  group: TargetPhotoGroup;
  shot: PhotographedShot | undefined;
  /** Why it says nothing of the shot's load, where that is so. */
  otherRounds?: string;
  /** Why the scope isn't to be zeroed by it alone, or not any more. */
  settled?: string;
  /** What its saved result says of the zero. */
  atZero?: MissingClicks;
  /** What the next shot is to be dialled by, away from the zero. */
  next?: string;
  /** Another result of its shot counts, or none, or its marks are doubtful: what this one would ask for is none to dial. */
  isOutdated?: boolean;
}

export function measuredTexts(measured: Measured, settings: DocumentSettings): GroupTexts {
  const { target, marks, signs, group } = measured;
  const isTracking = target && isTrackingSheet(target);
  const isByRuler = group.source === 'manual_physical' && !isTracking;
  // Earlier releases took such a bar as it was, and measured the whole sheet by it.
  if (marks.printScale && !soundScale(marks.printScale) && !isByRuler) {
    return { title: counted(group.shotCount, 'shot').toUpperCase(), lines: [OTHER_UNIT] };
  }
  if (areMarksWrong(signs) && !isByRuler) {
    return { title: counted(group.shotCount, 'shot').toUpperCase(), lines: [WRONG_CORNERS] };
  }
  return isTracking ? trackingTexts({ ...measured, target }) : groupTexts(measured, settings);
}

const OTHER_UNIT =
  'Its check bars were measured in another unit than millimetres, so that the photo tells no sizes. Review it again, and measure both bars anew.';

const WRONG_CORNERS =
  'Its corner marks aren’t on the right printed signs, so that the photo tells neither sizes nor directions. Review it again, and mark the corners anew.';

/** The holes lie where the turret was dialled, so their centre and spread tell nothing. */
function trackingTexts({ target, marks, group, shot }: Measured & { target: TargetLink }): GroupTexts {
  const travel = turretTravel(target, marks);
  const told = (mm: number) => {
    if (!shot) return `${fixedText(mm, 1)} mm`;
    const { distanceM, clickSettings } = conditionsOf(shot);
    const clickRad = effectiveClickRadians({ ...clickSettings, scopeTrackingScale: 1 });
    return `${fixedText(mm, 1)} mm, as far as ${fixedText(Math.atan2(mm, distanceM * 1000) / clickRad, 1)} clicks should move them`;
  };
  return {
    title: `${group.shotCount} SHOTS · SCOPE TRACKING`,
    lines: travel
      ? [
          `From the lower holes up to 3 and 4: ${told(travel.upMm)}.`,
          `From 3 across to 4: ${told(travel.acrossMm)}.`,
          HOW_IT_TRACKS,
        ]
      : ['Mark the holes at 1, 2, 3 and 4 to see how far the turret moved them.'],
    warning: NO_ZERO_FROM_TRACKING,
  };
}

/** Counted from a turned turret, they are others than those that its scale shows in the end. */
function beyondText(shot: PhotographedShot | undefined): string {
  const { elevationClicks = 0, windClicks = 0 } = shot?.actualInitialDial ?? {};
  const isTurned = elevationClicks !== 0 || windClicks !== 0;
  return isTurned ? `, from the ${dialText(elevationClicks, windClicks)} it was fired with` : '';
}

/** What the group asks for, and how to zero the scope by it: whoever is to leave that as it is reads no clicks to dial. */
function correctionLines(
  { vertical, horizontal }: CorrectionClicks,
  { shot, group, otherRounds, settled, atZero, next }: Omit<Measured, 'target' | 'marks'>,
): string[] {
  // Earlier releases have kept half a click otherwise than the history tells it.
  const [up, right] = [roundedClicks(vertical), roundedClicks(horizontal)];
  const asked = `${clicks(up, 'UP', 'DOWN')} · ${clicks(right, 'RIGHT', 'LEFT')}`;
  const correction = `Correction: ${asked}${beyondText(shot)}`;
  if (otherRounds) return [correction, otherRounds];
  const missing = atZero ?? (shot && missingOnPhoto(shot, group));
  const isCentred = up === 0 && right === 0;
  if (!missing) return next && !isCentred ? [correction, next] : [correction];
  const text = howToZero(missing);
  if (!text) return [correction];
  if (settled || !isHitAtZero(missing)) return [correction, settled || text];
  return [`${correction}, but ${text.charAt(0).toLowerCase()}${text.slice(1)}`];
}

function groupTexts(measured: Omit<Measured, 'target'>, settings: DocumentSettings): GroupTexts {
  const { shot, group, marks, isOutdated } = measured;
  const { source, shotCount, centre, size } = group;
  const lines: string[] = [];
  const millimetres = (mm: number | null) => onTargetFirst(`${shownMm(mm)} mm`, mm, settings);
  const scope = inScopeUnit(settings, shot?.snapshot.rifle);
  const moa = (angle: number) => moaFirst(angle, scope);
  const byRuler = marks.manualGroupMeasurement?.centre;
  const centreText = ({ verticalHighMm, horizontalRightMm }: NonNullable<GroupMeasurement['centre']>) =>
    `${directed(verticalHighMm, 2, millimetres, 'HIGH', 'LOW')} · ${directed(horizontalRightMm, 2, millimetres, 'RIGHT', 'LEFT')}`;
  if (!centre && byRuler) lines.push(`Centre that you measured: ${centreText(byRuler)}`);
  if (centre) {
    const { verticalAngle, horizontalAngle, correctionClicks } = centre;
    lines.push(
      `Centre: ${centreText(centre)}`,
      `Angle: ${directed(verticalAngle.moa, 3, moa, 'HIGH', 'LOW')} · ${directed(horizontalAngle.moa, 3, moa, 'RIGHT', 'LEFT')}`,
    );
    if (!isOutdated) {
      const asked = correctionLines(correctionClicks, measured);
      lines.push(...asked.map((line) => withChosenUnits(line, settings)));
    }
  }
  if (size) {
    lines.push(
      `Extreme spread ${millimetres(size.extremeSpreadMm)} · Mean radius ${millimetres(size.meanRadiusMm)}`,
    );
  }
  return {
    title: `${shotCount} SHOTS · ${inWords(source)}`,
    lines,
    warning: centre || byRuler ? undefined : 'SIZE ONLY — NO GROUP CENTRE OR TRAJECTORY EVIDENCE.',
  };
}

/** Which shot a photo belongs to. */
export function shotLine(shot: PhotographedShot, settings: DocumentSettings): string {
  const { distanceM } = shot.target;
  const { rifle, load } = shot.snapshot;
  return `${distanceFirst(`${distanceM} m`, distanceM, settings)} · ${rifle.name} / ${load.name} · fired ${firedAtText(shot)}`;
}

/** Why a photo can be a candidate while no calibration is fitted to its shot. */
export function roleNote(
  { evidenceRole }: Pick<PhotographedShot, 'evidenceRole'>,
  target: TargetLink | undefined,
  /** Why it tells nothing of its load, if so. */
  otherRounds?: string,
): string | undefined {
  if (target && isTrackingSheet(target)) return undefined;
  if (evidenceRole === 'record_only') {
    const counts = otherRounds ? '' : 'This group counts for your clicks. ';
    return `${counts}No calibration is fitted to it, as its shot wasn’t fired for one.`;
  }
  if (evidenceRole === 'blind_holdout') {
    return 'This shot was fired as BLIND HOLDOUT: its photo tests a calibration, which is never fitted to it.';
  }
  return undefined;
}

/** What to do about a blocker whose name doesn't say it. */
const REMEDIES: Partial<Record<ReviewBlocker, string>> = {
  orientation_mismatch:
    'The four corners don’t lie as step 1 says. Compare the mark beside each corner of the paper, or confirm the rotation again.',
  fiducial_geometry_invalid:
    'The four corners don’t make a sheet, or a mark lies outside the photo. Mark the corners again.',
};

const SCALE_BLOCKERS: readonly ReviewBlocker[] = [
  'horizontal_print_scale_out_of_tolerance',
  'vertical_print_scale_out_of_tolerance',
];

/** "97 %", or "97 % across and 98 % up" where the printer has stretched the sheet. */
function printedAt(scale: PrintScaleConfirmation): string {
  const across = roundTo((100 * scale.measuredHorizontalMm) / scale.nominalHorizontalMm, 1);
  const up = roundTo((100 * scale.measuredVerticalMm) / scale.nominalVerticalMm, 1);
  return across === up ? `${across} %` : `${across} % across and ${up} % up`;
}

const BY_HAND = 'Press FINALIZE RECORD ONLY, then ENTER RESULT: the form opens with what was measured.';

/** A ruler tells where the holes are, and only the sheet's corners which way up that was. */
const isCentreWaiting = (
  result: ReviewResult,
  { manualGroupMeasurement }: Pick<PhotoMarks, 'manualGroupMeasurement'>,
): boolean => !('failure' in result) && !result.group?.centre && !!manualGroupMeasurement?.centre;

/** How a group gets into its result that only its corners or the size of its sheet keep from that; empty for any other. */
export function byHandText(result: ReviewResult, marks: PhotoMarks): string {
  if (isCentreWaiting(result, marks)) {
    return `The centre that you measured counts here once steps 1 to 3 are done, with the four corners of the sheet marked on the photo. Without them: ${BY_HAND}`;
  }
  const { printScale } = marks;
  if ('failure' in result || !printScale || !result.group?.centre) return '';
  const { blockers } = result.eligibility;
  if (blockers.length === 0 || !blockers.every((blocker) => SCALE_BLOCKERS.includes(blocker))) return '';
  return `This sheet was printed at ${printedAt(printScale)}, and the group is measured by that. ${BY_HAND}`;
}

interface EligibilityTexts {
  /** The group can become the result of its shot. */
  isEligible: boolean;
  /** Nothing speaks against that. */
  isSound: boolean;
  text: string;
  /** What to do, or to look at. */
  remedy?: string;
}

const WRONG_MARKS: Readonly<Record<WrongMarks, string>> = {
  elsewhere: 'ON ANOTHER SHEET',
  beside: 'BESIDE THE PRINTED SIGNS',
  turned: 'ON EACH OTHER’S SIGNS',
};

export function eligibilityTexts(
  result: ReviewResult,
  signs: SignDoubt | null,
  { draft, original }: Pick<OpenReview, 'draft' | 'original'>,
): EligibilityTexts {
  const blockers = ('failure' in result ? [] : result.eligibility.blockers).filter(
    (blocker) => blocker !== 'group_centre_missing' || !isCentreWaiting(result, draft),
  );
  const doubt = signs ? signQuestion(signs, original).message : undefined;
  if (areMarksWrong(signs)) {
    const text = `RECORD ONLY · CORNER MARKS ARE ${WRONG_MARKS[signs]}`;
    return { isEligible: false, isSound: false, text, remedy: doubt };
  }
  if (!('failure' in result) && result.eligibility.calibrationEligible) {
    const isSound = signs !== 'aim';
    const text = isSound
      ? 'CALIBRATION-CANDIDATE GEOMETRY PASSED'
      : 'AIM AND CORNER MARKS DON’T FIT TOGETHER';
    return { isEligible: true, isSound, text, remedy: doubt };
  }
  return {
    isEligible: false,
    isSound: false,
    text: `RECORD ONLY · ${blockers.map(inWords).join(' · ') || 'REVIEW INCOMPLETE'}`,
    remedy: blockers.map((blocker) => REMEDIES[blocker]).find(Boolean),
  };
}
