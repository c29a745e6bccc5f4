import { createPhotoToTargetHomography, mapPhotoPointToTemplateMm, type PlanePoint } from './homography';
import type { TargetPhotoReviewDraft } from './review/draft';
import type { TargetLink } from './target-link';

/** What is marked on a photo, in a review as in its evidence. */
export type PhotoMarks = Pick<
  TargetPhotoReviewDraft,
  'fiducials' | 'printScale' | 'confirmedAimPoint' | 'confirmedShotMarkers'
> &
  Partial<Pick<TargetPhotoReviewDraft, 'manualGroupMeasurement'>>;

export interface SheetPlaces {
  aim: PlanePoint | null;
  /** In the order in which they were marked. */
  holes: readonly PlanePoint[];
}

/** Where the marks lie on the sheet as it was drawn; null while its corners don't tell. */
export function placesOnSheet(
  target: Pick<TargetLink, 'mode' | 'paperSize'>,
  { fiducials, confirmedAimPoint, confirmedShotMarkers }: PhotoMarks,
): SheetPlaces | null {
  try {
    const homography = createPhotoToTargetHomography(target, fiducials);
    const place = ({ pixel }: { pixel: PlanePoint }) => mapPhotoPointToTemplateMm(homography, pixel);
    return { aim: confirmedAimPoint && place(confirmedAimPoint), holes: confirmedShotMarkers.map(place) };
  } catch {
    return null; // The review says by itself what is wrong with them.
  }
}
