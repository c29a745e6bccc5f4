import { nowIso } from '../../../shared/times';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { type FileOfRecord, type MediaRecordType, UNKNOWN_TYPE } from '../../kinds/record-files';
import type { StoreHandle } from '../tables/handle';

/** A file that the server is still to get. Its hash is in small letters once it is stored. */
export interface LoadDevelopmentMediaTransfer extends FileOfRecord {
  accountId: string;
  state: 'pending' | 'uploaded' | 'too_large';
  lastError: string | null;
}

export const isContentHash = (text: string): boolean => /^[0-9a-f]{64}$/i.test(text);

/** Nothing is queued for a record without a file. A record's file never changes, but it may be moved. */
export async function queueMediaTransfer(
  transaction: StoreHandle,
  file: FileOfRecord,
  time: string,
  state: LoadDevelopmentMediaTransfer['state'] = 'pending',
): Promise<void> {
  if (!file.localUri.trim() || !isContentHash(file.contentHash)) return;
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

const LONGEST_ERROR = 1000;

export async function markMediaTransferIn(
  transaction: StoreHandle,
  recordType: MediaRecordType,
  recordId: string,
  state: LoadDevelopmentMediaTransfer['state'],
  error = '',
): Promise<void> {
  await transaction.run(
    `UPDATE ld_media_transfers SET state = ?, last_error = ?, updated_at = ?
      WHERE account_id = ? AND record_type = ? AND record_id = ?`,
    [state, error.slice(0, LONGEST_ERROR) || null, nowIso(), transaction.accountId, recordType, recordId],
  );
}

/** Nothing where the row's text can't be read. */
const member = (path: string) =>
  `json_extract(iif(json_valid(payload_json), payload_json, NULL), '$.${path}')`;

/** Queue the files of records that a restore stored, but for those that came from the server or are only there. */
export const BACK_FILLS = COLLECTIONS.flatMap((name) => {
  const { table, columns, file } = RECORD_KINDS[name];
  if (!file) return [];
  const hashColumn = Object.entries(columns).find(([, path]) => path === file.hash)?.[0];
  const places = file.places.map((path) => `nullif(${member(path)}, '')`);
  const sql = `INSERT OR IGNORE INTO ld_media_transfers (
      account_id, profile_id, record_type, record_id, content_hash, mime_type, local_uri,
      state, last_error, created_at, updated_at
    )
    SELECT account_id, profile_id, '${file.recordType}', id, lower(hash), coalesce(nullif(mime_type, ''), '${UNKNOWN_TYPE}'),
      uri, 'pending', NULL, created_at, created_at
    FROM (
      SELECT account_id, profile_id, id, created_at, ${hashColumn ?? member(file.hash)} AS hash,
        ${member(file.mimeType)} AS mime_type, coalesce(${places.join(', ')}, NULL) AS uri
      FROM ${table} WHERE rowid > ? AND rowid <= ? AND (account_id, id) NOT IN (
        SELECT account_id, record_id FROM ld_media_locations WHERE record_type = '${file.recordType}'
      )${file.isElsewhere ? ` AND NOT coalesce(${member(file.isElsewhere)}, FALSE)` : ''}
    )
    WHERE length(hash) = 64 AND trim(uri) <> ''`;
  return [{ table, sql }];
});
