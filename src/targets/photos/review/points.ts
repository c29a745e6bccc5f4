import { requireFinite, requireText } from '../../../shared/record-integrity';
import type { FiducialCorner } from '../../calibration/geometry';
import { CORNERS, type PixelPoint } from '../homography';

/** In pixels of the photo, whose size isn't known here. */
export function readPixel({ x, y }: PixelPoint, what: string): PixelPoint {
  const pixel = { x: requireFinite(x, `${what} x`), y: requireFinite(y, `${what} y`) };
  if (pixel.x < 0 || pixel.y < 0) throw new Error(`${what} coordinates cannot be negative.`);
  return pixel;
}

export type Boundary = readonly PixelPoint[];

export function readBoundary(points: Boundary, what: string): Boundary {
  if (!Array.isArray(points) || points.length !== 4) throw new Error(`${what} needs exactly four points.`);
  return points.map((point) => readPixel(point, what));
}

export function readCorner(corner: FiducialCorner): FiducialCorner {
  if (CORNERS.includes(corner)) return corner;
  throw new Error('Target fiducial corner is not supported.');
}

export const readTextOrNull = (value: string | null | undefined, label: string): string | null =>
  value == null ? null : requireText(value, label);
