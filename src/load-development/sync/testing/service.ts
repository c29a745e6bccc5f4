/*
 * Runs the load-development routes inside the process, so requests go straight to a Hono app
 * without a network port. The data lives in the file "now" in a temporary folder, and start opens
 * it and builds the server around it. Copying and putting back both close the database, copy a
 * file and start again, which replaces the connection and the server. The members of the service
 * therefore look both up at each call, and close comes last because it deletes the folder.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Hono } from 'hono';
import type { Account } from '../../../../local-server/accounts/accounts';
import type { ApiEnv, ServerParts } from '../../../../local-server/api';
import { cabinetRoutes } from '../../../../local-server/load-development/cabinet-routes';
import { mediaRoutes } from '../../../../local-server/load-development/media-routes';
import { syncRoutes } from '../../../../local-server/load-development/sync-routes';
import { workspaceRoutes } from '../../../../local-server/load-development/workspace-routes';
import { failureBody, Refusal } from '../../../../local-server/requests';
import { deriveLoadDevelopmentOwnerId } from '../../../account/development-session/owner-id';
import type { World } from '../../../account/record-sync/testing/world';
import { nodeDatabases } from '../../../platform/database.node';
import type { DatabaseConnection } from '../../../platform/database-connection';
import type { SyncCommand } from '../../commands/envelope';
import { quickConnection } from '../../store/testing/quick-connection';

const ADDRESS = 'http://localhost/api';
const ACCOUNT = { id: 'account-1' } as Account;

/** The load-development service of one account, with its data in a file that can be copied and put back. */
export function openService(world: World) {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-service-'));
  const path = (name: string) => join(folder, name);
  let database: DatabaseConnection;
  let server: Hono<ApiEnv>;

  function start(): void {
    database = quickConnection('service', nodeDatabases(folder).open('now'));
    // Runs at every start, also on a file that already has the table and the account, so both
    // statements must tolerate what is there.
    database.exec(`CREATE TABLE IF NOT EXISTS accounts (id TEXT PRIMARY KEY);
      INSERT OR IGNORE INTO accounts VALUES ('${ACCOUNT.id}')`);
    // Only these three parts exist at run time; the cast below hides that from the type checker.
    // Time comes from the simulated world.
    const given: Partial<ServerParts> = { database, now: world.nowMs, hasRoomForFiles: () => true };
    const parts = given as ServerParts;
    // Registered before the routes, because Hono runs handlers in order and the routes need the
    // account to be set.
    server = new Hono<ApiEnv>().use((context, next) => {
      context.set('account', ACCOUNT);
      return next();
    });
    for (const routes of [cabinetRoutes, syncRoutes, workspaceRoutes, mediaRoutes]) {
      server.route('/api/v1', routes(parts));
    }
    server.onError((error, context) => {
      // A Refusal is a regular answer with its own status. Anything else is kept with its stack,
      // which the simulation reports as a fault, and is answered with 500.
      if (!(error instanceof Refusal)) service.failures.push(String(error.stack));
      const { message, members, status = 500 } = error as Refusal;
      return context.json(failureBody(message, members), status);
    });
  }

  const service = {
    ownerUserId: deriveLoadDevelopmentOwnerId(ACCOUNT.id),
    session: { accessToken: 'token', apiBaseUrl: ADDRESS, expiresAt: '2999-01-01T00:00:00.000Z' },
    /** What the server should never have failed with. */
    failures: [] as string[],
    request: async (address: string, init?: RequestInit): Promise<Response> => server.request(address, init),

    /** All that phones have told. */
    history: (): SyncCommand[] =>
      database
        .all('SELECT command FROM development_commands ORDER BY place')
        .map(({ command }) => JSON.parse(String(command))),

    // The database is closed first so that the file is complete when it is copied.
    copy(name: string): void {
      database.close();
      copyFileSync(path('now'), path(name));
      start();
    },
    /** How often the server was put back: no connection outlives that. */
    setBacks: 0,
    /** The server is set up again from the copy. */
    putBack(name: string): void {
      // Needs an earlier copy of that name. If the copy was made at 12 commands and the server now
      // has 20, the history is back at 12 and the later 8 are gone.
      service.setBacks += 1;
      database.close();
      copyFileSync(path(name), path('now'));
      start();
    },
    close(): void {
      database.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  start();
  return service;
}

export type Service = ReturnType<typeof openService>;
