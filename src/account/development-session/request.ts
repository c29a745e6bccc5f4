import { type Fetcher, fetchTextWithTimeout } from '../../shared/request-timeout';
import { readReply } from '../../shared/server-request';
import { nowMs } from '../../shared/times';
import { storageTraceAsync, storageTraceId } from '../../shared/trace';
import type { CanonicalSession } from './canonical-session';

const ROUTES = '/v1/load-development';

export interface LoadDevelopmentRequestOptions {
  method?: string;
  /** Any JSON value. */
  body?: unknown;
  headers?: Record<string, string>;
}

/**
 * Asks the load-development service; `path` begins with "/v1/load-development". A refusal is a `ServerRequestError` with
 * all that the service said.
 */
export type LoadDevelopmentRequest = (
  path: string,
  options?: LoadDevelopmentRequestOptions,
) => Promise<unknown>;

/** Whether a session still opens the service; one without a readable end doesn't. */
export const isLoadDevelopmentSessionCurrent = (
  expiresAt: string | null | undefined,
  at = nowMs(),
): boolean => Date.parse(expiresAt ?? '') > at;

/** It keeps to its session: what was begun before a renewal ends with the older token. */
export function createLoadDevelopmentRequest(
  { accessToken, apiBaseUrl, expiresAt }: CanonicalSession,
  fetcher: Fetcher,
): LoadDevelopmentRequest {
  async function ask(path: string, { method = 'GET', body, headers }: LoadDevelopmentRequestOptions) {
    if (!isLoadDevelopmentSessionCurrent(expiresAt)) {
      throw new Error('The Load Development session expired. Reconnect to refresh it.');
    }
    if (!path.startsWith(ROUTES)) {
      throw new Error(`The canonical Load Development transport only accepts ${ROUTES} routes.`);
    }
    const hasBody = body !== undefined;
    const { response, text } = await fetchTextWithTimeout(
      `${apiBaseUrl}${path}`,
      {
        method,
        headers: {
          Accept: 'application/json',
          ...(hasBody && { 'Content-Type': 'application/json' }),
          ...headers,
          Authorization: `Bearer ${accessToken}`,
        },
        ...(hasBody && { body: JSON.stringify(body) }),
      },
      { operationName: `Load Development request ${path}`, mayBeLong: true, fetcher },
    );
    return readReply(response, text, `Load Development service failed with status ${response.status}.`);
  }

  return (path, options = {}) =>
    storageTraceAsync(
      'api.request.start',
      'api.request.complete',
      'api.request.fail',
      { attemptId: storageTraceId('attempt') },
      () => ask(path, options),
    );
}
