import { createLocalServer } from '../../../../local-server/server';
import { CONNECTED_REQUEST_TIMEOUT_MS, type Fetcher } from '../../../shared/request-timeout';
import type { World } from './world';

const ADDRESS = 'http://localhost/api/v1';
const SIGN_IN = { email: 'shooter@example.com', password: 'a long enough phrase' };

/** What a phone's connection may do to a request, and how often. */
export interface Weather {
  longestWayMs: number;
  /** The request never reaches the server. */
  drop: number;
  /** The server has done everything, and nobody hears of it. */
  loseReply: number;
  /** The server is there but fails. */
  fail: number;
  /** What is lost is noticed only when the time for a request is over. */
  stall: number;
}

export const FAIR: Weather = { longestWayMs: 5, drop: 0, loseReply: 0, fail: 0, stall: 0 };
export const STORMY: Weather = { longestWayMs: 4000, drop: 0.08, loseReply: 0.15, fail: 0.03, stall: 0.5 };
export const OFFLINE: Weather = { ...FAIR, drop: 1 };

/** The in-process server with one account, and the air between it and the phones. */
export async function openNetwork(world: World) {
  const server = createLocalServer({
    dataFolder: ':memory:',
    passwordCost: 1,
    now: world.nowMs,
    random: (byteCount) => Uint8Array.from({ length: byteCount }, () => world.between(0, 255)),
  });
  async function ask(path: string, init?: RequestInit) {
    const response = await server.request(`${ADDRESS}${path}`, init);
    return JSON.parse(await response.text());
  }
  const signIn = (path: string) => ask(path, { method: 'POST', body: JSON.stringify(SIGN_IN) });
  const { user } = await signIn('/auth/bootstrap');

  const requests: { atMs: number; method: string; url: string }[] = [];

  function connect(phone: { weather: Weather }): Fetcher {
    return (url, init) =>
      new Promise((resolve, reject) => {
        requests.push({ atMs: world.nowMs(), method: init.method ?? 'GET', url });
        const { longestWayMs, drop, loseReply, fail, stall } = phone.weather;
        const way = () => world.between(1, longestWayMs);
        const isStalled = world.chance(stall);
        world.timers.after(CONNECTED_REQUEST_TIMEOUT_MS, () => reject(new Error('This took too long.')));
        if (world.chance(drop)) {
          if (!isStalled) world.timers.after(way(), () => reject(new TypeError('fetch failed')));
          return;
        }
        world.timers.after(way(), async () => {
          if (world.chance(fail)) server.faults.next('/beta/state', { kind: 'status', status: 503 });
          const response = await server.request(url, init);
          const text = await response.text();
          const { ok, status } = response;
          if (world.chance(loseReply)) {
            if (!isStalled) world.timers.after(way(), () => reject(new TypeError('fetch failed')));
            return;
          }
          world.timers.after(way(), () => resolve({ ok, status, text: async () => text } as Response));
        });
      });
  }

  const network = {
    address: ADDRESS,
    accountId: String(user.id),
    /** The account's e-mail, as the server knows it. */
    email: SIGN_IN.email,
    connect,
    /** Everything that the phones have asked, whether it arrived or not. */
    requests,
    signIn: async (): Promise<string> => (await signIn('/auth/login')).token,
    read: (token: string) => ask('/beta/state', { headers: { Authorization: `Bearer ${token}` } }),
    async changeEmail(token: string, email: string): Promise<void> {
      const headers = { Authorization: `Bearer ${token}` };
      await ask('/auth/account', { method: 'PATCH', headers, body: JSON.stringify({ email }) });
      network.email = email;
    },
    close: server.close,
  };
  return network;
}

export type Network = Awaited<ReturnType<typeof openNetwork>>;
