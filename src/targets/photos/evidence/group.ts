/*
 * Measures a group in millimetres and turns it into angles and turret clicks. markerGroup maps the
 * marked pixels to the sheet and corrects them by the print scale, mergeManualGroup lets what was
 * measured on the paper go first, and withAngularResult adds what the millimetres mean at the
 * distance. Offsets are positive to the right and up throughout, and the sign is turned once,
 * where the clicks are worked out. The functions are pure; their caller decides whether the photo
 * may be measured at all.
 */
import { clickRadians, RADIANS_PER_MIL, RADIANS_PER_MOA, roundedClicks } from '../../../ballistics/angles';
import { requireFinite } from '../../../shared/record-integrity';
import { mapPhotoPointToTemplateMm, type PhotoToTargetHomography, type PlanePoint } from '../homography';
import type {
  ConfirmedPhotoPoint,
  GroupMeasurement,
  ManualGroupMeasurement,
  PrintScaleConfirmation,
  TargetPhotoReviewDraft,
} from '../review/draft';

/** The turret that the shots were fired with. */
export interface TargetPhotoClickSettings {
  /** Anything but "mil" means MOA. */
  clickUnit: string;
  clickValue: number;
  /** How far the turret really moves for each nominal click. */
  scopeTrackingScale?: number;
}

/**
 * One and the same angle in three units, each derived from the radians.
 */
export interface AngularValue {
  radians: number;
  moa: number;
  mil: number;
}

/** What brings the group onto the aim point; positive is up and right. */
export interface CorrectionClicks {
  /**
   * The exact, fractional clicks; the rounded ones below are made from them. A group high and
   * right therefore gives negative values.
   */
  horizontal: number;
  vertical: number;
  roundedHorizontal: number;
  roundedVertical: number;
}

/** A group with what it means at its distance. */
export interface TargetPhotoGroup {
  /**
   * "manual_physical" applies as soon as there is a measurement on the paper, even if the marks
   * supplied the centre or a size.
   */
  source: 'confirmed_markers' | 'manual_physical';
  shotCount: number;
  centre:
    | (NonNullable<GroupMeasurement['centre']> & {
        horizontalAngle: AngularValue;
        verticalAngle: AngularValue;
        correctionClicks: CorrectionClicks;
      })
    | null;
  /**
   * Null if neither size is known; otherwise each of the two may still be null by itself, together
   * with its angle.
   */
  size: {
    extremeSpreadMm: number | null;
    extremeSpreadAngle: AngularValue | null;
    meanRadiusMm: number | null;
    meanRadiusAngle: AngularValue | null;
  } | null;
}

const GREATEST_TRACKING_SCALE = 2;

/** How far one click really turns the line of sight. */
export function effectiveClickRadians({
  clickUnit,
  clickValue,
  scopeTrackingScale = 1,
}: TargetPhotoClickSettings): number {
  const value = requireFinite(clickValue, 'Scope click value');
  const scale = requireFinite(scopeTrackingScale, 'Scope tracking scale');
  // The limit itself is allowed: a tracking scale of 2 passes and 2.5 throws. Zero must be refused
  // because the offset is later divided by the click.
  if (value <= 0 || scale <= 0 || scale > GREATEST_TRACKING_SCALE) {
    throw new Error('Scope click value and a scope-tracking scale no greater than 2 must be positive.');
  }
  // With a tracking scale of 1.1 a nominal click of 0.1 mil counts as 0.11 mil, so fewer clicks
  // are needed for the same correction.
  return clickRadians({ clickUnit: clickUnit === 'mil' ? 'mil' : 'moa', clickValue: value }) * scale;
}

/** The group that the marked shots make on the paper. */
export function markerGroup(
  homography: PhotoToTargetHomography,
  { printScale, aimPoint, shots }: MarkedGroup,
): GroupMeasurement {
  const aim = mapPhotoPointToTemplateMm(homography, aimPoint.pixel);
  // The sheet's coordinates assume a print of nominal size, and the measured bar corrects that:
  // 101 mm for 100 gives 1.01, so 10 mm on the template are 10.1 mm on the paper. Each axis has
  // its own factor.
  const horizontalScale = printScale.measuredHorizontalMm / printScale.nominalHorizontalMm;
  const verticalScale = printScale.measuredVerticalMm / printScale.nominalVerticalMm;
  const offsets = shots.map(({ pixel }): PlanePoint => {
    const hole = mapPhotoPointToTemplateMm(homography, pixel);
    // The template's y grows downwards, so the vertical difference is taken the other way round: a
    // hole at y 150 with the aim at 155 is 5 mm high.
    return { x: (hole.x - aim.x) * horizontalScale, y: (aim.y - hole.y) * verticalScale };
  });
  // There must be at least one shot. With none the centre would come out as 0 and the mean radius
  // as NaN, so the view model checks the count before it calls this.
  const mean = (axis: keyof PlanePoint) =>
    offsets.reduce((sum, offset) => sum + offset[axis] / offsets.length, 0);
  const centre = { x: mean('x'), y: mean('y') };
  // A hole is also compared with itself, which does no harm: the distance is 0, and a single shot
  // gets a spread of 0.
  const farthestFrom = (hole: PlanePoint) =>
    offsets.reduce((farthest, other) => Math.max(farthest, distance(hole, other)), 0);
  return {
    shotCount: offsets.length,
    centre: { horizontalRightMm: centre.x, verticalHighMm: centre.y },
    extremeSpreadMm: offsets.reduce((widest, hole) => Math.max(widest, farthestFrom(hole)), 0),
    meanRadiusMm: offsets.reduce((sum, offset) => sum + distance(offset, centre), 0) / offsets.length,
  };
}

/** What it takes to measure a group on the photo. */
export interface MarkedGroup {
  printScale: PrintScaleConfirmation;
  aimPoint: ConfirmedPhotoPoint;
  shots: TargetPhotoReviewDraft['confirmedShotMarkers'];
}

const distance = (a: PlanePoint, b: PlanePoint) => Math.hypot(a.x - b.x, a.y - b.y);

/** What was measured on the paper, completed by what the photo shows. */
export function mergeManualGroup(
  manual: ManualGroupMeasurement,
  marked: GroupMeasurement | null,
  { countsCentre }: { countsCentre: boolean },
): GroupMeasurement {
  // The centre from the paper counts only if the caller allows it; otherwise the marked one is
  // taken, or null. The sizes are merged with ?? so that a measured 0 is kept and not replaced by
  // the photo's value.
  return {
    shotCount: manual.shotCount,
    centre: (countsCentre && manual.centre) || (marked?.centre ?? null),
    extremeSpreadMm: manual.extremeSpreadMm ?? marked?.extremeSpreadMm ?? null,
    meanRadiusMm: manual.meanRadiusMm ?? marked?.meanRadiusMm ?? null,
  };
}

export function withAngularResult(
  source: TargetPhotoGroup['source'],
  { shotCount, centre, extremeSpreadMm, meanRadiusMm }: GroupMeasurement,
  { distanceM, clickRad }: { distanceM: number; clickRad: number },
): TargetPhotoGroup {
  const angleOf = (mm: number): AngularValue => {
    // The distance is brought from metres to millimetres first: 5 mm at 100 m is atan2(5, 100000),
    // about 0.00005 rad.
    const radians = Math.atan2(mm, distanceM * 1000);
    return { radians, moa: radians / RADIANS_PER_MOA, mil: radians / RADIANS_PER_MIL };
  };
  // An unknown size keeps an unknown angle, since an angle of 0 would claim a measured size of 0.
  const angleOrNull = (mm: number | null) => (mm === null ? null : angleOf(mm));
  const hasSize = extremeSpreadMm !== null || meanRadiusMm !== null;
  return {
    source,
    shotCount,
    centre: centre && {
      horizontalRightMm: centre.horizontalRightMm,
      verticalHighMm: centre.verticalHighMm,
      ...corrected(angleOf(centre.horizontalRightMm), angleOf(centre.verticalHighMm), clickRad),
    },
    size: hasSize
      ? {
          extremeSpreadMm,
          extremeSpreadAngle: angleOrNull(extremeSpreadMm),
          meanRadiusMm,
          meanRadiusAngle: angleOrNull(meanRadiusMm),
        }
      : null,
  };
}

function corrected(horizontalAngle: AngularValue, verticalAngle: AngularValue, clickRad: number) {
  // Subtracting from 0 turns the sign without making a centred group -0, which plain negation
  // would do.
  const horizontal = 0 - horizontalAngle.radians / clickRad;
  const vertical = 0 - verticalAngle.radians / clickRad;
  return {
    horizontalAngle,
    verticalAngle,
    correctionClicks: {
      horizontal,
      vertical,
      roundedHorizontal: roundedClicks(horizontal),
      roundedVertical: roundedClicks(vertical),
    },
  };
}
