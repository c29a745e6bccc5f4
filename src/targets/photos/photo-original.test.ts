/*
 * Exercises the two stages that tie a photo to its sheet: looking up a scanned code among known
 * links, and building the photo record from a resolution of that kind. Both stages share the links
 * made at the top, which differ in their target ID alone. The refusals at the end each lay one
 * change over the same valid photo.
 */
import { expect, test } from 'vitest';
import { createTargetPhotoOriginal, type TargetPhotoOriginal } from './photo-original';
import { createManualTargetResolution, resolveTargetQrPayload } from './qr-resolution';
import { createTargetPhotoTargetLink, targetPhotoTargetLinksMatch } from './target-link';
import { at, photoOf } from './testing/photographed-sheet';

const sheet = { mode: 'zero-group', paperSize: 'a4' } as const;
const link = createTargetPhotoTargetLink({ ...sheet, targetId: 'QNT-0123456789AB' });
const other = createTargetPhotoTargetLink({ ...sheet, targetId: 'QNT-000000000000' });
/**
 * Lower-casing breaks this link, since a stored payload must be in the exact printed form. Only
 * the scanned text is forgiven its case.
 */
const malformed = { ...other, qrPayload: other.qrPayload.toLowerCase() };

test.each([
  [
    'the code as it was pasted',
    ` ${link.qrPayload.toLowerCase()}\n`,
    [other, link],
    { status: 'resolved', target: link },
  ],
  [
    'a code of two sheets',
    link.qrPayload,
    [link, { ...link, templateVersion: '1.0' }],
    { status: 'ambiguous' },
  ],
  ['a code that nobody printed here', link.qrPayload, [other], { status: 'unmatched' }],
  [
    'another text',
    'https://example.com',
    [malformed],
    { status: 'invalid', rawPayload: 'HTTPS://EXAMPLE.COM' },
  ],
])('looks up %s', (_, scanned, links, expected) => {
  // The malformed link does no harm in the last case: text that isn't a sheet's code is turned
  // down before the links are read.
  expect(resolveTargetQrPayload(scanned, links)).toMatchObject(expected);
});

test('a malformed link among the known ones is no silent miss', () => {
  // The malformed link isn't even the one scanned. Every link is validated before payloads are
  // compared, so the good match beside it doesn't help.
  expect(() => resolveTargetQrPayload(link.qrPayload, [malformed, link])).toThrow(
    'Target QR payload is not a compatible TallowVane QNT1 reference.',
  );
});

test('two prints of one sheet from different templates are two links', () => {
  expect(targetPhotoTargetLinksMatch(link, { ...link })).toBe(true);
  expect(targetPhotoTargetLinksMatch(link, { ...link, templateVersion: '1.0' })).toBe(false);
});

test('a photo that was resolved by hand keeps what was typed, whatever it says', () => {
  const resolve = (rawPayload?: string) =>
    createManualTargetResolution(link, { rawPayload, reason: 'Inspected.', resolvedAt: at(3) });
  expect(resolve(' smudged ')).toMatchObject({ status: 'manual_confirmed', rawPayload: 'smudged' });
  expect(resolve(' ')).toMatchObject({ rawPayload: null });
  // Unlike a scanned payload, "smudged" isn't compared with the sheet's code. The ID and checksum
  // still have to be those of the photo's sheet.
  const photo = createTargetPhotoOriginal({ ...photoOf(), targetResolution: resolve('smudged') });
  expect(photo.targetResolution).toEqual(resolve('smudged'));
});

const photo = photoOf();
const [shotLink] = photo.shotEventLinks;

test('the digest is kept in one form', () => {
  // 64 capital digits without a prefix go in; the prefix and small letters come out.
  const { sourceSha256 } = createTargetPhotoOriginal({ ...photo, sourceSha256: 'AB'.repeat(32) });
  expect(sourceSha256).toBe(`sha256:${'ab'.repeat(32)}`);
});

// The first case also puts the shot links at odds with the new target, but the resolution is
// checked earlier, so its message is the one expected.
test.each<[string, Partial<TargetPhotoOriginal>, string]>([
  ['another sheet’s code', { target: other }, 'does not match the linked target/template'],
  [
    'a code that was not printed on it',
    { targetResolution: { ...photo.targetResolution, rawPayload: other.qrPayload } as never },
    'Resolved QR payload does not match the linked printed target.',
  ],
  ['half a pixel', { pixelWidth: 0.5 }, 'Photo pixel dimensions must be positive integers.'],
  ['no shot', { shotEventLinks: [] }, 'at least one historical ShotEvent ID'],
  ['a shot twice', { shotEventLinks: [shotLink!, shotLink!] }, 'ShotEvent IDs must be unique'],
  [
    'a shot at another sheet',
    { shotEventLinks: [{ shotEventId: 'shot-2', targetId: other.targetId }] },
    'must match every linked historical ShotEvent target ID',
  ],
  ['a short digest', { sourceSha256: 'a'.repeat(63) }, 'exactly 64 hexadecimal characters'],
  ['no time', { capturedAt: '1 May' }, 'Photo captured at must be an ISO date/time.'],
])('refuses a photo with %s', (_, change, message) => {
  expect(() => createTargetPhotoOriginal({ ...photo, ...change })).toThrow(message);
});
