/*
 * Offers an account's command log to its phones in three routes. A phone asks for heads to learn
 * versions and which commands have arrived, commits new commands under a transaction key, and
 * pulls what follows its cursor page by page. Stored commands are JSON already and are put into
 * the replies as text, so replies are built from strings. The account always comes from the
 * session, never from the request.
 */
import { Hono } from 'hono';
import { MOST_COMMIT_BYTES, type SyncAggregate } from '../../src/load-development/sync/pass/protocol';
import { listOf, membersOf, numberOr, textOf } from '../../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from '../api';
import { MEGABYTE, Refusal, readRecord } from '../requests';
import { openCommandLogs } from './command-log';
import { MOST_COMMANDS, openCommits } from './commits';
import { givenId } from './given';
import { jsonWith, sendJson } from './json-texts';

/** Of commands in one reply, so that it arrives over a weak signal, too. */
const PAGE_CHARACTERS = MEGABYTE;
const USUAL_CHANGES = 200;
const MOST_CHANGES = 500;

/** What a commit may hold is all that a phone has to ask about at once. */
function fewOf(asked: unknown): unknown[] {
  const list = listOf(asked);
  if (list.length <= MOST_COMMANDS) return list;
  throw new Refusal(400, `Ask for at most ${MOST_COMMANDS} changes at once.`);
}

/**
 * Cuts off fractions and raises what is too low: with a least value of 1, a limit of 0 becomes 1
 * and 2.9 becomes 2.
 */
const wholeFrom = (least: number, value: unknown, otherwise: number) =>
  Math.max(least, Math.trunc(numberOr(value, otherwise)));

/** Keeps the phones of an account in step: what one commits, the others pull. */
export const syncRoutes: ApiRoutes = (parts) => {
  const logOf = openCommandLogs(parts);
  const settle = openCommits(parts);
  return new Hono<ApiEnv>()
    .post('/load-development/sync/heads', async (context) => {
      const { workspaceId, aggregates, commandIds } = await readRecord(context, MOST_COMMIT_BYTES);
      const log = logOf(context.get('account').id);
      const heads = fewOf(aggregates).map((asked) => {
        // The version stands last, so the log's own replaces one that the phone may have sent.
        const aggregate = membersOf(asked) as unknown as SyncAggregate;
        return { ...aggregate, version: log.versionOf(aggregate) };
      });
      // Shared by all commands of the reply. A phone can't continue this reply as it can a pull,
      // so too much is refused instead of cut short.
      let room = 10 * PAGE_CHARACTERS;
      const statuses = fewOf(commandIds).map((commandId) => {
        const known = log.find(textOf(commandId));
        if (!known) return JSON.stringify({ commandId, status: 'unknown' });
        room -= known.command.length;
        if (room < 0) throw new Refusal(413, 'This asks for too many commands at once.');
        return jsonWith({ commandId, status: 'committed' }, 'command', known.command);
      });
      // An array in a template string is joined with commas, which makes a JSON list of the
      // finished texts, and "[]" of none.
      const reply = jsonWith({ workspaceId, heads }, 'commandStatuses', `[${statuses}]`);
      return sendJson(context, reply);
    })

    .post('/load-development/sync/commit', async (context) => {
      // Read before the body, so the transaction has a name even if the body turns out to be
      // unreadable.
      const key = givenId(context.req.header('Idempotency-Key'), 'Idempotency-Key');
      // A refused body goes on as a value, so that settle can answer it under the key. Other
      // errors are thrown as usual.
      const request = await readRecord(context, MOST_COMMIT_BYTES).catch((error) => {
        if (error instanceof Refusal) return error;
        throw error;
      });
      context.get('admit')?.();
      return sendJson(context, settle(context.get('account').id, key, request));
    })

    .get('/load-development/sync/pull', (context) => {
      const { cursor, limit } = context.req.query();
      const most = Math.min(MOST_CHANGES, wholeFrom(1, limit, USUAL_CHANGES));
      const log = logOf(context.get('account').id);
      // Taken once, so that the cut of the cursor and hasMore go by the same end.
      const end = log.end();
      // Who has read further knew this server before a backup was put back, and is told so by an earlier place.
      let nextCursor = Math.min(end, wholeFrom(0, cursor, 0));
      let room = PAGE_CHARACTERS;
      const changes: string[] = [];
      for (const { place, command } of log.after(nextCursor)) {
        const payload = `{"command":${command}}`;
        changes.push(jsonWith({ entity_type: 'load_development_command' }, 'payload', payload));
        nextCursor = place;
        room -= command.length;
        // Checked after the change was added, so a page holds at least one even if it is longer
        // than a page. Otherwise a phone could never get past a long command.
        if (changes.length === most || room <= 0) break;
      }
      // With nothing left to read, nextCursor equals the end and hasMore is false.
      const reply = jsonWith({ nextCursor, hasMore: nextCursor < end }, 'changes', `[${changes}]`);
      return sendJson(context, reply);
    });
};
