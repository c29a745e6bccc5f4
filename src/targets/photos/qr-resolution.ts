/*
 * Decides which known sheet a code belongs to, and makes and rereads the proof of it that a photo
 * keeps. A look-up gives one of four outcomes, and only a resolved one can become a QR resolution;
 * the manual way needs a link and a reason instead. Both kinds carry the sheet's ID and template
 * checksum, which are compared again when a photo record is built.
 */
import { immutableSnapshot, requireIso, requireText } from '../../shared/record-integrity';
import { textOf } from '../../shared/stored-values';
import { TARGET_REFERENCE, type TargetLink, validateTargetLink } from './target-link';

/** What the text of a code says about the sheets that the account knows. */
export type TargetQrLookup =
  | { status: 'invalid'; rawPayload: string; reason: string }
  | { status: 'resolved'; rawPayload: string; target: TargetLink }
  | { status: 'ambiguous'; rawPayload: string; candidates: readonly TargetLink[] }
  | { status: 'unmatched'; rawPayload: string };

/** How it is known which sheet a photo shows. */
export type TargetResolution =
  | (ResolvedTarget & { status: 'qr_resolved'; rawPayload: string })
  | (ResolvedTarget & { status: 'manual_confirmed'; rawPayload: string | null; reason: string });

interface ResolvedTarget {
  targetId: string;
  templateChecksum: string;
  resolvedAt: string;
}

export const resolveTargetQrPayload = (scanned: string, links: readonly TargetLink[]): TargetQrLookup =>
  immutableSnapshot(lookUp(scanned, links), 'Target QR look-up');

function lookUp(scanned: string, links: readonly TargetLink[]): TargetQrLookup {
  // Codes are compared in capitals, so a pasted one with small letters or a line break still
  // matches. Rejected text is returned in capitals, too.
  const rawPayload = textOf(scanned).trim().toUpperCase();
  if (!TARGET_REFERENCE.test(rawPayload)) {
    return {
      status: 'invalid',
      rawPayload,
      reason: 'QR is not a supported TallowVane target reference.',
    };
  }
  // Validation comes before the filter, so one malformed link makes the whole look-up throw, even
  // if another link matches.
  const candidates = links.map(validateTargetLink).filter(({ qrPayload }) => qrPayload === rawPayload);
  const [target] = candidates;
  if (!target) return { status: 'unmatched', rawPayload };
  // The same code can belong to two links, such as prints from two template versions. Neither is
  // picked: the caller gets both.
  return candidates.length === 1
    ? { status: 'resolved', rawPayload, target }
    : { status: 'ambiguous', rawPayload, candidates };
}

export function qrResolutionFromLookup(
  { rawPayload, target }: Extract<TargetQrLookup, { status: 'resolved' }>,
  resolvedAt: string,
): TargetResolution {
  return immutableSnapshot({
    status: 'qr_resolved',
    rawPayload,
    targetId: target.targetId,
    templateChecksum: target.templateChecksum,
    resolvedAt: requireIso(resolvedAt, 'QR resolved at'),
  });
}

interface ManualConfirmation {
  rawPayload?: string | null;
  reason: string;
  resolvedAt: string;
}

export function createManualTargetResolution(
  link: TargetLink,
  { rawPayload, reason, resolvedAt }: ManualConfirmation,
): TargetResolution {
  // Taken from the validated link and not from the caller, so the resolution agrees with that link
  // when it is read back.
  const { targetId, templateChecksum } = validateTargetLink(link);
  return immutableSnapshot({
    status: 'manual_confirmed',
    rawPayload: payloadOrNull(rawPayload),
    targetId,
    templateChecksum,
    resolvedAt: requireIso(resolvedAt, 'Target manually resolved at'),
    reason: requireReason(reason),
  });
}

/**
 * Blank text becomes null: " " is trimmed to an empty string, which counts as no payload.
 */
const payloadOrNull = (payload: string | null | undefined): string | null => textOf(payload).trim() || null;
const requireReason = (reason: string): string => requireText(reason, 'Manual target-resolution reason');

/** A resolution that belongs to the photo's sheet. */
export function readTargetResolution(resolution: TargetResolution, target: TargetLink): TargetResolution {
  // The optional chaining lets a missing resolution end in this message, too, and not in a type
  // error.
  if (resolution?.status !== 'qr_resolved' && resolution?.status !== 'manual_confirmed') {
    throw new Error('Target photo needs a resolved QR or an explicit manual target confirmation.');
  }
  const { targetId, templateChecksum } = resolution;
  if (targetId !== target.targetId || templateChecksum !== target.templateChecksum) {
    throw new Error('Photo target resolution does not match the linked target/template.');
  }
  const resolvedAt = requireIso(resolution.resolvedAt, 'Target resolved at');
  // What was read or typed may differ from the sheet's code here, since a person vouched for the
  // sheet. The reason is required in its place.
  if (resolution.status === 'manual_confirmed') {
    const { status, rawPayload, reason } = resolution;
    return {
      status,
      rawPayload: payloadOrNull(rawPayload),
      targetId,
      templateChecksum,
      resolvedAt,
      reason: requireReason(reason),
    };
  }
  // No trimming or change of case here: a payload from the look-up is already in the form that the
  // link has.
  if (resolution.rawPayload !== target.qrPayload) {
    throw new Error('Resolved QR payload does not match the linked printed target.');
  }
  // The other fields were compared above, so only the time is replaced by its checked form.
  return { ...resolution, resolvedAt };
}
