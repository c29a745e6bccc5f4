/*
 * Serves a legal notice from a file and records which account accepted which wording of it.
 * Setting up the routes reads the notice once and creates the table; after that both handlers ask
 * one shared closure, which reads the file again on each request. The GET tells whether the
 * account has accepted the present version and text, and the POST stores an acceptance only for
 * exactly that pair. Both fetch the stored row through one helper, so their acknowledgements have
 * the same shape.
 */
import { readFileSync } from 'node:fs';
import { Hono } from 'hono';
import { deriveLoadDevelopmentOwnerId } from '../src/account/development-session/owner-id';
import { errorText } from '../src/shared/error-text';
import { sha256Text } from '../src/shared/sha256';
import { membersOf, textOf } from '../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from './api';
import { openDevelopmentSessions } from './load-development/sessions';
import { Refusal, readRecord } from './requests';

const CAPABILITY = 'beta-legal-access-v1';

/**
 * The digest is part of the key, so a text that changes under an unchanged version asks for a new
 * acceptance, while the older one stays on record.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS acknowledgements (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  notice_version TEXT NOT NULL,
  text_digest TEXT NOT NULL,
  accepted_at TEXT NOT NULL,
  PRIMARY KEY (account_id, notice_version, text_digest)
)`;

/** JSON with `version`, `title` and `bodyText`. */
function readNotice(file: string) {
  try {
    const notice = membersOf(JSON.parse(readFileSync(file, 'utf8')));
    const [version, title, bodyText] = [notice.version, notice.title, notice.bodyText].map((member) =>
      textOf(member).trim(),
    );
    // The digest is taken after trimming, so blanks added around the text don't ask anybody to
    // accept again. An empty member falls through to the same error as a broken file.
    if (version && title && bodyText) return { version, title, bodyText, textSha256: sha256Text(bodyText) };
  } catch {}
  throw new Error(
    `${file} can’t be read as a notice. It must hold a JSON object with a version, a title and a bodyText.`,
  );
}

/**
 * Gives the notice as it stands: the owner may change it at any time. While its file can't be read, the last one counts,
 * or nobody could open the app.
 */
function openNotice(file: string | undefined) {
  if (!file) return () => null;
  // This first reading is outside the try: an unreadable file throws here, as there is no earlier
  // notice to fall back on.
  let notice = readNotice(file);
  return () => {
    try {
      notice = readNotice(file);
    } catch (error) {
      console.warn(errorText(error, ''));
    }
    return notice;
  };
}

/** What every account must have accepted before an app that asks for it opens. */
export const noticeRoutes: ApiRoutes = (parts) => {
  const { database, now, noticeFile } = parts;
  const currentNotice = openNotice(noticeFile);
  database.exec(TABLE);

  function acknowledgementOf(accountId: string, version: string, textSha256: string) {
    const row = database.first(
      'SELECT accepted_at FROM acknowledgements WHERE account_id = ? AND notice_version = ? AND text_digest = ?',
      [accountId, version, textSha256],
    );
    if (!row) return null;
    const owner = deriveLoadDevelopmentOwnerId(accountId);
    return { accountId: owner, noticeVersion: version, textSha256, acceptedAt: row.accepted_at };
  }

  return new Hono<ApiEnv>()
    .use('/legal-access/*', openDevelopmentSessions(parts).only)

    .get('/legal-access/current', (context) => {
      const notice = currentNotice();
      if (!notice) {
        const nothing = { state: 'not_required', notice: null, acknowledgement: null };
        return context.json({ capability: CAPABILITY, enabled: false, ...nothing });
      }
      const { id } = context.get('account');
      const acknowledgement = acknowledgementOf(id, notice.version, notice.textSha256);
      return context.json({
        capability: CAPABILITY,
        enabled: true,
        state: acknowledgement ? 'accepted' : 'required',
        notice: { kind: 'beta_copyright_ip_acknowledgement', ...notice },
        acknowledgement,
      });
    })

    .post('/legal-access/acknowledgements', async (context) => {
      const { accepted, noticeVersion, textSha256 } = await readRecord(context);
      const notice = currentNotice();
      // Without a notice, a request that leaves out both members compares undefined with undefined
      // and counts as current, so the test below needs its own check for null.
      const isCurrent = notice?.version === noticeVersion && notice?.textSha256 === textSha256;
      if (!notice || accepted !== true || !isCurrent) {
        throw new Refusal(409, 'The notice has changed meanwhile. Read the new one first.');
      }
      const { id } = context.get('account');
      // Accepting twice meets the primary key and is ignored, so the row read back below still
      // carries the first time.
      database.run('INSERT OR IGNORE INTO acknowledgements VALUES (?, ?, ?, ?)', [
        id,
        notice.version,
        notice.textSha256,
        new Date(now()).toISOString(),
      ]);
      const acknowledgement = acknowledgementOf(id, notice.version, notice.textSha256);
      return context.json({ capability: CAPABILITY, state: 'accepted', acknowledgement });
    });
};
