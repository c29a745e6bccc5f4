import { textOf } from '../../shared/stored-values';
import type { EvidenceEnvelope } from '../model/evidence-types';
import type { StoreHandle } from './handle';
import type { DevelopmentArtifact } from './record-types';

export type MediaRecordType = 'evidence' | 'artifact';

/** A file that the server is still to get. */
export interface LoadDevelopmentMediaTransfer {
  accountId: string;
  profileId: string;
  recordType: MediaRecordType;
  recordId: string;
  /** SHA-256, in small letters once it is stored. */
  contentHash: string;
  mimeType: string;
  localUri: string;
  state: 'pending' | 'uploaded' | 'too_large';
  lastError: string | null;
}

type QueuedFile = Omit<LoadDevelopmentMediaTransfer, 'accountId' | 'state' | 'lastError'>;

const UNKNOWN_TYPE = 'application/octet-stream';

const MIME_TYPES: [ending: string, mimeType: string][] = [
  ['.pdf', 'application/pdf'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.png', 'image/png'],
];

/** Nothing is queued for a record without a file. A record's file never changes, but it may be moved. */
export async function queueMediaTransfer(
  transaction: StoreHandle,
  file: QueuedFile,
  time: string,
): Promise<void> {
  if (!file.localUri.trim() || !/^[0-9a-f]{64}$/i.test(file.contentHash)) return;
  await transaction.run(
    `INSERT INTO ld_media_transfers (
      account_id, profile_id, record_type, record_id, content_hash, mime_type, local_uri,
      state, last_error, created_at, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, 'pending', NULL, ?, ?)
    ON CONFLICT DO UPDATE SET
      local_uri = excluded.local_uri,
      mime_type = excluded.mime_type,
      updated_at = excluded.updated_at,
      state = iif(state = 'uploaded', state, 'pending'),
      last_error = iif(state = 'uploaded', last_error, NULL)
    WHERE content_hash = excluded.content_hash`,
    [
      transaction.accountId,
      file.profileId,
      file.recordType,
      file.recordId,
      file.contentHash.toLowerCase(),
      file.mimeType,
      file.localUri,
      time,
      time,
    ],
  );
}

export function evidenceFile(evidence: EvidenceEnvelope): QueuedFile {
  const { durableOriginalUri, sourceUri, mimeType } = evidence.payload;
  return {
    profileId: evidence.rifleProjectileProfileId,
    recordType: 'evidence',
    recordId: evidence.id,
    contentHash: textOf(evidence.sourceFingerprint),
    mimeType: textOf(mimeType) || UNKNOWN_TYPE,
    localUri: (textOf(durableOriginalUri) || textOf(sourceUri)).trim(),
  };
}

export function artifactFile(artifact: DevelopmentArtifact): QueuedFile {
  const fileName = artifact.fileName.toLowerCase();
  const [, knownType] = MIME_TYPES.find(([ending]) => fileName.endsWith(ending)) ?? [];
  return {
    profileId: artifact.rifleProjectileProfileId,
    recordType: 'artifact',
    recordId: artifact.id,
    contentHash: artifact.sha256,
    mimeType: textOf(artifact.metadata.canonicalMimeType) || knownType || UNKNOWN_TYPE,
    localUri: artifact.uri,
  };
}

/** Nothing where the row's text can't be read. */
const member = (path: string) =>
  `json_extract(iif(json_valid(payload_json), payload_json, NULL), '$.${path}')`;

/**
 * Queue the files of records that were stored without their commands, as a restore does. Left out is what the server
 * has already: files that were fetched from it, and those that never were on this phone.
 */
export const BACK_FILLS = [
  {
    table: 'ld_artifacts',
    recordType: 'artifact',
    hash: member('sha256'),
    mimeType: member('metadata.canonicalMimeType'),
    uri: `iif(${member('metadata.canonicalMetadataOnly')}, NULL, ${member('uri')})`,
  },
  {
    table: 'ld_evidence',
    recordType: 'evidence',
    hash: 'source_fingerprint',
    mimeType: member('payload.mimeType'),
    uri: `coalesce(nullif(${member('payload.durableOriginalUri')}, ''), ${member('payload.sourceUri')})`,
  },
].map(({ table, recordType, hash, mimeType, uri }) => ({
  table,
  sql: `INSERT OR IGNORE INTO ld_media_transfers (
      account_id, profile_id, record_type, record_id, content_hash, mime_type, local_uri,
      state, last_error, created_at, updated_at
    )
    SELECT account_id, profile_id, '${recordType}', id, lower(hash), coalesce(nullif(mime_type, ''), '${UNKNOWN_TYPE}'),
      uri, 'pending', NULL, created_at, created_at
    FROM (
      SELECT account_id, profile_id, id, created_at,
        ${hash} AS hash, ${mimeType} AS mime_type, ${uri} AS uri
      FROM ${table} WHERE rowid > ?
    ) AS record
    WHERE length(hash) = 64 AND trim(uri) <> '' AND NOT EXISTS (
      SELECT 1 FROM ld_media_locations AS location
      WHERE location.account_id = record.account_id
        AND location.record_type = '${recordType}' AND location.record_id = record.id
    )`,
}));
