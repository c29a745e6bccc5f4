import { isIP } from 'node:net';
import type { Context } from 'hono';
import { isThisMachine } from '../../src/shared/server-address';
import type { ApiEnv } from '../api';
import { isForOthers, isLocalName } from '../own-pages';

export type Visitors = ReturnType<typeof createVisitors>;

/** How a proxy marks that it speaks for somebody else. */
const PROXY_MARK = /^(?:forwarded|via|x-real-ip|x-forwarded-.+)$/;

/** One spelling for each address, without the port or the name of a network card that some proxies add. */
function plain(told = ''): string {
  const [, inBrackets, beforePort] = /^(?:\[(.+)\](?::\d+)?|([\d.]+):\d+)$/.exec(told.trim()) ?? [];
  const address = (inBrackets ?? beforePort ?? told.trim())
    .replace(/%.*$/, '')
    // An IPv4 address on a server that listens to both kinds.
    .replace(/^::ffff:(?=[\d.]+$)/i, '');
  return isIP(address) === 6 ? new URL(`http://[${address}]`).hostname.slice(1, -1) : address;
}

/** Who has one IPv6 address has all that begin with the same 64 bits, and a home line 256 such networks. */
function networkOf(address: string): string {
  if (isIP(address) !== 6) return address;
  const [start = [], end = []] = address.split('::').map((half) => half.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  const groups = [...start, ...zeros, ...end].slice(0, 4);
  const line = Number.parseInt(groups.pop()!, 16) >> 8;
  return `${groups.join(':')}:${line.toString(16)}xx`;
}

/**
 * Tells who is asking. `proxies` are the addresses of those whose word on it is taken. In front of a server with a public
 * page stands something on this machine that may not say for whom it speaks.
 */
export function createVisitors(proxies: string[], allowedOrigins: string[]) {
  const isPublic = proxies.length + allowedOrigins.length > 0;
  const publicOrigin = allowedOrigins.find(isForOthers);
  const wrong = proxies.find((address) => !isIP(address));
  if (wrong) {
    throw new Error(
      `TALLOWVANE_PROXY takes single addresses, such as 127.0.0.1. "${wrong}" is none, so no request would match it.`,
    );
  }
  const trusted = proxies.map(plain);

  /** Most proxies pass on no more than the address by which they call this server, and it leads nobody else here. */
  function isCallOfProxy({ env, req }: Context<ApiEnv>): boolean {
    const { hostname } = new URL(req.url);
    const isByProxy = isThisMachine(hostname) || trusted.includes(plain(env?.incoming?.socket.remoteAddress));
    // A browser on this very machine calls by the same address, and says on which page it is.
    const page = req.header('Origin') ?? req.header('Referer');
    return isByProxy && isLocalName(hostname) && (!page || isForOthers(page));
  }

  return {
    /** The page that everybody can open, if the owner has named one. */
    publicOrigin,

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
        !Object.keys(req.header()).some((name) => PROXY_MARK.test(name))
      );
    },

    /** The address by which whoever asks reaches this server. A proxy in front of it passes on what it was asked for. */
    wayHere(context: Context<ApiEnv>): string {
      const { req } = context;
      const { protocol, host } = new URL(req.url);
      const [scheme = protocol.slice(0, -1), toldName] = ['X-Forwarded-Proto', 'X-Forwarded-Host'].map(
        (header) => req.header(header)?.split(',')[0]?.trim(),
      );
      if (publicOrigin && !toldName && isCallOfProxy(context)) return publicOrigin;
      const name = toldName ?? host;
      // Not every proxy tells that it was asked by https.
      return allowedOrigins.find((origin) => new URL(origin).host === name) ?? `${scheme}://${name}`;
    },
  };
}
