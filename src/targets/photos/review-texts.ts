import type { Question } from '../../core/asking';
import type { DocumentSettings } from '../../document/local-data';
import { madeAt } from '../../shared/ids';
import { roundTo } from '../../shared/numbers';
import { localTimeText } from '../../shared/times';
import { angleBeside, distanceBeside } from '../../shared/units';
import { counted, inWords, listed } from '../../shared/words';
import type { TargetPhotoGroup } from './evidence/group';
import type { ReviewBlocker } from './evidence/view-model';
import type { PixelPoint } from './homography';
import type { OpenReview, ReviewResult } from './open-review';
import type { PhotographedShot } from './photographed-shot';

/** With so many decimals, and never "-0.00". */
const shown = (value: number, decimals: number): string => (roundTo(value, decimals) + 0).toFixed(decimals);
const shownMm = (mm: number | null): string => (mm === null ? '—' : shown(mm, 2));

/** A signed value as people say it: "35.97 mm LOW", never "-35.97 mm HIGH". */
const directed = (value: number, decimals: number, unit: string, positive: string, negative: string) =>
  `${shown(Math.abs(value), decimals)} ${unit} ${roundTo(value, decimals) < 0 ? negative : positive}`;

const clicks = (count: number, positive: string, negative: string) =>
  `${counted(Math.abs(count), 'click')} ${count < 0 ? negative : positive}`;

export interface GroupTexts {
  title: string;
  lines: readonly string[];
  /** What the group doesn't tell. */
  warning?: string;
}

export function groupTexts(
  { source, shotCount, centre, size }: TargetPhotoGroup,
  settings: DocumentSettings,
): GroupTexts {
  const lines: string[] = [];
  if (centre) {
    const { verticalHighMm, horizontalRightMm, verticalAngle, horizontalAngle, correctionClicks } = centre;
    lines.push(
      `Centre: ${directed(verticalHighMm, 2, 'mm', 'HIGH', 'LOW')} · ${directed(horizontalRightMm, 2, 'mm', 'RIGHT', 'LEFT')}`,
      `Angle: ${directed(verticalAngle.moa, 3, 'MOA', 'HIGH', 'LOW')} · ${directed(horizontalAngle.moa, 3, 'MOA', 'RIGHT', 'LEFT')}${angleBeside(
        [verticalAngle, horizontalAngle].map(({ moa }) => Math.abs(moa)),
        settings,
        ' / ',
      )}`,
      `Correction: ${clicks(correctionClicks.roundedVertical, 'UP', 'DOWN')} · ${clicks(correctionClicks.roundedHorizontal, 'RIGHT', 'LEFT')}`,
    );
  }
  if (size) {
    lines.push(
      `Extreme spread ${shownMm(size.extremeSpreadMm)} mm · Mean radius ${shownMm(size.meanRadiusMm)} mm`,
    );
  }
  return {
    title: `${shotCount} SHOTS · ${inWords(source)}`,
    lines,
    warning: centre ? undefined : 'SIZE ONLY — NO GROUP CENTRE OR TRAJECTORY EVIDENCE.',
  };
}

/** Which shot a photo belongs to. */
export const shotLine = (
  { id, usedAt, target: { distanceM }, snapshot: { rifle, load } }: PhotographedShot,
  settings: DocumentSettings,
): string =>
  `${distanceM} m${distanceBeside(distanceM, settings)} · ${rifle.name} / ${load.name} · fired ${localTimeText(madeAt({ id, at: usedAt }))}`;

/** Nearer to each other than this part of the photo, two marks look like one: half a bullet's width on a sheet that fills it. */
const SAME_SPOT = 0.01;

/** Asked before a group is saved in which a finger that pressed twice may have marked a hole twice; null where none has. */
export function sameHoleQuestion({
  draft: { confirmedShotMarkers: shots },
  original: { pixelWidth, pixelHeight },
}: Pick<OpenReview, 'draft' | 'original'>): Question | null {
  const reach = SAME_SPOT * Math.max(pixelWidth, pixelHeight);
  const isSame = (a: PixelPoint, b: PixelPoint) => Math.hypot(a.x - b.x, a.y - b.y) < reach;
  const again = shots.flatMap(({ pixel }, i) => {
    const first = shots.findIndex((other) => isSame(other.pixel, pixel));
    return first < i ? [`SHOT ${i + 1} lies on SHOT ${first + 1}`] : [];
  });
  if (again.length === 0) return null;
  return {
    title: 'Two bullets through one hole?',
    message: `${listed(again)}. Each mark counts as a shot and moves the centre: if a finger pressed twice, remove the second one in step 2 first.`,
    confirm: 'YES, COUNT BOTH',
    cancel: 'LOOK AGAIN',
    isCancelFirst: true,
  };
}

/** What to mark, for whoever has never heard of a fiducial. */
export const CORNER_SIGNS =
  'The four fiducials are small signs that are printed near the corners: a circle with a dot (TL), a triangle (TR), a cross (BL) and a square within a square (BR). Mark the middle of each sign, not the corner of the paper.';

/** Asked before a group is saved that was measured from other points than the printed signs. */
export const BESIDE_SIGNS: Question = {
  title: 'Are these the printed signs?',
  message: `By your four corner marks, the code of this sheet isn’t where it was printed, so the group is measured wrongly. ${CORNER_SIGNS}`,
  confirm: 'SAVE IT ANYWAY',
  cancel: 'LOOK AGAIN',
  isCancelFirst: true,
};

/** Why a photo can be a candidate while no calibration is fitted to its shot. */
export function roleNote({ evidenceRole }: Pick<PhotographedShot, 'evidenceRole'>): string | undefined {
  if (evidenceRole === 'record_only') {
    return 'This shot was fired as RECORD ONLY: its photo gives DOPE, but no calibration is fitted to it.';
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

export function eligibilityTexts(
  result: ReviewResult,
  isBesideSigns: boolean,
): {
  isEligible: boolean;
  text: string;
  remedy?: string;
} {
  const blockers = 'failure' in result ? [] : result.eligibility.blockers;
  if (isBesideSigns) {
    return {
      isEligible: false,
      text: 'RECORD ONLY · CORNER MARKS ARE BESIDE THE PRINTED SIGNS',
      remedy: BESIDE_SIGNS.message,
    };
  }
  if (!('failure' in result) && result.eligibility.calibrationEligible) {
    return { isEligible: true, text: 'CALIBRATION-CANDIDATE GEOMETRY PASSED' };
  }
  return {
    isEligible: false,
    text: `RECORD ONLY · ${blockers.map(inWords).join(' · ') || 'REVIEW INCOMPLETE'}`,
    remedy: blockers.map((blocker) => REMEDIES[blocker]).find(Boolean),
  };
}
