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

/** A file that is gone, or isn't what its record says. The archive can be made without it, if the owner wants that. */
export class RetainedFileError extends Error {
  constructor(
    readonly recordKey: string,
    readonly fileName: string,
    reason: string,
    cause?: unknown,
  ) {
    super(`${fileName}: ${reason}`, { cause });
  }
}

interface ArchiveRequest {
  snapshot: LoadDevelopmentSnapshot;
  accountId: string;
  rifleProjectileProfileId: string;
  exportedAt?: Instant;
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
  if (snapshotText.length > MOST_SNAPSHOT_LENGTH) {
    throw new Error('This workspace has more records than an archive can hold (25 MB).');
  }
  const references = developmentPortableBinaryReferences(snapshot);
  const [missing, present] = [true, false].map((isMissing) =>
    references.filter((reference) => without.has(recordKeyOf(reference)) === isMissing),
  );
  const entries: PortableBinaryEntry[] = [];
  const files: PackedFile[] = [];
  const folders = new Set<string>();
  let total = 0;
  for (const reference of present!) {
    const bytes = await readBytes(reference).catch((cause) => {
      throw new RetainedFileError(
        recordKeyOf(reference),
        reference.fileName,
        'this file can’t be read.',
        cause,
      );
    });
    total += bytes.length;
    if (total > MOST_UNPACKED_BYTES) {
      throw new Error('The files of this workspace are larger than an archive can hold (100 MB).');
    }
    const entry = entryOf(reference, bytes, await digest(bytes));
    entries.push(entry);
    for (const folder of foldersOf(entry.path)) {
      if (!folders.has(folder)) files.push(packFile(folder, ''));
      folders.add(folder);
    }
    files.push(packFile(entry.path, bytes));
  }

  const time = isoTime(exportedAt);
  const snapshotBytes = new TextEncoder().encode(snapshotText);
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
  await parseDevelopmentPortableZipArchive(bytes, accountId, digest);
  return { bytes, manifest, snapshot };
}

function entryOf(
  { uri: _, declaredSha256, ...named }: PortableBinaryReference,
  bytes: Uint8Array,
  sha256: string,
): PortableBinaryEntry {
  const refuse = (reason: string) => new RetainedFileError(recordKeyOf(named), named.fileName, reason);
  if (bytes.length > MOST_FILE_BYTES) throw refuse('this file is larger than an archive takes (25 MB).');
  if (declaredSha256 && bareSha256(declaredSha256) !== sha256) {
    throw refuse('this file is no longer the one that its record describes.');
  }
  const path = `${named.recordType}/${safeArchiveName(named.recordId)}/${named.fileName}`;
  return { ...named, path, byteLength: bytes.length, sha256 };
}

/** "evidence/", "evidence/1/". */
const foldersOf = (path: string): string[] =>
  path
    .split('/')
    .slice(0, -1)
    .map((_, i, names) => `${names.slice(0, i + 1).join('/')}/`);
