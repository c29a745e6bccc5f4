/*
 * Tests how supporting attachments are typed, checked, wrapped as evidence and recognised as
 * duplicates. A shared helper builds a valid attachment, and each case overrides only the fields
 * that it is about.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import {
  type AttachmentDraft,
  createSupportingAttachmentEnvelope,
  mimeMatchesSupportingAttachmentBytes,
  retainedSupportingAttachmentDuplicate,
  SUPPORTING_ATTACHMENT_MAX_BYTES,
  supportingAttachmentMime,
} from './attachments';

const run = createRun(createReadyPlan());
/**
 * 64 hex digits in upper case, so the tests also show that the stored fingerprint is lower case.
 */
const sourceSha256 = 'AB'.repeat(32);
const draft: AttachmentDraft = { title: '', shootingDate: '', notes: '', testPointIds: [] };

/**
 * File fields are spread last and replace the defaults, while typed ones change only the draft.
 * The default size is the largest allowed, so each successful call also proves that the limit
 * itself is accepted.
 */
const attached = (file: object = {}, typed: Partial<AttachmentDraft> = {}) =>
  createSupportingAttachmentEnvelope({
    run,
    sourceUri: 'file:///cache/1',
    durableOriginalUri: 'file:///documents/1.pdf',
    sourceSha256,
    sourceFileName: 'range log.pdf',
    mimeType: 'application/pdf',
    byteSize: SUPPORTING_ATTACHMENT_MAX_BYTES,
    draft: { ...draft, ...typed },
    ...file,
  });

// The stated type wins once it is trimmed and in lower case, even if the name has no ending.
// Otherwise the name decides, by its ending alone: 'pdf.csv' is not a PDF.
test.each([
  ['Application/PDF ', 'x', 'application/pdf'],
  ['application/octet-stream', 'Scan.PDF', 'application/pdf'],
  [null, 'photo.jpeg?size=2', 'image/jpeg'],
  ['image/heic', 'photo.heic', null],
  ['text/csv', 'pdf.csv', null],
])('a file of type %j called %j is %j', (mimeType, name, accepted) => {
  expect(supportingAttachmentMime(mimeType, name)).toBe(accepted);
});

// WebP needs two marks, 'RIFF' at byte 0 and 'WEBP' at byte 8. 'RIFF....' is only 8 bytes long, so
// nothing is left for the second.
test.each([
  ['application/pdf', '%PDF-1.7', true],
  ['image/gif', 'GIF89a', true],
  ['image/webp', 'RIFF....WEBP', true],
  ['image/webp', 'RIFF....', false],
  ['image/png', 'GIF89a', false],
  ['text/csv', 'a,b', false],
])('%s begins with %j: %s', (mimeType, text, isSame) => {
  expect(mimeMatchesSupportingAttachmentBytes(mimeType, new TextEncoder().encode(text))).toBe(isSame);
});

test('an attachment is evidence for the record only, named by its file unless the owner names it', () => {
  // The blank and the repeated id drop out, the order of first mention stays, and the labels
  // follow that same order.
  expect(attached({}, { testPointIds: ['point-2', '', 'point-1', 'point-2'] })).toMatchObject({
    kind: 'manual_attachment',
    reviewStatus: 'record_only',
    sourceFingerprint: 'ab'.repeat(32),
    payload: {
      title: 'range log.pdf',
      testPointIds: ['point-2', 'point-1'],
      testPointLabels: ['41.5 gr', '41 gr'],
    },
  });
  // A blank file name counts as none, and the title then has its own fallback instead of taking
  // over 'attachment'.
  expect(attached({ sourceFileName: ' ' }).payload).toMatchObject({
    title: 'Supporting attachment',
    sourceFileName: 'attachment',
  });
});

// A text given to toThrow only has to occur in the message, so parts of sentences suffice.
// '2026-12-31x' has 11 characters and fails on length before the calendar is asked; 2026 is no
// leap year, so its 29 February is refused.
test.each([
  [{ byteSize: 0 }, {}, 'Supporting attachment must be between 1 byte and 8 MiB.'],
  [{ byteSize: SUPPORTING_ATTACHMENT_MAX_BYTES + 1 }, {}, 'between 1 byte and 8 MiB'],
  [{ sourceSha256: 'ab' }, {}, 'requires a SHA-256 fingerprint'],
  [{ durableOriginalUri: 'content://1' }, {}, 'was not copied to private app storage'],
  [{ mimeType: 'text/csv', sourceFileName: 'a.csv' }, {}, 'Only PDF and image'],
  [{}, { testPointIds: ['point-9'] }, 'is not part of this exact run'],
  [{}, { title: 'x'.repeat(161) }, 'Title must be 160 characters or fewer.'],
  [{}, { shootingDate: '2026-12-31x' }, 'Shooting date must be 10 characters or fewer.'],
  [{}, { shootingDate: '2026-02-29' }, 'Shooting date must be a real YYYY-MM-DD date.'],
  [{}, { shootingDate: '2026-1-05' }, 'must be a real'],
  [{}, { notes: 'x'.repeat(4001) }, 'Notes must be 4000 characters or fewer.'],
])('refuses %j with %j', (file, typed, message) => {
  expect(() => attached(file, typed)).toThrow(message);
});

test('the same file for the same points is kept once', () => {
  const evidence = [attached({}, { testPointIds: ['point-1', 'point-2'], shootingDate: '2000-02-29' })];
  const known = (testPointIds: string[]) =>
    retainedSupportingAttachmentDuplicate({ evidence, run, sourceSha256, testPointIds });
  // The order of the points doesn't matter, but the sets must be equal: asking for one of the two
  // kept points finds no duplicate.
  expect(known(['point-2', 'point-1'])).toBe(evidence[0]);
  expect(known(['point-1'])).toBeNull();
});
