/*
 * Opens a ZIP archive and hands it back once its manifest, its records and its files agree with
 * each other. The checks build on one another: the manifest vouches for the snapshot's digest, the
 * snapshot's records say which files must be there, and the manifest's entries say where those lie
 * and what they hash to. Sizes are compared before unpacking, so an oversized entry is refused
 * without being expanded. Each failure throws, and no partial result is returned.
 */
import { type ArchiveEntry, openArchive } from '../../shared/archive';
import { type Rules, requireRules } from '../../shared/rules';
import { isRecord, type Stored } from '../../shared/stored-values';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { developmentFingerprint } from '../model/values/fingerprint';
import { validateDevelopmentArchiveSnapshot } from './archive-check';
import {
  MANIFEST_PATH,
  MOST_ARCHIVE_BYTES,
  MOST_FILE_BYTES,
  MOST_SNAPSHOT_LENGTH,
  MOST_UNPACKED_BYTES,
  SNAPSHOT_PATH,
} from './limits';
import {
  bareSha256,
  type PortableBinaryEntry,
  type PortableZipArchive,
  type PortableZipManifest,
  recordKeyOf,
} from './portable-archive';
import { developmentPortableBinaryReferences, type PortableBinaryReference } from './retained-files';
import { normalizeDevelopmentArchiveSnapshot } from './workspace-records';

/** Gives the SHA-256 in small hexadecimal digits. */
export type Digest = (bytes: Uint8Array) => Promise<string>;

const MOST_ENTRIES = 20_000;
/** A text of so many characters can't be longer. */
const MOST_SNAPSHOT_BYTES = 3 * MOST_SNAPSHOT_LENGTH;

/**
 * Folders are dropped here, so the count of files at the end of parsing isn't thrown off by them.
 */
function filesIn(bytes: Uint8Array): ReadonlyMap<string, ArchiveEntry> {
  try {
    // Each file is asked for its length before it is unpacked, and so has a limit and a sentence of its own.
    const limits = { entries: MOST_ENTRIES, unpackedBytes: Number.POSITIVE_INFINITY };
    const files = openArchive(bytes, limits).filter(({ isFolder }) => !isFolder);
    return new Map(files.map((file) => [file.name, file]));
  } catch (cause) {
    throw new Error('Portable archive ZIP could not be reopened or failed CRC validation.', { cause });
  }
}

function jsonIn(text: string, name: string): Stored {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Error(`Portable archive ${name} is not valid JSON.`);
  }
  if (isRecord(value)) return value;
  throw new Error(`Portable archive ${name} is malformed.`);
}

const isText = (value: unknown): value is string => typeof value === 'string';

/**
 * The last rule takes `manifestSha256` out before it computes the fingerprint, since a digest
 * can't cover itself. All other members count, so a member that is added to the manifest changes
 * the fingerprint too.
 */
const MANIFEST: Rules<{ manifest: Stored; accountId: string }> = [
  [
    'Load-development archives cannot cross account boundaries.',
    ({ manifest, accountId }) => manifest.accountId === accountId,
  ],
  [
    'Portable archive manifest is unsupported or malformed.',
    ({ manifest }) =>
      manifest.format === 'quenlark-load-development-portable-zip' &&
      manifest.version === 2 &&
      manifest.snapshotPath === SNAPSHOT_PATH &&
      [manifest.rifleProjectileProfileId, manifest.snapshotSha256, manifest.manifestSha256].every(isText) &&
      Array.isArray(manifest.entries) &&
      (manifest.missingFiles === undefined || Array.isArray(manifest.missingFiles)),
  ],
  [
    'Portable archive manifest integrity check failed.',
    ({ manifest: { manifestSha256, ...content } }) => developmentFingerprint(content) === manifestSha256,
  ],
];

/**
 * A path may not start with a slash or have `..` as a whole segment: `a/../b` is refused, `a..b`
 * passes. An empty file is allowed. The digest must be 64 bare hexadecimal digits, in either case
 * and without the `sha256:` prefix.
 */
const isDescriptor = (entry: unknown): entry is PortableBinaryEntry =>
  isRecord(entry) &&
  (entry.recordType === 'evidence' || entry.recordType === 'artifact') &&
  [entry.recordId, entry.path, entry.fileName, entry.mediaType].every(isText) &&
  !/^\/|(^|\/)\.\.(\/|$)/.test(String(entry.path)) &&
  ['sourceUri', 'durableOriginalUri', 'uri'].includes(String(entry.sourceUriField)) &&
  Number.isInteger(entry.byteLength) &&
  Number(entry.byteLength) >= 0 &&
  Number(entry.byteLength) <= MOST_FILE_BYTES &&
  /^[0-9a-f]{64}$/i.test(String(entry.sha256));

/** Fails unless the manifest names each file of the records once, and says of it what its record says. */
function assertCovers(manifest: PortableZipManifest, references: readonly PortableBinaryReference[]): void {
  const { entries, missingFiles = [] } = manifest;
  const byKey = new Map(references.map((reference) => [recordKeyOf(reference), reference]));
  // Unknown keys are filtered out and repeated ones collapse in the set, so either makes `gaps`
  // smaller than `missingFiles` and fails below. With five references, one gap and four entries
  // pass; the same gap listed twice gives a size of 1 against 2 and is refused.
  const gaps = new Set(missingFiles.filter((key) => byKey.has(key)));
  if (gaps.size < missingFiles.length || entries.length + gaps.size !== references.length) {
    throw new Error(
      'Portable archive manifest does not cover every retained source and artifact byte stream.',
    );
  }
  const seen = new Set<string>();
  // The count above doesn't prove coverage by itself. It does so together with this loop, which
  // holds each entry to a known record that is neither a gap nor named before.
  for (const entry of entries) {
    if (!isDescriptor(entry))
      throw new Error('Portable archive contains a malformed binary entry descriptor.');
    const key = recordKeyOf(entry);
    const reference = byKey.get(key);
    // For an unknown key `reference` is undefined, which never equals the field name that
    // `isDescriptor` has just checked. So this also refuses entries without a record, and
    // `reference` is certain to be set below.
    if (reference?.sourceUriField !== entry.sourceUriField || gaps.has(key)) {
      throw new Error('Portable archive binary manifest does not match its retained record reference.');
    }
    // A record may carry no digest of its own. Then the entry's digest is the only one that the
    // content is held to.
    const { declaredSha256 } = reference;
    if (declaredSha256 && bareSha256(declaredSha256) !== entry.sha256.toLowerCase()) {
      throw new Error(`Portable archive binary ${key} contradicts the SHA-256 retained on its record.`);
    }
    if (seen.has(key) || seen.has(entry.path)) {
      throw new Error('Portable archive contains a duplicate binary entry.');
    }
    // Paths must be distinct as well as keys, because the caller collects the contents by path and
    // compares their number with that of the files in the ZIP.
    seen.add(key).add(entry.path);
  }
}

/** An archive as its owner may bring it in: whole, undamaged, and theirs. Everything else fails with a sentence. */
export async function parseDevelopmentPortableZipArchive(
  bytes: Uint8Array,
  accountId: string,
  digest: Digest,
): Promise<PortableZipArchive> {
  if (bytes.length > MOST_ARCHIVE_BYTES) {
    throw new Error('Portable archive exceeds the 100 MB compressed limit.');
  }
  const files = filesIn(bytes);
  const [manifestFile, snapshotFile] = [files.get(MANIFEST_PATH), files.get(SNAPSHOT_PATH)];
  if (!manifestFile || !snapshotFile) {
    throw new Error('Portable archive is missing its manifest or snapshot.');
  }
  const stored = jsonIn(unpackedText(manifestFile, 'manifest').text, 'manifest');
  requireRules(MANIFEST, { manifest: stored, accountId });
  const manifest = stored as unknown as PortableZipManifest;

  const { bytes: snapshotBytes, text: snapshotText } = unpackedText(snapshotFile, 'snapshot');
  // The digest is taken of the unpacked bytes and not of the decoded text, and it is checked
  // before the JSON is parsed.
  if ((await digest(snapshotBytes)) !== manifest.snapshotSha256) {
    throw new Error('Portable archive snapshot SHA-256 check failed.');
  }
  const records = jsonIn(snapshotText, 'snapshot') as unknown as LoadDevelopmentSnapshot;
  const snapshot = normalizeDevelopmentArchiveSnapshot(records);
  validateDevelopmentArchiveSnapshot(snapshot, accountId, manifest.rifleProjectileProfileId);
  // The references come from the normalized snapshot, so this has to follow normalization and
  // validation.
  assertCovers(manifest, developmentPortableBinaryReferences(snapshot));

  const binaryFiles = new Map<string, Uint8Array>();
  let total = 0;
  for (const { path, byteLength, sha256 } of manifest.entries) {
    const file = files.get(path);
    if (!file) throw new Error(`Portable archive binary ${path} is missing.`);
    // The length is added before the file is unpacked, so the limit stops the work in time. Four
    // files of 25,000,000 bytes reach exactly 100,000,000 and pass; one more byte fails. The
    // manifest and the snapshot aren't counted in this sum.
    total += file.byteLength;
    if (total > MOST_UNPACKED_BYTES) {
      throw new Error('Portable archive expands beyond the 100 MB safety limit.');
    }
    // A file of another length than the manifest says isn't unpacked at all and fails with the
    // digest sentence. An empty file still gets its digest checked, since an empty byte array is
    // truthy.
    const content = file.byteLength === byteLength ? unpacked(file) : null;
    if (!content || (await digest(content)) !== sha256.toLowerCase()) {
      throw new Error(`Portable archive binary ${path} failed its SHA-256 check.`);
    }
    binaryFiles.set(path, content);
  }
  // The 2 are the manifest and the snapshot, which have no entries of their own.
  if (files.size !== binaryFiles.size + 2) {
    throw new Error('Portable archive contains an unmanifested file.');
  }
  return { bytes, manifest, snapshot, binaryFiles };
}

/**
 * Opening the ZIP doesn't unpack its entries, so damage can first show here. It gets the same
 * sentence as a ZIP that can't be opened.
 */
function unpacked(file: ArchiveEntry): Uint8Array {
  try {
    return file.bytes();
  } catch (cause) {
    throw new Error('Portable archive ZIP could not be reopened or failed CRC validation.', { cause });
  }
}

function unpackedText(file: ArchiveEntry, name: string): { bytes: Uint8Array; text: string } {
  // The first limit is 75,000,000 bytes, as one UTF-16 code unit takes at most three bytes in
  // UTF-8. It spares unpacking what is surely too long; the exact length is known only after
  // decoding and is checked next.
  const bytes = file.byteLength > MOST_SNAPSHOT_BYTES ? null : unpacked(file);
  const text = new TextDecoder().decode(bytes ?? undefined);
  if (!bytes || text.length > MOST_SNAPSHOT_LENGTH) {
    throw new Error(`Portable archive ${name} exceeds the 25 MB safety limit.`);
  }
  return { bytes, text };
}
