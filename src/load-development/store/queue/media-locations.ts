/*
 * Remembers one local copy for each account, record type and record, and gives its place back only
 * to a caller who names the same content hash. Saving and finding both put the hash in small
 * letters, so the case in which it is passed doesn't matter.
 */
import { nowIso } from '../../../shared/times';
import type { MediaRecordType } from '../../kinds/record-files';
import type { StoreHandle } from '../tables/handle';
import { isContentHash } from './media-transfers';

/** Where a checked copy of a record's file lies on this phone. */
export interface LoadDevelopmentMediaLocation {
  accountId: string;
  recordType: MediaRecordType;
  recordId: string;
  contentHash: string;
  localUri: string;
  verifiedAt?: string;
}

/** A copy may move, but another file never takes its place. */
export async function saveMediaLocationIn(
  transaction: StoreHandle,
  { accountId, recordType, recordId, contentHash, localUri, verifiedAt }: LoadDevelopmentMediaLocation,
): Promise<void> {
  if (accountId !== transaction.accountId || !localUri.trim() || !isContentHash(contentHash)) {
    throw new Error('A media location must match the authenticated owner, local URI, and immutable SHA-256.');
  }
  // On a conflict the last WHERE lets the update through only if the hashes agree. With another
  // hash the statement succeeds without changing the row, so the caller isn't told.
  await transaction.run(
    `INSERT INTO ld_media_locations (account_id, record_type, record_id, content_hash, local_uri, verified_at)
      VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (account_id, record_type, record_id) DO UPDATE SET
        local_uri = excluded.local_uri, verified_at = excluded.verified_at
      WHERE content_hash = excluded.content_hash`,
    [accountId, recordType, recordId, contentHash.toLowerCase(), localUri, verifiedAt ?? nowIso()],
  );
}

export async function findMediaLocation(
  handle: StoreHandle,
  recordType: MediaRecordType,
  recordId: string,
  contentHash: string,
): Promise<string | null> {
  // The account comes from the handle, so a copy saved under another account isn't found.
  const row = await handle.first(
    `SELECT local_uri FROM ld_media_locations
      WHERE account_id = ? AND record_type = ? AND record_id = ? AND content_hash = ?`,
    [handle.accountId, recordType, recordId, contentHash.toLowerCase()],
  );
  return row && String(row.local_uri);
}
