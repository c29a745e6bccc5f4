/*
 * Turns the facts about one photo of a sheet into a checked record with a fingerprint. The target
 * link is validated first, because both the resolution and the shot links are then held against
 * it. A broken rule throws, so a caller gets a whole record or none. The fingerprint is taken
 * last, from the normalised facts and not from the raw input.
 */
import {
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import type { PixelPoint } from './homography';
import { readTargetResolution, type TargetResolution } from './qr-resolution';
import { type TargetLink, validateTargetLink } from './target-link';

/** A shot that was fired at the sheet on the photo. */
export interface ShotEventLink {
  shotEventId: string;
  targetId: string;
}

interface PhotoFacts {
  id: string;
  /** The app's own copy. */
  originalUri: string;
  sourceSha256: string;
  /** As the photo is displayed, after the camera's rotation mark. */
  pixelWidth: number;
  pixelHeight: number;
  capturedAt: string;
  importedAt: string;
  target: TargetLink;
  targetResolution: TargetResolution;
  /**
   * At least one, no shot twice, and each at the sheet in `target`.
   */
  shotEventLinks: readonly ShotEventLink[];
  /** Where the middle of the sheet’s code is: phones without the photo can’t look for it. */
  codePlace?: PixelPoint;
}

/** One photo of a shot sheet, as it was taken. It never changes. */
export interface TargetPhotoOriginal extends PhotoFacts {
  schemaVersion: 1;
  storageKind: 'durable_app_private';
  /**
   * Derived from `shotEventLinks` in the same order, so the two can't disagree in a new record.
   */
  shotEventIds: readonly string[];
  recordFingerprint: string;
}

export function createTargetPhotoOriginal(input: PhotoFacts): TargetPhotoOriginal {
  // Fields are picked by name here, so an old fingerprint in the input, as when a finished record
  // is passed in again, doesn't get into the new one.
  const original = readPhotoFacts(input);
  return immutableSnapshot(
    { ...original, recordFingerprint: recordFingerprint(original) },
    'Immutable target photo original',
  );
}

/** All that the fingerprint of a photo is made of. */
export function readPhotoFacts(input: PhotoFacts): Omit<TargetPhotoOriginal, 'recordFingerprint'> {
  const target = validateTargetLink(input.target);
  const targetResolution = readTargetResolution(input.targetResolution, target);
  const pixelWidth = requireFinite(input.pixelWidth, 'Photo pixel width');
  const pixelHeight = requireFinite(input.pixelHeight, 'Photo pixel height');
  // A width of 0.5 fails the integer test, and 0 fails the lower bound.
  if (![pixelWidth, pixelHeight].every((pixels) => Number.isInteger(pixels) && pixels >= 1)) {
    throw new Error('Photo pixel dimensions must be positive integers.');
  }
  const shotEventLinks = readShotLinks(input.shotEventLinks, target);
  return {
    schemaVersion: 1,
    id: requireText(input.id, 'Target photo ID'),
    originalUri: requireText(input.originalUri, 'Durable original-photo URI'),
    storageKind: 'durable_app_private',
    sourceSha256: readDigest(input.sourceSha256),
    pixelWidth,
    pixelHeight,
    capturedAt: requireIso(input.capturedAt, 'Photo captured at'),
    importedAt: requireIso(input.importedAt, 'Photo imported at'),
    target,
    targetResolution,
    shotEventLinks,
    shotEventIds: shotEventLinks.map(({ shotEventId }) => shotEventId),
    ...(input.codePlace && { codePlace: readPlace(input.codePlace) }),
  };
}

/**
 * Texts are checked before the links are compared, so uniqueness and the sheet's ID are judged on
 * the values that will be stored.
 */
function readShotLinks(given: readonly ShotEventLink[], { targetId }: TargetLink): ShotEventLink[] {
  const links = given.map((link) => ({
    shotEventId: requireText(link.shotEventId, 'Shot-event ID'),
    targetId: requireText(link.targetId, 'Shot-event target ID'),
  }));
  if (links.length === 0) {
    throw new Error('Target photo must link to at least one historical ShotEvent ID.');
  }
  // A set drops repeats: two links to one shot leave a set of 1 against a list of 2.
  if (new Set(links.map(({ shotEventId }) => shotEventId)).size < links.length) {
    throw new Error('Target photo ShotEvent IDs must be unique.');
  }
  if (links.some((link) => link.targetId !== targetId)) {
    throw new Error('Target photo ID must match every linked historical ShotEvent target ID.');
  }
  return links;
}

const readPlace = ({ x, y }: PixelPoint): PixelPoint => ({
  x: requireFinite(x, 'Place of the sheet’s code'),
  y: requireFinite(y, 'Place of the sheet’s code'),
});

function readDigest(given: string): string {
  // Without a match, `exec` gives null and the empty array leaves `digits` undefined, so 63 digits
  // end in the error below instead of a failed destructuring.
  const [, digits] = /^(?:sha256:)?([0-9a-f]{64})$/i.exec(requireText(given, 'Original photo SHA-256')) ?? [];
  if (!digits) throw new Error('Original photo SHA-256 must contain exactly 64 hexadecimal characters.');
  // One spelling matters because digests are compared as plain strings, prefix included, when a
  // photo is looked for among those already stored.
  return `sha256:${digits.toLowerCase()}`;
}
