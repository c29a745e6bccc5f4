/*
 * Takes files from phones as Base64 in JSON and gives them back the same way. Both routes first
 * find out through fileNamed which record of which account is meant. An upload is decoded,
 * measured and hashed before it is stored, and a download reads the row that was stored last for
 * the record. The profile only decides on access: it isn't part of a stored row.
 */
import { createHash } from 'node:crypto';
import { type Context, Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { plainValue } from '../json-members';
import { givenText, MEGABYTE, Refusal, readMembers } from '../requests';
import { openCabinets } from './cabinets';
import { givenId } from './given';

/**
 * Base64 makes four characters of three bytes, so a file of 8,388,608 bytes becomes 11,184,812
 * characters. The limit for the body must stay above that.
 */
const LARGEST_FILE_BYTES = 8 * 1024 * 1024;
/** Such a file in Base64, and what is said beside it. */
const LONGEST_BODY_BYTES = 12 * MEGABYTE;
const TOO_LARGE = 'The server keeps files of up to 8 MiB.';

/**
 * The content hash is part of the key, so a changed file gets a row beside the older one, while
 * the same file sent again meets its own row.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS development_media (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  record_type TEXT NOT NULL,
  record_id TEXT NOT NULL,
  content_hash TEXT NOT NULL,
  mime_type TEXT NOT NULL,
  content BLOB NOT NULL,
  PRIMARY KEY (account_id, record_type, record_id, content_hash)
)`;

/**
 * A type other than these two doesn't match the route at all, so the type needs no further check
 * below.
 */
const PATH = '/load-development/profiles/:profile/media/:type{evidence|artifact}/:record/content';

/** The photos and documents behind the records, so that every phone of the owner has them. */
export const mediaRoutes: ApiRoutes = (parts) => {
  const { database, hasRoomForFiles } = parts;
  database.exec(TABLE);
  const cabinetsOf = openCabinets(parts);

  // Refuses a malformed ID with 400 and a profile that the account doesn't have with 404, before
  // the table of files is touched.
  function fileNamed({ req, get }: Context<ApiEnv>) {
    const accountId = get('account').id;
    const profileId = givenId(req.param('profile'), 'Profile ID');
    if (!cabinetsOf(accountId).hasProfile(profileId))
      throw new Refusal(404, 'You have no such workspace on this server.');
    const recordType = String(req.param('type'));
    return { accountId, profileId, recordType, recordId: givenId(req.param('record'), 'Record ID') };
  }

  return new Hono<ApiEnv>()
    .post(PATH, async (context) => {
      // Asked before the body is read, so that a full disk doesn't cost the phone's upload any
      // work here.
      if (!hasRoomForFiles()) {
        throw new Refusal(
          507,
          'The disk of the server is nearly full, so it takes records, but no more photos and files. Its owner must make room on it.',
        );
      }
      const members = await readMembers(
        context,
        ['contentHash', 'mimeType', 'byteSize', 'contentBase64'],
        LONGEST_BODY_BYTES,
        TOO_LARGE,
      );
      const { accountId, recordType, recordId } = fileNamed(context);
      // Buffer.from skips characters that aren't Base64 instead of throwing. Damaged text
      // therefore shows up only as a wrong length or hash further down.
      const content = Buffer.from(givenText(plainValue(members.contentBase64)), 'base64');
      if (content.length > LARGEST_FILE_BYTES) throw new Refusal(413, TOO_LARGE);
      const contentHash = createHash('sha256').update(content).digest('hex');
      // The digest is in lowercase hex, and both the hash and the size must agree with what the
      // phone said.
      const isWhole =
        plainValue(members.contentHash) === contentHash && plainValue(members.byteSize) === content.length;
      if (!isWhole) throw new Refusal(422, 'The file has arrived damaged. Send it again.');
      // A repeated upload is ignored rather than refused, and the first row keeps its MIME type.
      database.run(
        `INSERT OR IGNORE INTO development_media
         (account_id, record_type, record_id, content_hash, mime_type, content) VALUES (?, ?, ?, ?, ?, ?)`,
        [
          accountId,
          recordType,
          recordId,
          contentHash,
          givenText(plainValue(members.mimeType)) || 'application/octet-stream',
          // Beside the screens' tests the engine takes a Buffer for no bytes.
          new Uint8Array(content),
        ],
      );
      return context.json({ contentHash, byteSize: content.length });
    })

    .get(PATH, (context) => {
      const { accountId, profileId, recordType, recordId } = fileNamed(context);
      // The greatest length is named because the true one isn't known until the row, with its
      // whole content, has been read.
      context.get('makeRoom')?.(LONGEST_BODY_BYTES);
      // A record can have several rows with different hashes; the highest rowid is the one
      // inserted last.
      const row = database.first(
        `SELECT content_hash, mime_type, content FROM development_media
         WHERE account_id = ? AND record_type = ? AND record_id = ? ORDER BY rowid DESC LIMIT 1`,
        [accountId, recordType, recordId],
      );
      if (!row) {
        throw new Refusal(404, 'No phone has sent this file yet.', { code: 'media_unknown' });
      }
      const content = Buffer.from(row.content as Uint8Array);
      return context.json({
        profileId,
        recordType,
        recordId,
        contentHash: row.content_hash,
        mimeType: row.mime_type,
        byteSize: content.length,
        contentBase64: content.toString('base64'),
      });
    });
};
