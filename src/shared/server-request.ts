import { type Fetcher, fetchTextWithTimeout } from './request-timeout';
import type { RightTime } from './right-time';
import { normalizeConfiguredApiUrl } from './server-address';
import { asksForSignIn, parseReply, ServerUnreachableError, serverSentence } from './server-reply';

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

/** The server's answer to whoever has the newest copy already. */
const UNCHANGED = 304;

const isWebPage = (text: string): boolean => text.trimStart().startsWith('<');

/** What a reply without the server's own reason means. Nobody can read a page's source: it is told by its status. */
function unexplained(status: number, text: string, failed: string): string {
  if (status === 413) {
    return 'The server’s proxy refuses what is this large. Whoever looks after the server can let larger requests through.';
  }
  return isWebPage(text) ? `A web page answered in place of the server, with status ${status}.` : failed;
}

/** The reply of a server that answers in JSON; a refusal is a `ServerRequestError`. */
export function readReply({ ok, status }: Response, text: string, failed: string): unknown {
  const parsed = parseReply(text);
  const isPage = parsed === undefined && isWebPage(text);
  if (isPage && ok) {
    throw new ServerUnreachableError(
      'A web page answered in place of the server. This network may want you to sign in.',
    );
  }
  const unread = isPage ? {} : { message: text.trim() };
  const reply = parsed === undefined ? unread : parsed;
  if (ok) return reply;
  throw new ServerRequestError(status, reply, unexplained(status, text, failed));
}

export interface TransportPorts {
  /** Read at each call, so that a changed address or token counts at once. */
  serverAddress(): string;
  token(): string | null;
  /** Whether the server itself answered: a refusal counts, a hotel's sign-in page doesn't. */
  heard(fromServer: boolean): void;
  /** Whether the server still knows the held token; an answer that says nothing of it isn't told. */
  tokenProven(holds: boolean): void;
  /** Any reply of the server's tells the time. */
  askTime: RightTime['ask'];
  fetcher: Fetcher;
}

export function createServerRequest(ports: TransportPorts): ServerRequest {
  return async (path, { read, timeoutMs, ...options } = {}, token = ports.token()) => {
    const base = normalizeConfiguredApiUrl(ports.serverAddress());
    if (!base) throw new Error('Enter a server address first.');

    const headers: Record<string, string> = { Accept: 'application/json', ...options.headers };
    if (token) headers.Authorization = `Bearer ${token}`;
    if (options.body && !headers['Content-Type']) headers['Content-Type'] = 'application/json';

    const hearTime = ports.askTime();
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
    const answer = response.ok && read ? await read(text) : parseReply(text);
    ports.heard(answer !== undefined);
    if (answer !== undefined) hearTime(response.headers?.get('Date'));
    if (answer !== undefined && token && token === ports.token()) {
      if (asksForSignIn(response.status, answer)) ports.tokenProven(false);
      else if (response.ok || response.status === UNCHANGED) ports.tokenProven(true);
    }
    if (response.ok && read) return answer;
    return readReply(response, text, `Server request failed with status ${response.status}.`);
  };
}
