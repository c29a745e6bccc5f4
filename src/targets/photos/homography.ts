import { createPrintableTargetGeometry, type FiducialCorner } from '../calibration/geometry';
import type { TargetLink } from './target-link';

/** In pixels of the photo or in millimetres of the sheet, always to the right and down from the top left corner. */
export interface PlanePoint {
  readonly x: number;
  readonly y: number;
}

/** A point of the photo, in its pixels. */
export type PixelPoint = PlanePoint;

/** The corner marks of the sheet as they were found on the photo. */
export interface CornerMark {
  readonly corner: FiducialCorner;
  readonly pixel: PixelPoint;
}

/** A 3 × 3 matrix, row by row. */
export type PhotoToTargetHomography = readonly number[];

/** Once around the sheet. */
export const CORNERS: readonly FiducialCorner[] = ['top-left', 'top-right', 'bottom-right', 'bottom-left'];

const LEAST_AREA_PX = 1;
const LEAST_PIVOT = 1e-10;
/** Where the sheet's plane meets the horizon, nothing can be measured. */
const LEAST_DEPTH = 1e-10;
const MOST_RESIDUAL_MM = 0.00001;

type Quadrilateral = [PixelPoint, PixelPoint, PixelPoint, PixelPoint];

/** Whether the corners run around the photo the wrong way, as in a mirror. */
export function photoFiducialOrderIsMirrored(fiducials: readonly CornerMark[]): boolean {
  return signedArea(quadrilateralOf(fiducials)) < 0;
}

/** By how much the photo shows the sheet turned clockwise. */
export type PhotoRotation = 0 | 90 | 180 | 270;

/** Where the top of the sheet points then. */
const TOP_POINTS_TO: Readonly<Record<PhotoRotation, PlanePoint>> = {
  0: { x: 0, y: -1 },
  90: { x: 1, y: 0 },
  180: { x: 0, y: 1 },
  270: { x: -1, y: 0 },
};

/** Whether the corners show the sheet turned so; one that lies across may be called either. */
export function photoFiducialsMatchRotation(
  fiducials: readonly CornerMark[],
  rotationDeg: PhotoRotation,
): boolean {
  const [topLeft, topRight, bottomRight, bottomLeft] = quadrilateralOf(fiducials);
  const upX = topLeft.x + topRight.x - bottomLeft.x - bottomRight.x;
  const upY = topLeft.y + topRight.y - bottomLeft.y - bottomRight.y;
  const top = TOP_POINTS_TO[rotationDeg];
  return upX * top.x + upY * top.y >= Math.abs(upX * top.y - upY * top.x);
}

/** Where each point of the photo lies on the sheet. */
export function createPhotoToTargetHomography(
  { mode, paperSize }: Pick<TargetLink, 'mode' | 'paperSize'>,
  fiducials: readonly CornerMark[],
): PhotoToTargetHomography {
  const onPhoto = quadrilateralOf(fiducials);
  const printed = createPrintableTargetGeometry(mode, paperSize).fiducials;
  const onSheet = CORNERS.map((corner) => {
    const mark = printed.find((fiducial) => fiducial.corner === corner);
    if (!mark) throw new Error(`Printed template is missing its ${corner} fiducial.`);
    return mark;
  });
  signedArea(onPhoto);
  const rows = onPhoto.flatMap(({ x, y }, i) => {
    const { x: X, y: Y } = onSheet[i]!;
    return [
      [x, y, 1, 0, 0, 0, -X * x, -X * y, X],
      [0, 0, 0, x, y, 1, -Y * x, -Y * y, Y],
    ];
  });
  const homography = Object.freeze([...solve(rows), 1]);
  onPhoto.forEach((pixel, i) => {
    const mapped = mapPhotoPointToTemplateMm(homography, pixel);
    const { x, y } = onSheet[i]!;
    if (Math.hypot(mapped.x - x, mapped.y - y) > MOST_RESIDUAL_MM) {
      throw new Error('Fiducial perspective mapping residual is too large.');
    }
  });
  return homography;
}

export function mapPhotoPointToTemplateMm(
  [a, b, c, d, e, f, g, h]: PhotoToTargetHomography,
  { x, y }: PixelPoint,
): PlanePoint {
  if (!Number.isFinite(x) || !Number.isFinite(y)) {
    throw new Error('Photo point must contain finite coordinates.');
  }
  const depth = g! * x + h! * y + 1;
  if (!(Math.abs(depth) >= LEAST_DEPTH && Number.isFinite(depth))) {
    throw new Error('Photo point maps to an invalid projective horizon.');
  }
  const mapped = { x: (a! * x + b! * y + c!) / depth, y: (d! * x + e! * y + f!) / depth };
  if (!Number.isFinite(mapped.x) || !Number.isFinite(mapped.y)) {
    throw new Error('Perspective mapping produced a non-finite target point.');
  }
  return mapped;
}

function quadrilateralOf(fiducials: readonly CornerMark[]): Quadrilateral {
  if (fiducials.length !== CORNERS.length) {
    throw new Error('Exactly four confirmed fiducials are required.');
  }
  return CORNERS.map((corner) => {
    const [mark, second] = fiducials.filter((fiducial) => fiducial.corner === corner);
    if (!mark || second) throw new Error(`Exactly one ${corner} fiducial is required.`);
    const { x, y } = mark.pixel;
    if (!Number.isFinite(x) || !Number.isFinite(y)) {
      throw new Error(`${corner} fiducial must contain finite coordinates.`);
    }
    return { x, y };
  }) as Quadrilateral;
}

/** Positive when the corners run clockwise as seen; refused unless they run around a convex shape. */
function signedArea(corners: Quadrilateral): number {
  const next = (i: number) => corners[(i + 1) % corners.length]!;
  const area = corners.reduce((sum, { x, y }, i) => sum + (x * next(i).y - next(i).x * y) / 2, 0);
  const turnsAlong = corners.every((corner, i) => {
    const [middle, last] = [next(i), next(i + 1)];
    const turn = (middle.x - corner.x) * (last.y - middle.y) - (middle.y - corner.y) * (last.x - middle.x);
    return turn * area > 0;
  });
  if (Math.abs(area) < LEAST_AREA_PX || !turnsAlong) {
    throw new Error('Confirmed fiducial quadrilateral is degenerate.');
  }
  return area;
}

/** Solves linear equations whose right-hand sides stand in the last column. */
function solve(rows: number[][]): number[] {
  for (let column = 0; column < rows.length; column += 1) {
    let pivotRow = column;
    for (let row = column + 1; row < rows.length; row += 1) {
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[pivotRow]![column]!)) pivotRow = row;
    }
    const pivot = rows[pivotRow]!;
    const divisor = pivot[column]!;
    if (!(Math.abs(divisor) >= LEAST_PIVOT)) {
      throw new Error('Fiducial geometry cannot produce a stable perspective mapping.');
    }
    rows[pivotRow] = rows[column]!;
    rows[column] = pivot.map((value) => value / divisor);
    rows.forEach((row, i) => {
      const factor = row[column]!;
      if (i !== column) rows[i] = row.map((value, j) => value - factor * rows[column]![j]!);
    });
  }
  return rows.map((row) => row.at(-1)!);
}
