import type { Files } from '../../platform/files';
import type { MediaRecordType } from '../kinds/record-files';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { createDevelopmentId } from '../model/values/ids';

/** A file that came with an archive, and the record that it belongs to. */
export interface PortableBinaryEntry {
  recordType: MediaRecordType;
  recordId: string;
  /** Where it lies in the archive. */
  path: string;
  fileName: string;
  mediaType: string;
  /** The member of the record that says where the file lies on the phone. */
  sourceUriField: 'durableOriginalUri' | 'sourceUri' | 'uri';
  byteLength: number;
  sha256: string;
}

export interface PortableZipManifest {
  format: 'quenlark-load-development-portable-zip';
  version: 2;
  exportedAt: string;
  accountId: string;
  rifleProjectileProfileId: string;
  snapshotPath: 'snapshot.json';
  snapshotSha256: string;
  entries: readonly PortableBinaryEntry[];
  /** Records whose files were lost before: the owner let the archive be made without them. */
  missingFiles?: readonly string[];
  manifestSha256: string;
}

/** One workspace with all its files, to be carried from phone to phone. */
export interface PortableZipArchive {
  bytes: Uint8Array;
  manifest: PortableZipManifest;
  snapshot: LoadDevelopmentSnapshot;
  /** By their paths, once the archive was read back. */
  binaryFiles?: ReadonlyMap<string, Uint8Array>;
}

/** Names the record of a file. */
export const recordKeyOf = ({ recordType, recordId }: Pick<PortableBinaryEntry, 'recordType' | 'recordId'>) =>
  `${recordType}:${recordId}`;

/** Digests are written in two ways, which mean the same. */
export const bareSha256 = (hash: string): string => hash.toLowerCase().replace(/^sha256:/, '');

/** Each archive is kept in a folder of its own: what was recorded of earlier ones stays as it was. */
export const newArchiveFolder = ({ documents }: Pick<Files, 'documents'>): string =>
  `${documents}load-development-archives/${createDevelopmentId('archive')}/`;
