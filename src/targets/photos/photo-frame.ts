import type { PixelPoint, PlanePoint } from './homography';

interface Size {
  width: number;
  height: number;
}

/** A whole photo in the middle of a frame: where it begins, and how large a pixel of it is drawn. */
export interface FramedPhoto extends Size {
  left: number;
  top: number;
  scale: number;
}

/** Null while the frame has no size yet. */
export function framePhoto(photo: Size, frame: Size): FramedPhoto | null {
  const scale = Math.min(frame.width / photo.width, frame.height / photo.height);
  if (!(scale > 0)) return null;
  const [width, height] = [photo.width * scale, photo.height * scale];
  return { left: (frame.width - width) / 2, top: (frame.height - height) / 2, width, height, scale };
}

/** The pixel beneath a point of the frame; null beside the photo. */
export function pixelAt(
  { left, top, width, height, scale }: FramedPhoto,
  x: number,
  y: number,
): PixelPoint | null {
  const isInside = x >= left && x <= left + width && y >= top && y <= top + height;
  return isInside ? { x: (x - left) / scale, y: (y - top) / scale } : null;
}

/** The point itself, or where it leaves the photo. */
export function withinPhoto({ width, height }: Size, { x, y }: PixelPoint): PixelPoint {
  return { x: Math.min(width, Math.max(0, x)), y: Math.min(height, Math.max(0, y)) };
}

export const placeOf = ({ left, top, scale }: FramedPhoto, { x, y }: PixelPoint): PlanePoint => ({
  x: left + x * scale,
  y: top + y * scale,
});
