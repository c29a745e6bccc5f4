import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { LocalServerOptions } from '../../../local-server/server';
import { OWNER, startServer } from '../../../local-server/testing';
import { type Core, createCore } from '../../core/core';
import { nodeDatabases } from '../../platform/database.node';
import type { Platform } from '../../platform/platform';
import { PRODUCTION_API_URL } from '../../shared/build-settings';
import { testPlatform } from '../../testing/test-platform';
import { createAccount } from '../account';

interface Connection {
  isLost: boolean;
  /** Replies in place of the server, by the end of the address. */
  replies: Record<string, () => Response | Promise<Response>>;
  requests: { address: string; token: string | null }[];
}

/** The app without its screens, signed in to a new server that it owns, or to that of another phone of the owner. */
export async function connectedApp(
  options: Partial<LocalServerOptions> = {},
  ownPlatform: (http: Platform['http']) => Partial<Platform> = () => ({}),
  { server, ask }: Pick<ReturnType<typeof startServer>, 'server' | 'ask'> = startServer(options),
) {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-connected-'));
  const connection: Connection = { isLost: false, replies: {}, requests: [] };
  const http: Platform['http'] = async (address, request) => {
    if (connection.isLost) throw new TypeError('Network request failed');
    connection.requests.push({ address, token: new Headers(request?.headers).get('Authorization') });
    const reply = Object.entries(connection.replies).find(([end]) => address.endsWith(end))?.[1];
    return reply ? reply() : server.request(address, request);
  };
  const device = testPlatform({ databases: nodeDatabases(folder), http });
  const platform = { ...device.platform, ...ownPlatform(http) };
  let openCore: Core | undefined;

  /** Begins as after the app's end, with what the phone has kept. */
  async function start(): Promise<Core> {
    openCore?.storage.database().close();
    openCore = createCore(platform);
    await openCore.subject(createAccount).start();
    return openCore;
  }

  onTestFinished(() => {
    openCore?.storage.database().close();
    rmSync(folder, { recursive: true });
  });
  const core = await start();
  const account = core.subject(createAccount);
  account.signInForm.setState({ serverAddress: PRODUCTION_API_URL, ...OWNER });
  await account.signIn();
  return { ...device, core, account, connection, server, ask, restart: start };
}
