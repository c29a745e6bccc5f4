import type { PendingPhotoCapture } from './capture';
import type { AnnotationTool } from './tools';

/** What lies open on the card of target photos. */
export interface PhotoDesk {
  /** A photo is being taken or kept. */
  isBusy: boolean;
  status: string;
  pending: PendingPhotoCapture | null;
  /** The review that was opened; none: the newest one. */
  reviewId: string;
  tool: AnnotationTool;
}

export const CLEAR_DESK: PhotoDesk = {
  isBusy: false,
  status: 'Choose or photograph the completed printed target.',
  pending: null,
  reviewId: '',
  tool: 'none',
};
