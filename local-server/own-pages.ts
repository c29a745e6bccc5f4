import { isIP } from 'node:net';
import type { MiddlewareHandler } from 'hono';
import { Refusal } from './requests';

/** A name that no strange website can have: those are registered, and may be made to point to this machine. */
export function isLocalName(hostname: string): boolean {
  const name = hostname.replace(/^\[|\]$/g, '');
  return isIP(name) !== 0 || !name.includes('.') || /\.(?:localhost|local)$/.test(name);
}

/** Whether a page can be opened from anywhere. */
export const isForOthers = (page: string): boolean =>
  URL.canParse(page) && !isLocalName(new URL(page).hostname);

/** The origin of a page that the owner allows, as browsers will name it. */
export function allowedOrigin(page: string): string {
  const { origin, pathname } = URL.canParse(page) ? new URL(page) : {};
  if (origin && /^https?:/.test(origin) && pathname === '/') return origin;
  throw new Error(
    `TALLOWVANE_ALLOW_ORIGIN takes the address of a page with its https://, such as https://range.example.com. "${page}" is none, so everybody would be refused.`,
  );
}

function cameFromHere(origin: string, host: string | undefined): boolean {
  if (!URL.canParse(origin)) return false;
  const page = new URL(origin);
  return page.host === host && isLocalName(page.hostname);
}

/**
 * A browser lets every open website send requests to a server on this machine, and names the website as their
 * origin. Programs that are no browsers name none.
 */
export const ownPagesOnly =
  (allowedOrigins: string[]): MiddlewareHandler =>
  async (context, next) => {
    const origin = context.req.header('Origin');
    if (origin && !allowedOrigins.includes(origin) && !cameFromHere(origin, context.req.header('Host'))) {
      throw new Refusal(
        403,
        `Pages from ${origin} may not use this server. TALLOWVANE_ALLOW_ORIGIN allows them.`,
      );
    }
    await next();
  };
