import { type Fetcher, fetchTextWithTimeout } from '../../shared/request-timeout';
import { parseReply } from '../../shared/server-reply';
import { ServerRequestError } from '../../shared/server-request';
import {
  type CanonicalSession,
  requiredString,
  safeHttpBaseUrl,
  validateCanonicalLegalAccessSession,
} from './canonical-session';

export interface TokenRequest {
  url: string;
  token: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  /** Begins the sentence when it takes too long. */
  operationName: string;
  /** Begins the sentence when it fails and the server gives no reason. */
  failed: string;
  fetcher: Fetcher;
}

/** The JSON that a server answers to whoever shows this token. */
export async function requestWithToken(request: TokenRequest): Promise<unknown> {
  const { url, token, method = 'GET', headers, body, operationName, failed, fetcher } = request;
  const { response, text } = await fetchTextWithTimeout(
    url,
    {
      method,
      body,
      credentials: 'omit',
      headers: { Accept: 'application/json', Authorization: `Bearer ${token}`, ...headers },
    },
    { operationName, fetcher },
  );
  const reply = parseReply(text);
  if (reply === undefined) {
    throw new Error(`The legal-access API returned unreadable JSON (${response.status}).`);
  }
  if (!response.ok) {
    // Only the status that the reply itself names tells whether another try is worth it.
    const { status } = Object(reply) as { status?: unknown };
    throw new ServerRequestError(Number(status), reply, `${failed} (${response.status}).`);
  }
  return reply;
}

export interface SessionExchange {
  legacyApiBaseUrl: string;
  legacyAccessToken: string | null;
  expectedOwnerUserId: string;
  fetcher: Fetcher;
}

/** Gets a session with the load-development service for the account server's token. */
export async function exchangeCanonicalLegalAccessSession({
  legacyApiBaseUrl,
  legacyAccessToken,
  expectedOwnerUserId,
  fetcher,
}: SessionExchange): Promise<CanonicalSession> {
  const reply = await requestWithToken({
    url: `${safeHttpBaseUrl(legacyApiBaseUrl)}/auth/load-development-session`,
    token: requiredString(legacyAccessToken, 'Authenticated legacy session token'),
    operationName: 'Connecting Load Development',
    failed: 'Canonical session exchange failed',
    fetcher,
  });
  const session = validateCanonicalLegalAccessSession(reply, expectedOwnerUserId);
  if (isEncrypted(legacyApiBaseUrl) && !isEncrypted(session.apiBaseUrl)) {
    throw new Error(
      'The server names an address without https for Load Development, so nothing was sent there. Its owner must tell it the address with https.',
    );
  }
  return session;
}

const isEncrypted = (address: string): boolean => new URL(address).protocol === 'https:';

/** Whether a failed exchange is worth another try. */
export function isTransientSessionExchangeFailure(error: unknown): boolean {
  const status = Number((error as { status?: unknown } | null)?.status);
  return !Number.isFinite(status) || status === 408 || status === 429 || status >= 500;
}
