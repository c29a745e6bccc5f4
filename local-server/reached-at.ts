import type { Context } from 'hono';

/** The address by which whoever asks reaches this server. A proxy in front of it passes on what it was asked for. */
export function reachedAt({ req }: Context): string {
  const { protocol, host } = new URL(req.url);
  const [scheme = protocol.slice(0, -1), name = host] = ['X-Forwarded-Proto', 'X-Forwarded-Host'].map(
    (header) => req.header(header)?.split(',')[0]?.trim(),
  );
  return `${scheme}://${name}`;
}
