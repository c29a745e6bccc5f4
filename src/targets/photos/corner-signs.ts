import { codePlace } from '../calibration/geometry';
import { getTargetPageSpec } from '../page-specs';
import {
  type CornerMark,
  createPhotoToTargetHomography,
  mapPhotoPointToTemplateMm,
  type PixelPoint,
} from './homography';
import type { TargetLink } from './target-link';

/** A finger marks to a millimetre or two. Marks on the corners of the paper itself move the code by 10. */
const MOST_OFF_MM = 5;
/** Farther off, it is the code of another copy, or the reader counts its pixels otherwise. */
const NEARBY_MM = 30;

/** Whether the four marks stand beside the printed signs: then the sheet's code isn't where it was printed. */
export function areBesideSigns(
  target: Pick<TargetLink, 'mode' | 'paperSize'>,
  marks: readonly CornerMark[],
  /** The middle of the code on the photo. */
  code: PixelPoint | null,
): boolean {
  if (!code || marks.length !== 4) return false;
  const { left, top, size } = codePlace(getTargetPageSpec(target.paperSize));
  try {
    const seen = mapPhotoPointToTemplateMm(createPhotoToTargetHomography(target, marks), code);
    const offMm = Math.hypot(seen.x - left - size / 2, seen.y - top - size / 2);
    return offMm > MOST_OFF_MM && offMm < NEARBY_MM;
  } catch {
    return false; // Four marks that make no sheet are told of by themselves.
  }
}
