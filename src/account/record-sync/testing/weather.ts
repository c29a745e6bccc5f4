import { CONNECTED_REQUEST_TIMEOUT_MS, type Fetcher } from '../../../shared/request-timeout';
import type { World } from './world';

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

/** The phone's way to a server. */
export const throughWeather =
  (world: World, phone: { weather: Weather }, server: Fetcher): Fetcher =>
  (url, init) =>
    new Promise((resolve, reject) => {
      const { longestWayMs, drop, loseReply, fail, stall } = phone.weather;
      const way = () => world.between(1, longestWayMs);
      const isStalled = world.chance(stall);
      world.timers.after(CONNECTED_REQUEST_TIMEOUT_MS, () => reject(new Error('This took too long.')));
      if (world.chance(drop)) {
        if (!isStalled) world.timers.after(way(), () => reject(new TypeError('fetch failed')));
        return;
      }
      world.timers.after(way(), async () => {
        const response = world.chance(fail) ? new Response('{}', { status: 503 }) : await server(url, init);
        const headers = new Headers({ Date: new Date(world.nowMs()).toUTCString() });
        const text = await response.text();
        const { ok, status } = response;
        if (world.chance(loseReply)) {
          if (!isStalled) world.timers.after(way(), () => reject(new TypeError('fetch failed')));
          return;
        }
        world.timers.after(way(), () => resolve({ ok, status, headers, text: async () => text } as Response));
      });
    });
