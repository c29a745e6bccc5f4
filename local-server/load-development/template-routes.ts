/*
 * Lets the accounts of one server offer templates to each other, list, install and report them,
 * and take them back. Publishing reads the template from the command that the author's phone has
 * committed, not from the request, and freezes it as JSON text in a row. Listing sends those texts
 * on, while installing and reporting first ask whether the row is still on offer. The LISTED
 * condition decides that everywhere, so a withdrawn, reported or overlong row drops out of the
 * list, of installs and of the author's share at once.
 */
import { Hono } from 'hono';
import {
  iso,
  optionalText,
  positiveInteger,
  record,
  text,
} from '../../src/load-development/commands/field-checks';
import { NAME_LENGTH, TEXT_LENGTH } from '../../src/load-development/model/values/field-rules';
import { isDevelopmentUuid, stableDevelopmentUuid } from '../../src/load-development/model/values/ids';
import { membersOf, numberOr, type Stored } from '../../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal, readRecord } from '../requests';
import { openCommandLogs } from './command-log';
import { given, givenId } from './given';
import { sendJson } from './json-texts';

/**
 * The listing is the JSON text that phones get, without the publication's id, which is added on
 * the way out. Withdrawing keeps the row, so the same version can come back under the same id.
 */
const TABLE = `CREATE TABLE IF NOT EXISTS development_publications (
  id TEXT PRIMARY KEY,
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  listing TEXT NOT NULL,
  is_withdrawn INTEGER NOT NULL DEFAULT 0,
  report TEXT
)`;
/** A hundred steps. Everybody is sent the whole list, whoever published something in it. */
const LONGEST_STRUCTURE = 100_000;

/** Some thirty templates of ordinary length. */
const MOST_OF_ONE = 3 * LONGEST_STRUCTURE;

/** Nobody looks templates over here: the owner of the server has invited all who see them, and one report is enough. */
const LISTED = `is_withdrawn = 0 AND report IS NULL AND length(listing) < ${2 * LONGEST_STRUCTURE}`;

function templateId(value: unknown, label: string): string {
  if (isDevelopmentUuid(value)) return String(value);
  throw new Error(`${label} must be a random UUID.`);
}

/** A template as others are shown it. One that isn't whole would keep them from the whole list. */
function listingOf(template: Stored, { publicAlias, description, attestedRecipeFree }: Stored) {
  if (attestedRecipeFree !== true) throw new Error('Only a template without any recipe can be published.');
  const structure = record(template.structure, 'The template’s structure');
  // The limit is on the JSON text, with member names, quotes and brackets, so a single step of
  // 100,000 characters is already too long.
  if (JSON.stringify(structure).length > LONGEST_STRUCTURE) {
    throw new Error('This template is too long to be published. Split it into several.');
  }
  return {
    template_id: templateId(template.templateId, 'The template’s id'),
    template_version_id: templateId(template.id, 'The id of the template’s version'),
    template_kind: 'community',
    name: text(template.name, 'The template’s name', NAME_LENGTH),
    version_number: positiveInteger(template.version, 'The template’s version'),
    structure,
    checksum: text(template.contentHash, 'The template’s fingerprint'),
    created_at: iso(template.createdAt, 'The template’s time'),
    public_alias: text(publicAlias, 'The public name', NAME_LENGTH),
    description: optionalText(description, 'The description', TEXT_LENGTH),
  };
}

/** Ways of developing a load, without any recipe, that the accounts of this server share. */
export const templateRoutes: ApiRoutes = (parts) => {
  const { database, now } = parts;
  database.exec(TABLE);
  const logOf = openCommandLogs(parts);

  function requireListed(value: string): string {
    const id = givenId(value, 'Publication ID');
    if (database.first(`SELECT 1 FROM development_publications WHERE id = ? AND ${LISTED}`, [id])) return id;
    throw new Refusal(404, 'This template is no longer offered.');
  }

  /** The list ends with the hundredth template, so nobody may fill it alone. */
  function requireShare(accountId: string, id: string, characters: number) {
    // The row being published is left out, since its new text replaces the old. With nothing else
    // on offer the sum is NULL, which Number turns into 0.
    const others = database.first(
      `SELECT sum(length(listing)) AS characters FROM development_publications
       WHERE account_id = ? AND id <> ? AND ${LISTED}`,
      [accountId, id],
    );
    // Exactly 300,000 still passes: with 210,000 on offer, 90,000 more are accepted and 90,001 are
    // not.
    if (Number(others?.characters) + characters <= MOST_OF_ONE) return;
    throw new Refusal(409, 'You share as many templates as one person can here. Withdraw one of them first.');
  }

  return (
    new Hono<ApiEnv>()
      .get('/load-development/templates', (context) => {
        const { limit, offset } = context.req.query();
        // Newest rows come first. Publishing again updates a row in place and keeps its rowid, so
        // it doesn't move a template to the top. A limit of 500 becomes 100, and negative numbers
        // become 0.
        const rows = database.all(
          `SELECT id, listing FROM development_publications WHERE ${LISTED} ORDER BY rowid DESC LIMIT ? OFFSET ?`,
          [Math.min(100, Math.max(0, numberOr(limit, 100))), Math.max(0, numberOr(offset, 0))],
        );
        const templates = rows.map(({ id, listing }) => ({
          publication_id: id,
          ...JSON.parse(String(listing)),
        }));
        return sendJson(context, JSON.stringify({ templates }));
      })

      .post('/load-development/templates/:version/publications', async (context) => {
        const body = await readRecord(context);
        const version = givenId(context.req.param('version'), 'Template version ID');
        const accountId = context.get('account').id;
        // The search runs in the caller's own log, so a version that another account has told of
        // isn't found here.
        const command = logOf(accountId).thatTold('create_workflow_template_version', version);
        if (!command) {
          throw new Refusal(
            404,
            'The server doesn’t hold this template yet. Synchronise, then publish again.',
          );
        }
        // The same account and version give the same id, which makes publishing again an update
        // instead of a second row.
        const id = stableDevelopmentUuid(`publication|${accountId}|${version}`);
        const listing = {
          ...given(() => listingOf(membersOf(command.payload.template), body)),
          published_at: new Date(now()).toISOString(),
        };
        // Nothing is awaited between this sum and the write below, so another request to this
        // process can't add to the share in between.
        requireShare(accountId, id, JSON.stringify(listing).length);
        // A conflict leaves the report as it is: an author can undo a withdrawal by publishing
        // again, but not a report.
        database.run(
          `INSERT INTO development_publications (id, account_id, listing) VALUES (?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET listing = excluded.listing, is_withdrawn = 0`,
          [id, accountId, JSON.stringify(listing)],
        );
        return context.json({ id, moderation_state: 'pending' });
      })

      .post('/load-development/template-publications/:id/withdraw', (context) => {
        const id = givenId(context.req.param('id'), 'Publication ID');
        // The account in the condition keeps others out, and they get the same answer for an
        // unknown id as for somebody else's. Withdrawing twice succeeds, since the row still
        // matches.
        const { changes } = database.run(
          'UPDATE development_publications SET is_withdrawn = 1 WHERE id = ? AND account_id = ?',
          [id, context.get('account').id],
        );
        if (changes === 0) throw new Refusal(404, 'You have published no such template.');
        return context.json({ id, moderation_state: 'withdrawn' });
      })

      .post('/load-development/template-publications/:id/reports', async (context) => {
        const { reasonCode, detail } = await readRecord(context);
        // A reported row is no longer listed, so a second report ends in 404 and the first one
        // isn't overwritten.
        const id = requireListed(context.req.param('id'));
        const report = { reasonCode: given(() => text(reasonCode, 'The reason')), detail };
        database.run('UPDATE development_publications SET report = ? WHERE id = ?', [
          JSON.stringify(report),
          id,
        ]);
        return context.json({ id });
      })

      // The phone keeps its copy as a record of its own; all that the service gives it is its ids.
      .post('/load-development/template-publications/:id/install', (context) => {
        const id = requireListed(context.req.param('id'));
        const key = givenId(context.req.header('Idempotency-Key'), 'Idempotency-Key');
        // A request repeated with the same key gets the same two ids, while a new key makes
        // another copy.
        const idOf = (name: string) =>
          stableDevelopmentUuid(`installed ${name}|${context.get('account').id}|${id}|${key}`);
        return context.json({ templateId: idOf('template'), templateVersionId: idOf('version') });
      })
  );
};
