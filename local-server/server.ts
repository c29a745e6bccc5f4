import { randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { cors } from 'hono/cors';
import { nodeDatabases } from '../src/platform/database.node';
import { signedInOnly } from './accounts/access';
import { openAccounts } from './accounts/accounts';
import { openInvitations } from './accounts/invitations';
import { openSessions } from './accounts/sessions';
import { createVisitors } from './accounts/visitors';
import type { ApiEnv, ServerParts } from './api';
import { fullDisk, hasRoomForFiles, openDataFolder } from './data-folder';
import { ConnectionLost, createFaults, type Faults } from './faults';
import { allowedOrigin, ownPagesOnly } from './own-pages';
import { pageRoutes } from './page-routes';
import { createPrinter } from './print/printer';
import { failureBody, limitedMemory, Refusal } from './requests';
import { publicRoutes, signedInRoutes } from './routes';
import type { Store } from './store';

const API_PATH = '/api/v1';

/** What takes a weak signal an hour to send is heard to its end, as long as it goes on. */
const LONGEST_REQUEST_MS = 3_600_000;
const LONGEST_SILENCE_MS = 120_000;

export interface LocalServerOptions {
  /** A folder, made when it is missing, or ":memory:". */
  dataFolder: string;
  /** The built browser form; without it the server has its API only. */
  pageFolder?: string;
  /** JSON with the weather to suggest. */
  weatherFile?: string;
  /** JSON with the notice that every account must accept, where the app asks for it. */
  noticeFile?: string;
  /** The Android apps in it are offered to the phones. */
  releaseFolder?: string;
  /** Origins of other pages that may use the API, such as the development server's. */
  allowedOrigins?: string[];
  /** Addresses of proxies in front of this server, which say whom they speak for. */
  proxies?: string[];
  now?: Store['now'];
  steadyNow?: ServerParts['steadyNow'];
  random?: Store['random'];
  /** Lowered by tests that sign in thousands of times. */
  passwordCost?: number;
  longestPrintMs?: number;
}

export interface LocalServer {
  app: Hono<ApiEnv>;
  /** `fetch` without a port. */
  request(address: string, init?: RequestInit): Promise<Response>;
  /** Resolves with the address to open. Port 0 is any free one. */
  listen(port: number, host?: string): Promise<string>;
  close(): Promise<void>;
  /** What the first owner needs from another device; null once there is an owner. */
  ownerCode(): string | null;
  faults: Faults;
}

/** As with `fetch`, a request can be aborted, and rejects when the connection breaks. */
const requestTo =
  (app: Hono<ApiEnv>): LocalServer['request'] =>
  (address, init) =>
    new Promise((resolve, reject) => {
      const signal = init?.signal;
      const abort = () => reject(signal?.reason);
      if (signal?.aborted) return abort();
      signal?.addEventListener('abort', abort, { once: true });
      Promise.resolve(app.request(address, init)).then(resolve, reject);
    });

function listen(server: Server, port: number, host: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const reasons: Record<string, string> = {
      EADDRINUSE: `Port ${port} is already in use. Name another one in PORT.`,
      EACCES: `This system keeps port ${port} for its administrator. Name one above 1023 in PORT.`,
      EADDRNOTAVAIL: `HOST must be an address of this machine, and "${host}" is none. 0.0.0.0 stands for all it has.`,
    };
    reasons.ENOTFOUND = reasons.EADDRNOTAVAIL!;
    server.once('error', (error: NodeJS.ErrnoException) => {
      const reason = reasons[error.code ?? ''];
      reject(reason ? new Error(reason) : error);
    });
    server.listen(port, host, () => {
      const { address, port: opened, family } = server.address() as AddressInfo;
      const anyAddress = address === '0.0.0.0' || address === '::';
      const name = anyAddress ? 'localhost' : family === 'IPv6' ? `[${address}]` : address;
      resolve(`http://${name}:${opened}`);
    });
  });
}

/** A small server that speaks the API of the app's own one, so that the app can be used and tested alone. */
export function createLocalServer({
  dataFolder,
  pageFolder,
  weatherFile,
  noticeFile,
  releaseFolder,
  allowedOrigins: allowedPages = [],
  proxies = [],
  now = Date.now,
  steadyNow = () => performance.now(),
  random = randomBytes,
  passwordCost,
  longestPrintMs,
}: LocalServerOptions): LocalServer {
  const allowedOrigins = allowedPages.map(allowedOrigin);
  const visitors = createVisitors(proxies, allowedOrigins);
  const database =
    dataFolder === ':memory:' ? nodeDatabases('').open(dataFolder) : openDataFolder(dataFolder);
  const printer = createPrinter(longestPrintMs);
  const { middleware: misbehave, ...faults } = createFaults(API_PATH);
  const store: Store = { database, now, random };
  const parts: ServerParts = {
    ...store,
    accounts: openAccounts(store, passwordCost),
    sessions: openSessions(store),
    invitations: openInvitations(store),
    visitors,
    ownerCode: randomBytes(5).toString('hex'),
    steadyNow,
    printer,
    hasRoomForFiles: () => hasRoomForFiles(dataFolder),
    weatherFile,
    noticeFile,
    releaseFolder,
  };

  const api = new Hono<ApiEnv>();
  api.use(async (context, next) => {
    await next();
    context.header('Cache-Control', 'no-store');
    context.header('X-Content-Type-Options', 'nosniff');
  });
  api.use(cors({ origin: allowedOrigins, exposeHeaders: ['Accept-Encoding', 'Page-Count'] }));
  api.use(ownPagesOnly(allowedOrigins));
  api.use(misbehave);
  // A record of years is a tenth of its length then, on the way to a phone at the range.
  api.use(compress());
  for (const routes of publicRoutes) api.route('/', routes(parts));
  api.use(signedInOnly(parts.sessions));
  api.use(limitedMemory());
  for (const routes of signedInRoutes) api.route('/', routes(parts));
  api.all('*', ({ req }) => {
    throw new Refusal(404, `This server has no "${req.method} ${req.path}".`);
  });

  const app = new Hono<ApiEnv>();
  app.route(API_PATH, api);
  if (pageFolder) app.route('/', pageRoutes(pageFolder, API_PATH));
  let isClosed = false;
  app.onError((error, context) => {
    if (error instanceof ConnectionLost) throw error;
    // It still waited for its turn, and nobody hears the reply any more.
    if (isClosed) throw new ConnectionLost();
    if (error instanceof Refusal) {
      return context.json(failureBody(error.message, error.members), error.status);
    }
    const whatIsFull = fullDisk(error, dataFolder);
    if (whatIsFull) {
      console.error(whatIsFull);
      return context.json(
        failureBody('The disk of the server is full. Its owner must make room on it.'),
        507,
      );
    }
    console.error(error);
    return context.json(failureBody('The server failed to do this. Its window says why.'), 500);
  });

  const server = createAdaptorServer({
    fetch: app.fetch,
    overrideGlobalObjects: false,
    serverOptions: { requestTimeout: LONGEST_REQUEST_MS },
    // The adaptor would cut off who is still sending half a second after the reply, and so before it is heard.
    autoCleanupIncoming: false,
  }) as Server;
  server.setTimeout(LONGEST_SILENCE_MS);

  return {
    app,
    faults,
    request: requestTo(app),
    ownerCode: () => (parts.accounts.hasOwner() ? null : parts.ownerCode),
    listen: (port, host = '127.0.0.1') => listen(server, port, host),
    async close() {
      isClosed = true;
      server.close();
      server.closeAllConnections();
      await printer.close();
      database.close();
    },
  };
}
