import type { Context } from 'hono';
import type { ApiEnv } from '../api';
import { isLocalName } from '../own-pages';

export type Visitors = ReturnType<typeof createVisitors>;

/** How a proxy marks that it speaks for somebody else. */
const PROXY_MARKS = ['Forwarded', 'Via', 'X-Forwarded-For', 'X-Real-IP'];

/** Without the prefix of an IPv4 address on a server that listens to both kinds. */
const plain = (address = '') => address.trim().replace(/^::ffff:/i, '');

/** Tells who is asking. `proxies` are the addresses of those whose word on it is taken. */
export function createVisitors(proxies: string[]) {
  return {
    addressOf({ env, req }: Context<ApiEnv>): string {
      const told = req.header('X-Forwarded-For')?.split(',') ?? [];
      const way = [...told, env?.incoming?.socket.remoteAddress].map(plain);
      return way.findLast((address) => !proxies.includes(address)) ?? '';
    },

    /** A call without a port comes from this very process. */
    isAtThisMachine({ env, req }: Context<ApiEnv>): boolean {
      if (!env?.incoming) return true;
      const { remoteAddress, localAddress } = env.incoming.socket;
      return (
        remoteAddress === localAddress &&
        isLocalName(new URL(req.url).hostname) &&
        !proxies.includes(plain(remoteAddress)) &&
        !PROXY_MARKS.some((name) => req.header(name))
      );
    },
  };
}
