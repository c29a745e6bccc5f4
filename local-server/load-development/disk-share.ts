import type { MiddlewareHandler } from 'hono';
import type { ApiEnv, ServerParts } from '../api';
import { MEGABYTE, Refusal } from '../requests';

/** More than years of load development. */
const SHARE_BYTES = 100 * MEGABYTE;

/** What an account can add to without end. */
const KEPT = {
  development_commands: 'command',
  development_commits: 'reply',
  development_audits: 'detail',
  development_devices: 'registration',
  development_cabinets: 'descriptors',
  development_publications: 'listing',
};

/** On a disk that is nearly full, nobody's load development may take the room that others need for their records. */
export function fairDiskShare({ database, hasRoomForFiles }: ServerParts): MiddlewareHandler<ApiEnv> {
  const sums = Object.entries(KEPT).map(
    ([table, column]) => `SELECT sum(octet_length(${column})) AS bytes FROM ${table} WHERE account_id = ?1`,
  );
  const sql = `SELECT sum(bytes) AS bytes FROM (${sums.join(' UNION ALL ')})`;
  return async (context, next) => {
    const isReading = context.req.method === 'GET' || context.req.path.endsWith('/sync/heads');
    if (!isReading && !hasRoomForFiles()) {
      const { bytes } = database.first(sql, [context.get('account').id])!;
      if (Number(bytes) > SHARE_BYTES) {
        throw new Refusal(
          507,
          'The disk of the server is nearly full, and your load development takes much of it. The server’s owner must make room.',
        );
      }
    }
    await next();
  };
}
