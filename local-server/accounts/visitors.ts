import { isIP } from 'node:net';
import type { Context } from 'hono';
import type { ApiEnv } from '../api';
import { isLocalName } from '../own-pages';

export type Visitors = ReturnType<typeof createVisitors>;

/** How a proxy marks that it speaks for somebody else. */
const PROXY_MARKS = ['Forwarded', 'Via', 'X-Forwarded-For', 'X-Real-IP'];

/** One spelling for each address, without the port or the name of a network card that some proxies add. */
function plain(told = ''): string {
  const [, inBrackets, beforePort] = /^(?:\[(.+)\](?::\d+)?|([\d.]+):\d+)$/.exec(told.trim()) ?? [];
  const address = (inBrackets ?? beforePort ?? told.trim())
    .replace(/%.*$/, '')
    // An IPv4 address on a server that listens to both kinds.
    .replace(/^::ffff:(?=[\d.]+$)/i, '');
  return isIP(address) === 6 ? new URL(`http://[${address}]`).hostname.slice(1, -1) : address;
}

/** Who has one IPv6 address has all that begin with the same 64 bits. */
function networkOf(address: string): string {
  if (isIP(address) !== 6) return address;
  const [start = [], end = []] = address.split('::').map((half) => half.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  return [...start, ...zeros, ...end].slice(0, 4).join(':');
}

/**
 * Tells who is asking. `proxies` are the addresses of those whose word on it is taken. In front of a public server
 * stands something on this machine that may not say for whom it speaks.
 */
export function createVisitors(proxies: string[], isPublic: boolean) {
  const wrong = proxies.find((address) => !isIP(address));
  if (wrong) {
    throw new Error(
      `TALLOWVANE_PROXY takes single addresses, such as 127.0.0.1. "${wrong}" is none, so no request would match it.`,
    );
  }
  const trusted = proxies.map(plain);

  return {
    nameOf({ env, req }: Context<ApiEnv>): string {
      const told = req.header('X-Forwarded-For')?.split(',') ?? [];
      const way = [...told, env?.incoming?.socket.remoteAddress].map(plain);
      return networkOf(way.findLast((address) => !trusted.includes(address)) ?? '');
    },

    /** A call without a port comes from this very process. */
    isAtThisMachine({ env, req }: Context<ApiEnv>): boolean {
      if (!env?.incoming) return true;
      const { remoteAddress, localAddress } = env.incoming.socket;
      return (
        !isPublic &&
        remoteAddress === localAddress &&
        isLocalName(new URL(req.url).hostname) &&
        !PROXY_MARKS.some((name) => req.header(name))
      );
    },
  };
}
