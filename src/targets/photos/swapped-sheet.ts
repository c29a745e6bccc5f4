import type { TargetPhotoEvidence } from './evidence/evidence';
import type { TargetPhotoOriginal } from './photo-original';
import { createManualTargetResolution } from './qr-resolution';
import type { ResolvedSheet } from './resolve-photo';
import { TARGET_REFERENCE, type TargetLink } from './target-link';
import type { TargetPhotoWorkspace } from './workspace/workspace';

/**
 * The photo of a sheet that hung where another one belonged, as one of that: a shot keeps the sheet that was planned for it, and its group is
 * measured all the same. Null where the two aren't drawn alike.
 */
export function inPlaceOf(
  noted: TargetLink | undefined,
  { target, at }: ResolvedSheet,
): ResolvedSheet | null {
  if (!noted || noted.templateChecksum !== target.templateChecksum) return null;
  const codeOnPaper = target.qrPayload;
  const reason = `The paper on the photo is ${target.targetId}. It hung in the place of ${noted.targetId}, as its owner has confirmed.`;
  const confirmation = { rawPayload: codeOnPaper, reason, resolvedAt: at };
  return {
    target: noted,
    targetResolution: createManualTargetResolution(noted, confirmation),
    at,
    codeOnPaper,
  };
}

/** What the code on the paper itself says, wherever it hung. */
export function codeOnPaper({ target, targetResolution }: TargetPhotoOriginal): string {
  const code = targetResolution.rawPayload ?? '';
  return TARGET_REFERENCE.test(code) ? code : target.qrPayload;
}

/** What was measured on the same paper before, wherever it hung. */
export function measuredOnPaper(
  { originals, evidenceRecords }: Pick<TargetPhotoWorkspace, 'originals' | 'evidenceRecords'>,
  original: TargetPhotoOriginal,
): TargetPhotoEvidence[] {
  const onPaper = originals.filter((photo) => codeOnPaper(photo) === codeOnPaper(original));
  return evidenceRecords.filter(
    ({ targetId, photoId }) =>
      targetId === original.target.targetId || onPaper.some(({ id }) => id === photoId),
  );
}

/** Said of a photo whose paper shows another ID than its sheet; empty for any other. */
export const otherPaperText = (original: TargetPhotoOriginal): string =>
  original.targetResolution.status === 'manual_confirmed' &&
  codeOnPaper(original) !== original.target.qrPayload
    ? original.targetResolution.reason
    : '';
