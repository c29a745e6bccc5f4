import type { FiducialCorner } from '../calibration/geometry';
import type { PixelPoint } from './homography';
import type { TargetPhotoReviewDraft } from './review/draft';
import type { AnnotationTool } from './tools';

/** A confirmed point as it is drawn over the photo. */
export interface Mark {
  kind: 'fiducial' | 'aim' | 'shot';
  label: string;
  pixel: PixelPoint;
  /** What puts it elsewhere. */
  tool: AnnotationTool;
}

/** "TL" for "top-left", as its tool is called. */
const initialsOf = (corner: FiducialCorner): string => corner.replace(/(\w)\w*-?/g, '$1').toUpperCase();

export function marksOf({
  fiducials,
  confirmedAimPoint,
  confirmedShotMarkers,
}: TargetPhotoReviewDraft): Mark[] {
  return [
    ...fiducials.map(
      ({ corner, pixel }): Mark => ({
        kind: 'fiducial',
        label: initialsOf(corner),
        pixel,
        tool: `fiducial:${corner}`,
      }),
    ),
    ...(confirmedAimPoint
      ? [{ kind: 'aim', label: 'A', pixel: confirmedAimPoint.pixel, tool: 'aim' } as const]
      : []),
    ...confirmedShotMarkers.map(
      ({ id, pixel }, i): Mark => ({ kind: 'shot', label: String(i + 1), pixel, tool: `move:${id}` }),
    ),
  ];
}

/** The mark that a finger takes hold of; undefined when none is within its reach. */
export function markWithin(marks: readonly Mark[], { x, y }: PixelPoint, reach: number): Mark | undefined {
  const distanceTo = ({ pixel }: Mark) => Math.hypot(pixel.x - x, pixel.y - y);
  return marks.filter((mark) => distanceTo(mark) <= reach).sort((a, b) => distanceTo(a) - distanceTo(b))[0];
}
