import { fileEnding } from '../../shared/file-name';
import { listOf } from '../../shared/stored-values';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import { isOfRun } from '../model/records/run-scope';
import type { DevelopmentRun } from '../model/records/run-types';
import { type Instant, isoTime } from '../model/values/creation';
import { givenText } from '../model/values/field-rules';
import { isCalendarDay } from './calendar-day';

// PDFs and pictures that are kept with a run for the record. Nothing in them ever counts as a result.

/** What the server takes. */
export const SUPPORTING_ATTACHMENT_MAX_BYTES = 8_388_608;

const startsWith =
  (...beginning: number[]) =>
  (bytes: Uint8Array): boolean =>
    beginning.every((byte, i) => bytes[i] === byte);

const isRiff = startsWith(0x52, 0x49, 0x46, 0x46);
const isWebp = startsWith(0x57, 0x45, 0x42, 0x50);

/** The accepted types: what a file of each is called, and how it begins. */
const TYPES: Readonly<Record<string, { ending: string; begins(bytes: Uint8Array): boolean }>> = {
  'application/pdf': { ending: 'pdf', begins: startsWith(0x25, 0x50, 0x44, 0x46, 0x2d) },
  'image/jpeg': { ending: 'jpg', begins: startsWith(0xff, 0xd8, 0xff) },
  'image/png': { ending: 'png', begins: startsWith(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a) },
  'image/webp': { ending: 'webp', begins: (bytes) => isRiff(bytes) && isWebp(bytes.subarray(8)) },
  'image/gif': { ending: 'gif', begins: startsWith(0x47, 0x49, 0x46, 0x38) },
};

/** The type of a picked file in its accepted form, by what it is said to be or else by its name; null for any other. */
export function supportingAttachmentMime(mimeType: string | null, fileName: string): string | null {
  const told = (mimeType ?? '').trim().toLowerCase();
  if (Object.hasOwn(TYPES, told)) return told;
  const ending = fileEnding(fileName, '');
  return Object.keys(TYPES).find((type) => TYPES[type]!.ending === ending) ?? null;
}

/** A file that is no picture at all must not be kept as one. */
export const mimeMatchesSupportingAttachmentBytes = (mimeType: string, bytes: Uint8Array): boolean =>
  TYPES[mimeType]?.begins(bytes) ?? false;

export interface AttachmentDraft {
  title: string;
  shootingDate: string;
  notes: string;
  testPointIds: readonly string[];
}

/** The evidence that says so of itself; its file lies on the phone that took it, and on others once they have it. */
export const isSupportingAttachment = ({ kind, payload }: EvidenceEnvelope): boolean =>
  kind === 'manual_attachment' && payload.mediaKind === 'supporting_document';

/** The same file, kept before for the same test points. */
export function retainedSupportingAttachmentDuplicate(wanted: {
  evidence: readonly EvidenceEnvelope[];
  run: DevelopmentRun;
  sourceSha256: string;
  testPointIds: readonly string[];
}): EvidenceEnvelope | null {
  const { evidence, run, sourceSha256, testPointIds } = wanted;
  const points = new Set(testPointIds);
  const isSame = (each: EvidenceEnvelope) => {
    const known = new Set(listOf(each.payload.testPointIds));
    return (
      isOfRun(run, each) &&
      isSupportingAttachment(each) &&
      each.payload.lane === 'manual_attachment' &&
      each.sourceFingerprint.toLowerCase() === sourceSha256.toLowerCase() &&
      known.size === points.size &&
      testPointIds.every((id) => known.has(id))
    );
  };
  return evidence.find(isSame) ?? null;
}

interface AttachmentFile {
  run: DevelopmentRun;
  /** The picker's copy. */
  sourceUri: string;
  /** The app's own. */
  durableOriginalUri: string;
  sourceSha256: string;
  sourceFileName: string;
  mimeType: string;
  byteSize: number;
  draft: AttachmentDraft;
  importedAt?: Instant;
}

/** Null when none was given. */
export function readShootingDate(typed: string): string | null {
  const date = givenText(typed.trim(), 'Shooting date', 10);
  if (date === null) return null;
  if (!isCalendarDay(date)) throw new Error('Shooting date must be a real YYYY-MM-DD date.');
  return date;
}

export function createSupportingAttachmentEnvelope(file: AttachmentFile): EvidenceEnvelope {
  const { run, byteSize, sourceSha256, durableOriginalUri, sourceUri, draft } = file;
  const mimeType = supportingAttachmentMime(file.mimeType, file.sourceFileName);
  const isWhole = Number.isInteger(byteSize) && byteSize >= 1 && byteSize <= SUPPORTING_ATTACHMENT_MAX_BYTES;
  const points = [...new Set(draft.testPointIds)]
    .filter(Boolean)
    .map((id) => run.results.find(({ testPointId }) => testPointId === id));
  const refusals: [applies: boolean, message: string][] = [
    [!isWhole, 'Supporting attachment must be between 1 byte and 8 MiB.'],
    [!/^[\da-f]{64}$/i.test(sourceSha256), 'Supporting attachment requires a SHA-256 fingerprint.'],
    [
      !durableOriginalUri.startsWith('file://'),
      'Supporting attachment original was not copied to private app storage.',
    ],
    [mimeType === null, 'Only PDF and image supporting attachments are accepted.'],
    [points.includes(undefined), 'Supporting attachment test point is not part of this exact run.'],
  ];
  const refusal = refusals.find(([applies]) => applies);
  if (refusal) throw new Error(refusal[1]);
  const title = givenText(draft.title.trim(), 'Title', 160);
  const name = givenText(file.sourceFileName.trim(), 'Source filename', 180);
  const importedAt = isoTime(file.importedAt);
  const hash = sourceSha256.toLowerCase();
  return createDevelopmentEvidenceEnvelope({
    run,
    kind: 'manual_attachment',
    sourceFingerprint: hash,
    createdAt: importedAt,
    payload: {
      lane: 'manual_attachment',
      mediaKind: 'supporting_document',
      runId: run.id,
      testPointIds: points.map((point) => point!.testPointId),
      testPointLabels: points.map((point) => point!.testPointLabel),
      assignmentId: null,
      printInstanceId: null,
      scannedQrPayload: null,
      sourceUri,
      durableOriginalUri,
      sourceSha256: hash,
      sourceFileName: name ?? 'attachment',
      mimeType,
      byteSize,
      title: title ?? name ?? 'Supporting attachment',
      shootingDate: readShootingDate(draft.shootingDate),
      notes: givenText(draft.notes.trim(), 'Notes', 4000) ?? '',
      importedAt,
      review: 'record_only',
    },
  });
}
