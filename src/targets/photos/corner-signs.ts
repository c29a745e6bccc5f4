import { codePlace } from '../calibration/geometry';
import { getTargetPageSpec } from '../page-specs';
import {
  CORNERS,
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

/** The four marks stand beside the printed signs, or each on another one's, or nothing tells whether they do. */
export type SignDoubt = 'beside' | 'turned' | 'unchecked';

/** By such marks, a group is surely measured wrongly: nothing that follows from it is to be read, let alone dialled. */
export const areMarksWrong = (doubt: SignDoubt | null | undefined): doubt is 'beside' | 'turned' =>
  doubt === 'beside' || doubt === 'turned';

/** The same places for a sheet that lies a quarter turn farther round. */
const turned = (marks: readonly CornerMark[]): CornerMark[] =>
  marks.map(({ corner, pixel }) => ({
    corner: CORNERS[(CORNERS.indexOf(corner) + 1) % CORNERS.length]!,
    pixel,
  }));

/** How far from its printed place these marks put the code. */
function offMm(
  target: Pick<TargetLink, 'mode' | 'paperSize'>,
  marks: readonly CornerMark[],
  code: PixelPoint,
): number {
  const { left, top, size } = codePlace(getTargetPageSpec(target.paperSize));
  const seen = mapPhotoPointToTemplateMm(createPhotoToTargetHomography(target, marks), code);
  return Math.hypot(seen.x - left - size / 2, seen.y - top - size / 2);
}

/**
 * Null where the sheet's code lies as it was printed, and until all four are marked. Only the code tells: a photo that is
 * taken a little from the side changes the sheet's shape more than marks on the corners of the paper do.
 */
export function signDoubt(
  target: Pick<TargetLink, 'mode' | 'paperSize'>,
  marks: readonly CornerMark[],
  /** The middle of the code on the photo. */
  code: PixelPoint | null,
): SignDoubt | null {
  if (marks.length !== 4) return null;
  if (!code) return 'unchecked';
  try {
    const off = offMm(target, marks, code);
    if (off <= MOST_OFF_MM) return null;
    if (off < NEARBY_MM) return 'beside';
    const sideways = turned(marks);
    const upsideDown = turned(sideways);
    const isTurned = [sideways, upsideDown, turned(upsideDown)].some(
      (each) => offMm(target, each, code) <= MOST_OFF_MM,
    );
    return isTurned ? 'turned' : 'unchecked';
  } catch {
    return null; // Four marks that make no sheet are told of by themselves.
  }
}
