import { aimPoints } from '../calibration/aim-points';
import { codePlace, createPrintableTargetGeometry } from '../calibration/geometry';
import { getTargetPageSpec } from '../page-specs';
import {
  CORNERS,
  type CornerMark,
  createPhotoToTargetHomography,
  mapPhotoPointToTemplateMm,
  type PixelPoint,
  type PlanePoint,
} from './homography';
import type { TargetLink } from './target-link';

/** A finger marks to a millimetre or two. Marks on the corners of the paper itself move the code by 10. */
const MOST_OFF_MM = 5;

/**
 * The four marks stand on another sheet, or beside the printed signs, or each on another one's; or they and the aim don't fit together, or
 * nothing tells whether they are right.
 */
export type SignDoubt = 'elsewhere' | 'beside' | 'turned' | 'aim' | 'unchecked';
export type WrongMarks = Exclude<SignDoubt, 'aim' | 'unchecked'>;

/** By such marks, a group is surely measured wrongly: nothing that follows from it is to be read, let alone dialled. */
export const areMarksWrong = (doubt: SignDoubt | null | undefined): doubt is WrongMarks =>
  !!doubt && doubt !== 'aim' && doubt !== 'unchecked';

interface SheetMarks {
  fiducials: readonly CornerMark[];
  confirmedAimPoint: { pixel: PixelPoint } | null;
}

/** Where codes stand on the photo of a sheet, each by its middle. */
export interface SheetCodes {
  /** The sheet's own: one for each copy of it. */
  own: readonly PixelPoint[];
  /** Those of sheets beside it. */
  others: readonly PixelPoint[];
}

/** The same places for a sheet that lies a quarter turn farther round. */
const turned = (marks: readonly CornerMark[]): CornerMark[] =>
  marks.map(({ corner, pixel }) => ({
    corner: CORNERS[(CORNERS.indexOf(corner) + 1) % CORNERS.length]!,
    pixel,
  }));

const isNear = (a: PlanePoint, b: PlanePoint) => Math.hypot(a.x - b.x, a.y - b.y) <= MOST_OFF_MM;

/**
 * Null where all that is known of the printed sheet lies on the photo as it was printed, and until all four corners are marked. The paper's
 * shape tells nothing: a photo that is taken a little from the side changes it more than marks on the corners of the paper do.
 */
export function signDoubt(
  target: Pick<TargetLink, 'mode' | 'paperSize'>,
  { fiducials, confirmedAimPoint }: SheetMarks,
  { own, others }: SheetCodes,
): SignDoubt | null {
  if (fiducials.length !== 4) return null;
  const page = getTargetPageSpec(target.paperSize);
  const { left, top, size } = codePlace(page);
  const printedCode = { x: left + size / 2, y: top + size / 2 };
  const onSheet = (marks: readonly CornerMark[]) => {
    const homography = createPhotoToTargetHomography(target, marks);
    return (pixel: PixelPoint) => mapPhotoPointToTemplateMm(homography, pixel);
  };
  const haveCode = (marks: readonly CornerMark[], codes: readonly PixelPoint[]) =>
    codes.map(onSheet(marks)).some((code) => isNear(code, printedCode));
  try {
    const placeOf = onSheet(fiducials);
    if (own.length > 0 && !haveCode(fiducials, own)) {
      const sideways = turned(fiducials);
      const upsideDown = turned(sideways);
      if ([sideways, upsideDown, turned(upsideDown)].some((marks) => haveCode(marks, own))) return 'turned';
      const isOnPaper = ({ x, y }: PlanePoint) => x > 0 && x < page.widthMm && y > 0 && y < page.heightMm;
      return own.map(placeOf).some(isOnPaper) ? 'beside' : 'elsewhere';
    }
    if (own.length === 0 && haveCode(fiducials, others)) return 'elsewhere';
    const aim = confirmedAimPoint && placeOf(confirmedAimPoint.pixel);
    const printedAims = aimPoints(createPrintableTargetGeometry(target.mode, target.paperSize));
    if (aim && !printedAims.some((printed) => isNear(aim, printed))) return 'aim';
    return own.length > 0 ? null : 'unchecked';
  } catch {
    return null; // Four marks that make no sheet are told of by themselves.
  }
}
