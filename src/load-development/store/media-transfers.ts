/*
 * Keeps the queue of files that evidence and artifact records still owe the server, as rows of
 * ld_media_transfers. A record first becomes a queue entry through evidenceFile or artifactFile,
 * queueMediaTransfer stores that entry, and the sender reads the list and marks how each file
 * went. BACK_FILLS does the same work in SQL for rows that already stand in the record tables, so
 * its rules for hash, type and address have to stay in step with the two functions. The account is
 * taken from the handle or the row, not from the caller's file.
 */
import { textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import type { EvidenceEnvelope } from '../model/evidence-types';
import type { StoreHandle } from './handle';
import type { DevelopmentArtifact } from './record-types';

/**
 * Stored as it stands in record_type. Together with the record's id it is how markMediaTransferIn
 * finds a row, and BACK_FILLS writes the same two words.
 */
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
  /**
   * Only 'uploaded' takes a file off the pending list; 'pending' and 'too_large' both stay on it.
   */
  state: 'pending' | 'uploaded' | 'too_large';
  lastError: string | null;
}

/**
 * The members left out are not the caller's to choose here: the account comes from the
 * transaction, the state is a separate argument, and a new row starts without an error.
 */
type QueuedFile = Omit<LoadDevelopmentMediaTransfer, 'accountId' | 'state' | 'lastError'>;

const UNKNOWN_TYPE = 'application/octet-stream';

/**
 * Endings are in small letters because artifactFile lowers the file name before it compares.
 */
const MIME_TYPES: [ending: string, mimeType: string][] = [
  ['.pdf', 'application/pdf'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.png', 'image/png'],
];

/**
 * Capitals pass too, so whoever stores the hash must lower it first. 63 digits, or one letter past
 * f, make it false.
 */
export const isContentHash = (text: string): boolean => /^[0-9a-f]{64}$/i.test(text);

/** Nothing is queued for a record without a file. A record's file never changes, but it may be moved. */
export async function queueMediaTransfer(
  transaction: StoreHandle,
  file: QueuedFile,
  time: string,
  state: LoadDevelopmentMediaTransfer['state'] = 'pending',
): Promise<void> {
  // Returns quietly instead of throwing, so a record with a blank address or an unusable hash can
  // be saved like any other.
  if (!file.localUri.trim() || !isContentHash(file.contentHash)) return;
  // On a conflict with a stored row, the same hash means that the file has moved: address and type
  // are replaced. An uploaded row stays uploaded, while any other goes back to 'pending' without
  // its error, whatever state was passed in. Another hash fails the WHERE and leaves the row as it
  // was. created_at is not updated, so the file keeps its place in the list.
  await transaction.run(
    `INSERT INTO ld_media_transfers (
      account_id, profile_id, record_type, record_id, content_hash, mime_type, local_uri,
      state, last_error, created_at, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, NULL, ?, ?)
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
      state,
      time,
      time,
    ],
  );
}

/** The files that are still to go, the oldest first. One that was too large is tried again each time. */
export async function listPendingMediaTransfers(
  handle: StoreHandle,
): Promise<LoadDevelopmentMediaTransfer[]> {
  // rowid settles the order of files queued with the same created_at.
  const rows = await handle.all(
    `SELECT * FROM ld_media_transfers WHERE account_id = ? AND state IN ('pending', 'too_large')
      ORDER BY created_at, rowid`,
    [handle.accountId],
  );
  return rows.map((row) => ({
    accountId: String(row.account_id),
    profileId: String(row.profile_id),
    recordType: row.record_type as MediaRecordType,
    recordId: String(row.record_id),
    contentHash: String(row.content_hash),
    mimeType: String(row.mime_type),
    localUri: String(row.local_uri),
    state: row.state as LoadDevelopmentMediaTransfer['state'],
    lastError: row.last_error as string | null,
  }));
}

/**
 * Longer texts keep their first 1000 characters.
 */
const LONGEST_ERROR = 1000;

export async function markMediaTransferIn(
  transaction: StoreHandle,
  recordType: MediaRecordType,
  recordId: string,
  state: LoadDevelopmentMediaTransfer['state'],
  error = '',
): Promise<void> {
  // An empty error is stored as NULL, so marking a file without one also clears what an earlier
  // try left. If the record has no row, nothing changes and nothing is thrown.
  await transaction.run(
    `UPDATE ld_media_transfers SET state = ?, last_error = ?, updated_at = ?
      WHERE account_id = ? AND record_type = ? AND record_id = ?`,
    [state, error.slice(0, LONGEST_ERROR) || null, nowIso(), transaction.accountId, recordType, recordId],
  );
}

export function evidenceFile(evidence: EvidenceEnvelope): QueuedFile {
  const { durableOriginalUri, sourceUri, mimeType } = evidence.payload;
  // The durable original wins over the source address. When neither gives an address the entry is
  // still returned, and queueMediaTransfer drops it.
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
  // Without a known ending, find gives undefined and the empty list leaves knownType undefined.
  // "Plan.PDF" gives application/pdf, but a type in the artifact's metadata goes before it, and
  // UNKNOWN_TYPE comes last.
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

/** Queue the files of records that a restore stored, but for those that only the server has. */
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
    )
    WHERE length(hash) = 64 AND trim(uri) <> ''`,
}));
