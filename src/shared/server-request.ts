import { type Fetcher, fetchTextWithTimeout } from './request-timeout';
import { normalizeConfiguredApiUrl } from './server-address';

export type RequestOptions = Omit<RequestInit, 'headers'> & {
  headers?: Record<string, string>;
  /** For what takes longer than a connected request may by itself. */
  timeoutMs?: number;
  /** Reads the text of a successful reply in place of `JSON.parse`: a long one would hold up the screen. */
  read?(text: string): unknown;
};

/** The one authenticated JSON request that every connected feature of the signed-in app uses. */
export type ServerRequest = (
  path: string,
  options?: RequestOptions,
  token?: string | null,
) => Promise<unknown>;

const OWN_FIELDS = new Set(['message', 'stack', '__proto__', 'constructor']);

/** A reply that isn't a success, with everything the server said about it. */
export class ServerRequestError extends Error {
  readonly status: number;
  readonly responseBody: unknown;
  [field: string]: unknown;

  constructor(status: number, body: unknown, otherwise = `Server request failed with status ${status}.`) {
    super(serverSentence(body) ?? otherwise);
    if (typeof body === 'object' && body !== null) {
      for (const [field, value] of Object.entries(body)) if (!OWN_FIELDS.has(field)) this[field] = value;
    }
    this.status = status;
    this.responseBody = body;
  }
}

/** What a failing reply tells the user, whichever of the usual members carries it. */
export function serverSentence(body: unknown, members = ['detail', 'message', 'error']): string | undefined {
  if (typeof body !== 'object' || body === null) return undefined;
  const told = members.map((member) => (body as Record<string, unknown>)[member]).find(Boolean);
  return told === undefined ? undefined : String(told);
}

/** The JSON of a reply's text; an empty text is an empty record. Undefined: it isn't JSON. */
export function parseReply(text: string): unknown {
  if (!text.trim()) return {};
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export interface TransportPorts {
  /** Read at each call, so that a changed address or token counts at once. */
  serverAddress(): string;
  token(): string | null;
  /** Whether the server itself answered: a refusal counts, a hotel's sign-in page doesn't. */
  heard(fromServer: boolean): void;
  fetcher: Fetcher;
}

export function createServerRequest(ports: TransportPorts): ServerRequest {
  return async (path, { read, timeoutMs, ...options } = {}, token = ports.token()) => {
    const base = normalizeConfiguredApiUrl(ports.serverAddress());
    if (!base) throw new Error('Enter a server address first.');

    const headers: Record<string, string> = { Accept: 'application/json', ...options.headers };
    if (token) headers.Authorization = `Bearer ${token}`;
    if (options.body && !headers['Content-Type']) headers['Content-Type'] = 'application/json';

    const { response, text } = await fetchTextWithTimeout(
      `${base}${path.startsWith('/') ? '' : '/'}${path}`,
      { ...options, headers },
      {
        operationName: `Server request ${path}`,
        timeoutMs,
        mayBeLong: read !== undefined,
        fetcher: ports.fetcher,
      },
    ).catch((error) => {
      if (!options.signal?.aborted) ports.heard(false);
      throw error;
    });
    if (response.ok && read) {
      const reply = await read(text);
      ports.heard(reply !== undefined);
      return reply;
    }
    const parsed = parseReply(text);
    ports.heard(parsed !== undefined);
    const reply = parsed === undefined ? { message: text.trim() } : parsed;
    if (!response.ok) throw new ServerRequestError(response.status, reply);
    return reply;
  };
}
