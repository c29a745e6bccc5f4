/*
 * Turns one workspace and the files its records point to into the bytes of a zip archive. The
 * records are cut out and written as canonical JSON, the files are read and checked one after the
 * other, and a manifest with the hashes of both goes in front. Files that can't be taken are
 * collected and thrown together as a `RetainedFilesError`; its record keys can be handed back as
 * `without` for a second try that leaves them out. The finished bytes must then pass the archive
 * reader before they are returned.
 */
import { archiveOf, type PackedFile, packFile } from '../../shared/write-archive';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type Instant, isoTime } from '../model/values/creation';
import { canonicalDevelopmentJson, developmentFingerprint } from '../model/values/fingerprint';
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
import { type Digest, parseDevelopmentPortableZipArchive } from './read-archive';
import {
  developmentPortableBinaryReferences,
  type PortableBinaryReference,
  safeArchiveName,
} from './retained-files';
import { archivedWorkspace } from './workspace-records';

interface LostFile {
  recordKey: string;
  fileName: string;
  reason: string;
}

/**
 * Limits the lines of the message, not the keys: with 7 lost files it names 5 and ends with "And 2
 * more.", while `recordKeys` holds all 7.
 */
const MOST_NAMED = 5;

/** Files that are gone, or aren't what their records say. An archive can be made without them, if the owner wants that. */
export class RetainedFilesError extends Error {
  readonly recordKeys: readonly string[];

  constructor(lost: readonly LostFile[]) {
    const named = lost.slice(0, MOST_NAMED).map(({ fileName, reason }) => `${fileName}: ${reason}`);
    const further = lost.length - named.length;
    super([...named, ...(further > 0 ? [`And ${further} more.`] : [])].join('\n'));
    this.recordKeys = lost.map(({ recordKey }) => recordKey);
  }
}

interface ArchiveRequest {
  snapshot: LoadDevelopmentSnapshot;
  accountId: string;
  rifleProjectileProfileId: string;
  exportedAt?: Instant;
  /**
   * May reject; the file then counts as lost and the others are still looked at.
   */
  readBytes(file: PortableBinaryReference): Promise<Uint8Array>;
  digest: Digest;
  /** Records whose files are lost. */
  without?: ReadonlySet<string>;
}

/** One workspace with all its files. It is read back before it counts as made. */
export async function createDevelopmentPortableZipArchive({
  snapshot: account,
  accountId,
  rifleProjectileProfileId,
  exportedAt,
  readBytes,
  digest,
  without = new Set(),
}: ArchiveRequest): Promise<PortableZipArchive> {
  const snapshot = archivedWorkspace(account, accountId, rifleProjectileProfileId);
  const snapshotText = canonicalDevelopmentJson(snapshot);
  // Measured in characters of the text, not in bytes, and before any file is read, so that a
  // workspace with too many records fails early.
  if (snapshotText.length > MOST_SNAPSHOT_LENGTH) {
    throw new Error('This workspace has more records than an archive can hold (25 MB).');
  }
  const references = developmentPortableBinaryReferences(snapshot);
  // The order of `[true, false]` decides which list is which. A key in `without` that fits no
  // reference has no effect and isn't reported as missing.
  const [missing, present] = [true, false].map((isMissing) =>
    references.filter((reference) => without.has(recordKeyOf(reference)) === isMissing),
  );
  const { entries, files } = await packed(present!, { readBytes, digest });

  // Taken once, so that the manifest and the zip entries bear the same time.
  const time = isoTime(exportedAt);
  const snapshotBytes = new TextEncoder().encode(snapshotText);
  // The fingerprint is made over this object and added afterwards, as it can't cover itself.
  // `missingFiles` is left out altogether when nothing is missing.
  const content: Omit<PortableZipManifest, 'manifestSha256'> = {
    format: 'quenlark-load-development-portable-zip',
    version: 2,
    exportedAt: time,
    accountId,
    rifleProjectileProfileId,
    snapshotPath: SNAPSHOT_PATH,
    snapshotSha256: await digest(snapshotBytes),
    entries,
    ...(missing!.length > 0 && { missingFiles: missing!.map(recordKeyOf) }),
  };
  const manifest = { ...content, manifestSha256: developmentFingerprint(content) };
  const bytes = archiveOf(
    [
      packFile(MANIFEST_PATH, canonicalDevelopmentJson(manifest)),
      packFile(SNAPSHOT_PATH, snapshotBytes),
      ...files,
    ],
    time,
  );
  if (bytes.length > MOST_ARCHIVE_BYTES) {
    throw new Error('The files of this workspace are larger than an archive can hold (100 MB).');
  }
  // The result isn't used; what counts is that a failed reading rejects here, before the bytes get
  // out.
  await parseDevelopmentPortableZipArchive(bytes, accountId, digest);
  return { bytes, manifest, snapshot };
}

type Reading = Pick<ArchiveRequest, 'readBytes' | 'digest'>;

/** The files as they lie in the archive, with their folders. Fails when some can't, and names all of those. */
async function packed(references: readonly PortableBinaryReference[], reading: Reading) {
  const entries: PortableBinaryEntry[] = [];
  const files: PackedFile[] = [];
  const folders = new Set<string>();
  const lost: LostFile[] = [];
  let total = 0;
  for (const reference of references) {
    const file = await packable(reference, reading);
    // A string is the reason for a loss. After the first loss the remaining files are still read
    // and checked, to name them all, but no longer packed, as the result will be thrown away.
    if (typeof file === 'string') {
      lost.push({ recordKey: recordKeyOf(reference), fileName: reference.fileName, reason: file });
    } else if (lost.length === 0) {
      const { entry, bytes } = file;
      total += bytes.length;
      if (total > MOST_UNPACKED_BYTES) {
        throw new Error('The files of this workspace are larger than an archive can hold (100 MB).');
      }
      entries.push(entry);
      // Outer folders come before inner ones, and each is written once: a second file under
      // "evidence/" adds just its own inner folder.
      for (const folder of foldersOf(entry.path)) {
        if (!folders.has(folder)) files.push(packFile(folder, ''));
        folders.add(folder);
      }
      files.push(packFile(entry.path, bytes));
    }
  }
  if (lost.length > 0) throw new RetainedFilesError(lost);
  return { entries, files };
}

/** A file with its line in the manifest; the reason when it can't go into an archive. */
async function packable(
  reference: PortableBinaryReference,
  { readBytes, digest }: Reading,
): Promise<{ entry: PortableBinaryEntry; bytes: Uint8Array } | string> {
  // The `uri` holds on one phone alone, so it and the declared hash are kept out of the manifest
  // entry.
  const { uri: _, declaredSha256, ...named } = reference;
  const bytes = await readBytes(reference).catch(() => null);
  if (!bytes) return 'this file can’t be read.';
  if (bytes.length > MOST_FILE_BYTES) return 'this file is larger than an archive takes (25 MB).';
  const sha256 = await digest(bytes);
  // A record that states no hash has nothing to compare with; its file is taken as read, and the
  // manifest gets the computed hash.
  if (declaredSha256 && bareSha256(declaredSha256) !== sha256) {
    return 'this file is no longer the one that its record describes.';
  }
  // The id is cleaned as well, since a slash in it would add a folder: "a/b" becomes "a-b". The
  // file name was cleaned when the reference was made.
  const path = `${named.recordType}/${safeArchiveName(named.recordId)}/${named.fileName}`;
  return { entry: { ...named, path, byteLength: bytes.length, sha256 }, bytes };
}

/** "evidence/", "evidence/1/". */
const foldersOf = (path: string): string[] =>
  path
    .split('/')
    .slice(0, -1)
    .map((_, i, names) => `${names.slice(0, i + 1).join('/')}/`);
