import { roundTo } from '../../shared/numbers';
import type { TargetPhotoGroup } from './evidence/group';
import type { ReviewBlocker } from './evidence/view-model';
import type { ReviewResult } from './open-review';

/** A stored word for the eye: "qr_resolved" reads QR RESOLVED. */
export const spelledOut = (word: string): string => word.replace(/[_-]/g, ' ').toUpperCase();

/** With so many decimals, and never "-0.00". */
const shown = (value: number, decimals: number): string => (roundTo(value, decimals) + 0).toFixed(decimals);
const shownMm = (mm: number | null): string => (mm === null ? '—' : shown(mm, 2));

export interface GroupTexts {
  title: string;
  lines: readonly string[];
  /** What the group doesn't tell. */
  warning?: string;
}

export function groupTexts({ source, shotCount, centre, size }: TargetPhotoGroup): GroupTexts {
  const lines: string[] = [];
  if (centre) {
    const { verticalHighMm, horizontalRightMm, verticalAngle, horizontalAngle, correctionClicks } = centre;
    lines.push(
      `Centre: ${shown(verticalHighMm, 2)} mm HIGH · ${shown(horizontalRightMm, 2)} mm RIGHT`,
      `Angle: ${shown(verticalAngle.moa, 3)} MOA V · ${shown(horizontalAngle.moa, 3)} MOA H`,
      `Correction: ${correctionClicks.roundedVertical} V clicks · ${correctionClicks.roundedHorizontal} H clicks`,
    );
  }
  if (size) {
    lines.push(
      `Extreme spread ${shownMm(size.extremeSpreadMm)} mm · Mean radius ${shownMm(size.meanRadiusMm)} mm`,
    );
  }
  return {
    title: `${shotCount} SHOTS · ${spelledOut(source)}`,
    lines,
    warning: centre ? undefined : 'SIZE ONLY — NO GROUP CENTRE OR TRAJECTORY EVIDENCE.',
  };
}

/** What to do about a blocker whose name doesn't say it. */
const REMEDIES: Partial<Record<ReviewBlocker, string>> = {
  orientation_mismatch:
    'The four corners don’t lie as step 1 says. Compare the mark beside each corner of the paper, or confirm the rotation again.',
  fiducial_geometry_invalid:
    'The four corners don’t make a sheet, or a mark lies outside the photo. Mark the corners again.',
};

export function eligibilityTexts(result: ReviewResult): {
  isEligible: boolean;
  text: string;
  remedy?: string;
} {
  const blockers = 'failure' in result ? [] : result.eligibility.blockers;
  if (!('failure' in result) && result.eligibility.calibrationEligible) {
    return { isEligible: true, text: 'CALIBRATION-CANDIDATE GEOMETRY PASSED' };
  }
  return {
    isEligible: false,
    text: `RECORD ONLY · ${blockers.map(spelledOut).join(' · ') || 'REVIEW INCOMPLETE'}`,
    remedy: blockers.map((blocker) => REMEDIES[blocker]).find(Boolean),
  };
}
