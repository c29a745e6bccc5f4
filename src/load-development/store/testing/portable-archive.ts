/*
 * Stands in for both ends of a restore: an archive put together from a snapshot without any
 * zipping, and a folder that keeps addresses in place of bytes. The manifest lists two files, and
 * stage takes entries of that same type and gives a new address for each record.
 */
import type { PortableBinaryEntry, PortableZipArchive } from '../../archive/portable-archive';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { FILE_HASH } from './whole-workspace';

const file = (entry: Pick<PortableBinaryEntry, 'recordType' | 'recordId' | 'sourceUriField'>) => ({
  ...entry,
  path: `${entry.recordType}/${entry.recordId}/file`,
  fileName: 'file',
  mediaType: 'application/octet-stream',
  byteLength: 1,
  sha256: FILE_HASH.toLowerCase(),
});

/** The workspace as another phone archived it, with its photo and its printed plan. */
export function archiveOf(snapshot: LoadDevelopmentSnapshot): PortableZipArchive {
  const [profile] = snapshot.profiles;
  // Found by its kind, because wholeWorkspace puts the raw observations before the photo. A
  // snapshot without a profile, a photo or an artifact makes the reads below throw.
  const photo = snapshot.evidence.find(({ kind }) => kind === 'target_photo');
  const [printed] = snapshot.artifacts;
  return {
    bytes: new Uint8Array(),
    snapshot,
    manifest: {
      format: 'quenlark-load-development-portable-zip',
      version: 2,
      exportedAt: '2026-07-01T00:00:00.000Z',
      accountId: profile!.accountId,
      rifleProjectileProfileId: profile!.id,
      snapshotPath: 'snapshot.json',
      snapshotSha256: '',
      manifestSha256: '',
      entries: [
        file({ recordType: 'artifact', recordId: printed!.id, sourceUriField: 'uri' }),
        file({ recordType: 'evidence', recordId: photo!.id, sourceUriField: 'durableOriginalUri' }),
      ],
    },
  };
}

/** Writes an archive's files to a folder that only remembers their names. */
export function createRestoreFolder() {
  const files = new Set<string>();
  return {
    files,
    async stage(_: unknown, { binaryWrites }: { binaryWrites: readonly PortableBinaryEntry[] }) {
      const uris = binaryWrites.map(({ recordType, recordId }) => [
        `${recordType}:${recordId}`,
        `file:///restored/${recordId}`,
      ]);
      // Kept for this call alone, so that its rollback leaves the addresses that other calls added
      // for other records.
      const written = uris.map(([, uri]) => uri!);
      for (const uri of written) files.add(uri);
      return {
        uriByRecordKey: Object.fromEntries(uris),
        async rollback() {
          for (const uri of written) files.delete(uri);
        },
      };
    },
  };
}
