/*
 * Judges a review draft against its original photo and its shot: which group can be measured by
 * now, and what still blocks a calibration. The geometry of the sheet comes first; with a
 * confirmed orientation, a sound scale and an aim point it lets the marks be measured, and a
 * measurement on the paper is merged in afterwards. The checks then run independently of each
 * other, so that the blockers are listed together instead of one at a time. A wrong photo,
 * distance or click setting throws, while an unfinished review is an ordinary result.
 */
import { immutableSnapshot, requireFinite } from '../../../shared/record-integrity';
import {
  createPhotoToTargetHomography,
  type PhotoToTargetHomography,
  type PixelPoint,
  photoFiducialOrderIsMirrored,
  photoFiducialsMatchRotation,
} from '../homography';
import type { TargetPhotoOriginal } from '../photo-original';
import { soundScale } from '../print-scale';
import type { GroupMeasurement, PrintScaleConfirmation, TargetPhotoReviewDraft } from '../review/draft';
import {
  effectiveClickRadians,
  markerGroup,
  mergeManualGroup,
  type TargetPhotoClickSettings,
  type TargetPhotoGroup,
  withAngularResult,
} from './group';

/** Why a photo can't count for a calibration yet. */
export type ReviewBlocker =
  | 'target_not_resolved'
  | 'orientation_unconfirmed'
  | 'fiducials_incomplete'
  | 'print_scale_unconfirmed'
  | 'horizontal_print_scale_out_of_tolerance'
  | 'vertical_print_scale_out_of_tolerance'
  | 'orientation_mismatch'
  | 'fiducial_geometry_invalid'
  | 'aim_point_unconfirmed'
  | 'group_centre_missing';

/** What the photo may be used for. */
export interface TargetPhotoEligibility {
  /** Every photo may be kept as a record. */
  recordOnly: true;
  /**
   * Asks for a resolved target, a confirmed orientation with matching corners, and a print scale
   * within tolerance on both axes.
   */
  printGeometryConfirmed: boolean;
  /**
   * Needs a size and at least two shots but no confirmed print geometry, so a ruler's measurement
   * can be enough.
   */
  precisionEvidence: boolean;
  trajectoryEvidence: boolean;
  /**
   * Has the same value as trajectoryEvidence: a single shot with a centre may calibrate, even
   * though it says nothing about precision.
   */
  calibrationEligible: boolean;
  blockers: readonly ReviewBlocker[];
}

export interface TargetPhotoReviewViewModel {
  photoId: string;
  proposalCount: number;
  confirmedShotCount: number;
  group: TargetPhotoGroup | null;
  eligibility: TargetPhotoEligibility;
  canSaveRecordOnly: true;
  canFinalizeCalibrationEvidence: boolean;
}

/** The shot that the photo belongs to, as far as it matters for the group. */
export interface ShotConditions {
  distanceM: number;
  clickSettings: TargetPhotoClickSettings;
}

/** What the photo gives by now, and what still keeps it from counting. */
export function buildTargetPhotoReviewViewModel(
  original: TargetPhotoOriginal,
  review: TargetPhotoReviewDraft,
  shot: ShotConditions,
): TargetPhotoReviewViewModel {
  // Marks are pixels of one particular photo, so a draft of another photo would give a plausible
  // but wrong group.
  if (review.photoId !== original.id) {
    throw new Error('Target-photo review does not belong to the supplied original photo.');
  }
  const distanceM = requireFinite(shot.distanceM, 'Target distance');
  if (distanceM <= 0) throw new Error('Target distance must be positive.');
  // Worked out before it is known whether there is a group, so unusable click settings throw even
  // for an empty review.
  const atDistance = { distanceM, clickRad: effectiveClickRadians(shot.clickSettings) };

  const { confirmedAimPoint, confirmedShotMarkers, manualGroupMeasurement } = review;
  // Null for an unsound scale as well as for a missing one. A bar entered as 10 instead of 100 mm
  // thus counts as unconfirmed, not as out of tolerance.
  const printScale = soundScale(review.printScale);
  const isOrientationConfirmed = !!review.orientation?.topConfirmed && review.orientation.confirmedByUser;
  const { homography, fault } = photoGeometry(original, review);
  // The geometry can be found from four corners without an orientation, but nothing is measured
  // with it until the user has confirmed which way is up.
  const measurable = isOrientationConfirmed ? homography : null;
  // The check for at least one shot is needed because markerGroup divides by the number of shots.
  const marked =
    measurable && printScale && confirmedAimPoint && confirmedShotMarkers.length > 0
      ? markerGroup(measurable, { printScale, aimPoint: confirmedAimPoint, shots: confirmedShotMarkers })
      : null;
  // The centre from the paper counts only if the sheet's place on the photo is known and its
  // orientation confirmed; the sizes from the paper count regardless.
  const group = groupOf(manualGroupMeasurement, marked, measurable !== null, atDistance);

  const isResolved = targetResolved(original);
  const isHorizontalOff = isScaleOff(printScale, 'Horizontal');
  const isVerticalOff = isScaleOff(printScale, 'Vertical');
  // The order here is the order in which blockers are shown and named in the error of a refused
  // calibration. One cause may bring several: without an orientation the marks aren't measured
  // either, so the centre is reported as missing too.
  const checks: [blocker: ReviewBlocker | null, isBlocked: boolean][] = [
    ['target_not_resolved', !isResolved],
    ['orientation_unconfirmed', !isOrientationConfirmed],
    ['fiducials_incomplete', review.fiducials.length !== 4],
    ['print_scale_unconfirmed', !printScale],
    ['horizontal_print_scale_out_of_tolerance', isHorizontalOff],
    ['vertical_print_scale_out_of_tolerance', isVerticalOff],
    [fault, fault !== null],
    ['aim_point_unconfirmed', !marked && confirmedShotMarkers.length > 0 && !confirmedAimPoint],
    ['group_centre_missing', !group?.centre],
  ];
  // A scale out of tolerance doesn't prevent measuring. At 101.5 mm for 100 the group is still
  // shown, but it can't calibrate.
  const isInScale = !!printScale && !isHorizontalOff && !isVerticalOff;
  const printGeometryConfirmed = isResolved && measurable !== null && isInScale;
  const trajectoryEvidence = printGeometryConfirmed && !!group?.centre;
  return immutableSnapshot(
    {
      photoId: original.id,
      proposalCount: review.aiProposals.length,
      confirmedShotCount: confirmedShotMarkers.length,
      group,
      eligibility: {
        recordOnly: true,
        printGeometryConfirmed,
        precisionEvidence: !!group?.size && group.shotCount >= 2,
        trajectoryEvidence,
        calibrationEligible: trajectoryEvidence,
        blockers: checks.flatMap(([blocker, isBlocked]) => (isBlocked && blocker ? [blocker] : [])),
      },
      canSaveRecordOnly: true,
      canFinalizeCalibrationEvidence: trajectoryEvidence,
    },
    'Target-photo review view model',
  );
}

/**
 * The resolution must name the same target and the same template checksum. The QR text is compared
 * only if the target was resolved by its QR code.
 */
function targetResolved({ target, targetResolution: resolution }: TargetPhotoOriginal): boolean {
  return (
    resolution.targetId === target.targetId &&
    resolution.templateChecksum === target.templateChecksum &&
    (resolution.status !== 'qr_resolved' || resolution.rawPayload === target.qrPayload)
  );
}

function isScaleOff(printScale: PrintScaleConfirmation | null, axis: 'Horizontal' | 'Vertical'): boolean {
  // A missing scale has its own blocker and isn't reported as out of tolerance on top of that.
  if (!printScale) return false;
  // The axis is capitalised because it becomes part of the field names, such as
  // measuredHorizontalMm.
  const deviationMm = Math.abs(printScale[`measured${axis}Mm`] - printScale[`nominal${axis}Mm`]);
  // A deviation equal to the tolerance still passes.
  return deviationMm > printScale.toleranceMm;
}

interface PhotoGeometry {
  homography: PhotoToTargetHomography | null;
  /**
   * Null beside a null homography means that there aren't four corners yet, which has a blocker of
   * its own.
   */
  fault: Extract<ReviewBlocker, 'orientation_mismatch' | 'fiducial_geometry_invalid'> | null;
}

/** The sheet's place on the photo, once all four corners are confirmed and agree with its orientation. */
function photoGeometry(original: TargetPhotoOriginal, review: TargetPhotoReviewDraft): PhotoGeometry {
  const { fiducials, orientation, confirmedAimPoint, confirmedShotMarkers } = review;
  if (fiducials.length !== 4) return { homography: null, fault: null };
  // The aim point and the holes are checked along with the corners, so one mark outside the photo
  // makes the whole geometry invalid.
  const points = [...fiducials, ...confirmedShotMarkers, ...(confirmedAimPoint ? [confirmedAimPoint] : [])];
  try {
    if (!points.every(({ pixel }) => insideOriginal(original, pixel))) {
      return { homography: null, fault: 'fiducial_geometry_invalid' };
    }
    const isMirrored = photoFiducialOrderIsMirrored(fiducials);
    // Without an orientation there is nothing to disagree with, so the corners alone decide. With
    // one, both the mirroring and the rotation must match how the corners lie.
    const agrees =
      !orientation ||
      (isMirrored === orientation.mirrored &&
        photoFiducialsMatchRotation(fiducials, orientation.rotationDeg));
    if (!agrees) return { homography: null, fault: 'orientation_mismatch' };
    return { homography: createPhotoToTargetHomography(original.target, fiducials), fault: null };
  } catch {
    // An error from the corner checks or the homography becomes a blocker here, so the review can
    // go on and the corners can be set again.
    return { homography: null, fault: 'fiducial_geometry_invalid' };
  }
}

/**
 * The edges belong to the photo: a mark exactly at its full width and height is accepted, one just
 * beyond is not.
 */
const insideOriginal = ({ pixelWidth, pixelHeight }: TargetPhotoOriginal, { x, y }: PixelPoint) =>
  x >= 0 && x <= pixelWidth && y >= 0 && y <= pixelHeight;

function groupOf(
  manual: TargetPhotoReviewDraft['manualGroupMeasurement'],
  marked: GroupMeasurement | null,
  countsCentre: boolean,
  atDistance: { distanceM: number; clickRad: number },
): TargetPhotoGroup | null {
  // A measurement on the paper makes a group even if the photo can't be measured; its centre is
  // then null, and the sizes have their angles all the same.
  if (manual) {
    return withAngularResult(
      'manual_physical',
      mergeManualGroup(manual, marked, { countsCentre }),
      atDistance,
    );
  }
  return marked && withAngularResult('confirmed_markers', marked, atDistance);
}
