import { makeId } from '../../shared/ids';
import type { PendingPhotoCapture } from './capture';
import { createTargetPhotoOriginal } from './photo-original';
import type { TargetResolution } from './qr-resolution';
import { createTargetPhotoReviewDraft } from './review/draft';
import { type TargetLink, withLinks } from './target-link';
import type { TargetPhotoWorkspace } from './workspace/workspace';

/** The sheet that a photo shows, and how that is known. */
export interface ResolvedSheet {
  target: TargetLink;
  targetResolution: TargetResolution;
  at: string;
  /** Where the paper shows another code than that of its sheet. */
  codeOnPaper?: string;
}

/** The workspace with a kept photo, now that its sheet is known, and with a review of it. */
export function withResolvedPhoto(
  workspace: TargetPhotoWorkspace,
  photo: PendingPhotoCapture,
  { target, targetResolution, at, codeOnPaper = target.qrPayload }: ResolvedSheet,
): TargetPhotoWorkspace {
  const { id, uri, sha256, width, height, capturedAt, shotEventId, shotTargetId, code, codePlace } = photo;
  const original = createTargetPhotoOriginal({
    id,
    capturedAt,
    originalUri: uri,
    sourceSha256: sha256,
    pixelWidth: width,
    pixelHeight: height,
    importedAt: at,
    target,
    targetResolution,
    shotEventLinks: [{ shotEventId, targetId: shotTargetId }],
    codePlace: code === codeOnPaper ? codePlace : undefined,
  });
  return withNewReview(
    {
      ...workspace,
      printedTargets: withLinks(workspace.printedTargets, [target]),
      originals: [...workspace.originals, original],
    },
    original.id,
    at,
  );
}

/** The new review is the last one. */
export function withNewReview(
  workspace: TargetPhotoWorkspace,
  photoId: string,
  at: string,
): TargetPhotoWorkspace {
  const draft = createTargetPhotoReviewDraft({ id: makeId('target-review'), photoId, createdAt: at });
  return { ...workspace, drafts: [...workspace.drafts, draft] };
}
