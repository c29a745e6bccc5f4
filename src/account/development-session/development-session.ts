import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';
import { errorText } from '../../shared/error-text';
import { latestRun } from '../../shared/latest-run';
import type { Fetcher } from '../../shared/request-timeout';
import { normalizeConfiguredApiUrl } from '../../shared/server-address';
import { ServerRequestError } from '../../shared/server-request';
import { storageTrace, storageTraceAsync, storageTraceId } from '../../shared/trace';
import { loadDevelopmentOwnerKey } from '../credentials';
import { isSessionOver, SESSION_OVER } from '../record-sync/envelope';
import { type CanonicalSession, EXPIRED } from './canonical-session';
import { exchangeCanonicalLegalAccessSession, isTransientSessionExchangeFailure } from './exchange';
import { createSessionLifecycle } from './lifecycle';
import { resolveLoadDevelopmentOwnerId } from './owner-id';
import { createLoadDevelopmentRequest, type LoadDevelopmentRequest } from './request';
import {
  type DevelopmentServiceStatus,
  fetchDevelopmentServiceStatus,
  NOT_CHECKED,
  NOT_CONFIRMED,
} from './service-status';

export interface DevelopmentConnection {
  /** Owns all load-development records of the signed-in account; null while nobody is signed in. */
  ownerUserId: string | null;
  /** Null while the load-development service can't be asked. */
  loadDevelopmentRequest: LoadDevelopmentRequest | null;
  /** Why it can't be asked yet; empty while it can. */
  connectedDevelopmentReason: string;
  developmentServiceStatus: DevelopmentServiceStatus;
}

const NOBODY: DevelopmentConnection = {
  ownerUserId: null,
  loadDevelopmentRequest: null,
  connectedDevelopmentReason: '',
  developmentServiceStatus: NOT_CHECKED,
};

export const ESTABLISHING = 'Establishing the canonical Load Development session…';
const OFFLINE =
  'Offline: local Load Development remains available; connected sync and AI require reconnection.';

const unavailable = (reason: string) => `Connected Load Development unavailable: ${reason}`;

/** Why the server's AI audit can't be asked for; undefined while it can. */
export function aiAuditUnavailableReason(
  { connectedDevelopmentReason, developmentServiceStatus }: DevelopmentConnection,
  transportOnline: boolean,
): string | undefined {
  if (connectedDevelopmentReason) return connectedDevelopmentReason;
  if (transportOnline) return developmentServiceStatus.aiReason || undefined;
  return 'Offline: saved Load Development records remain available, while sync and AI require reconnection.';
}

const SOONEST_RENEWAL_MS = 30_000;
const LATEST_RENEWAL_MS = 15 * 60_000;
/** A session is renewed this long before its end. */
const RENEWAL_MARGIN_MS = 60_000;
const AFTER_EXPIRY_MS = 25;
/** A service that refuses every new session, too, isn't asked for one after the other. */
const REPLACED_AT_MOST_EVERY_MS = 5 * 60_000;
const LONGEST_TIMER_MS = 2 ** 31 - 1;
/** While the account's server answers and the service doesn't, a proxy may be mended at any moment. */
const ASKED_ANEW_EVERY_MS = 60_000;

/** The way to the load-development service: open while somebody is signed in and the server can be reached. */
export function createDevelopmentSession(core: Core) {
  const { session: account, documents, platform } = core;
  const { http, timers, clock, secureStore, appState } = platform;
  const { getState, getInitialState, subscribe, setState } = createStore<DevelopmentConnection>(() => NOBODY);
  const statusChecks = latestRun();
  let remainingMs = () => 0;
  let cancelExpiry = () => {};
  let retryNow = () => {};
  let replacedAtMs = Number.NEGATIVE_INFINITY;
  let willAskAnew = false;

  async function checkService(): Promise<void> {
    const { isLatest } = statusChecks.begin();
    const { loadDevelopmentRequest } = getState();
    setState({ developmentServiceStatus: NOT_CHECKED });
    if (!loadDevelopmentRequest) return;
    const developmentServiceStatus = await fetchDevelopmentServiceStatus(loadDevelopmentRequest).catch(
      () => NOT_CONFIRMED,
    );
    if (isLatest()) setState({ developmentServiceStatus });
  }

  /** A lost connection is lost for the whole app, but the service may be another server's: the account's own is asked. */
  const fetcher: Fetcher = async (address, init) => {
    try {
      return await http(address, init);
    } catch (error) {
      if (account.getState().transportOnline) core.request('/me').then(askAnew, () => {});
      throw error;
    }
  };

  /** The service may have another address by then. */
  function askAnew(): void {
    if (willAskAnew) return;
    willAskAnew = true;
    timers.after(ASKED_ANEW_EVERY_MS, () => {
      willAskAnew = false;
      retryNow();
    });
  }

  function drop(): void {
    cancelExpiry();
    remainingMs = () => 0;
    setState({ loadDevelopmentRequest: null });
    void checkService();
  }

  /** A server that was put back to an earlier copy knows nothing of the session: another one takes its place. */
  function replace(refusal: ServerRequestError): void {
    const isFirst = clock.now() - replacedAtMs >= REPLACED_AT_MOST_EVERY_MS;
    setState({ connectedDevelopmentReason: isFirst ? ESTABLISHING : unavailable(refusal.message) });
    drop();
    if (!isFirst) return;
    replacedAtMs = clock.now();
    retryNow();
  }

  /** The way to the service for as long as it knows the session. */
  function requestIn(session: CanonicalSession): LoadDevelopmentRequest {
    const ask = createLoadDevelopmentRequest(session, fetcher);
    const request: LoadDevelopmentRequest = (path, options) =>
      ask(path, options).catch((error) => {
        const isRefused = error instanceof ServerRequestError && error.status === 401;
        if (isRefused && getState().loadDevelopmentRequest === request) replace(error);
        throw error;
      });
    return request;
  }

  function hold(session: CanonicalSession): void {
    cancelExpiry();
    remainingMs = () => Date.parse(session.expiresAt) - clock.now();
    cancelExpiry = timers.after(Math.min(remainingMs() + AFTER_EXPIRY_MS, LONGEST_TIMER_MS), () => {
      drop();
      retryNow();
    });
    setState({
      loadDevelopmentRequest: requestIn(session),
      connectedDevelopmentReason: '',
    });
    void checkService();
  }

  /** Keeps a session with the service for as long as the account stays; gives the function that ends it. */
  function connect(accountId: string, ownerUserId: string): () => void {
    /** Of the last reply: the refusal itself may not name it. */
    let status = 0;
    const exchange = () =>
      exchangeCanonicalLegalAccessSession({
        legacyApiBaseUrl: normalizeConfiguredApiUrl(documents.latest().settings.serverAddress),
        legacyAccessToken: account.token(),
        expectedOwnerUserId: ownerUserId,
        async fetcher(address, init) {
          const response = await http(address, init);
          status = response.status;
          return response;
        },
      });
    const lifecycle = createSessionLifecycle({
      timers,
      exchange: () =>
        storageTraceAsync(
          'session.exchange.start',
          'session.exchange.complete',
          'session.exchange.fail',
          { attemptId: storageTraceId('attempt') },
          exchange,
        ),
      onSuccess(session) {
        hold(session);
        secureStore.set(loadDevelopmentOwnerKey(accountId), ownerUserId).catch(() => {});
        const renewalMs = Math.min(LATEST_RENEWAL_MS, remainingMs() - RENEWAL_MARGIN_MS);
        lifecycle.refreshAfter(Math.max(SOONEST_RENEWAL_MS, renewalMs));
      },
      onFailure(error, willRetry) {
        drop();
        if (isSessionOver({ ...Object(error), status })) {
          setState({ connectedDevelopmentReason: SESSION_OVER });
          account.tokenProven(false);
          return;
        }
        const reason = errorText(error, 'Connected Load Development session exchange failed.');
        // The server has only just opened it.
        const message = reason === EXPIRED ? `${reason} Set this phone’s date and time right.` : reason;
        setState({
          connectedDevelopmentReason: `${unavailable(message)}${willRetry ? ' Retrying shortly.' : ''}`,
        });
        if (!willRetry && isTransientSessionExchangeFailure(error))
          lifecycle.refreshAfter(ASKED_ANEW_EVERY_MS);
      },
    });
    retryNow = lifecycle.retryNow;
    setState({ connectedDevelopmentReason: ESTABLISHING });
    lifecycle.start();
    return () => {
      storageTrace('session.exchange.cleanup');
      retryNow = () => {};
      lifecycle.dispose();
      drop();
    };
  }

  /** Where nobody can be asked, it counts whether this account was ever connected. */
  async function tellOffline(accountId: string): Promise<void> {
    const hasConnected = await secureStore.get(loadDevelopmentOwnerKey(accountId)).catch(() => null);
    const { verifiedAccountId, transportOnline } = account.getState();
    if (!hasConnected || transportOnline || verifiedAccountId !== accountId) return;
    setState({ connectedDevelopmentReason: OFFLINE });
  }

  return {
    getState,
    getInitialState,
    subscribe,

    /** Tries again at once, also when the tries of its own have ended, or the whole app has lost the server. */
    reconnect(): void {
      if (account.getState().transportOnline) retryNow();
      else core.request('/me').catch(() => {});
    },

    /** Follows the account and the connection; gives the function that stops it. */
    watch(): () => void {
      let followed = '';
      let disconnect = () => {};
      function follow(): void {
        const { authPhase, verifiedAccountId, transportOnline } = account.getState();
        const accountId = authPhase === 'signedIn' ? verifiedAccountId : null;
        const situation = `${transportOnline} ${accountId}`;
        if (situation === followed) return;
        followed = situation;
        disconnect();
        disconnect = () => {};
        // At once, or the owner's screens would close and open again with every lost connection.
        const ownerUserId = resolveLoadDevelopmentOwnerId(accountId);
        setState({ ...NOBODY, ownerUserId });
        if (!accountId || !ownerUserId) return;
        if (transportOnline) disconnect = connect(accountId, ownerUserId);
        else void tellOffline(accountId);
      }
      follow();
      const stops = [
        account.subscribe(follow),
        // Timers may have stood still while the phone slept.
        appState.add((state) => {
          if (state === 'active' && remainingMs() <= RENEWAL_MARGIN_MS) retryNow();
        }),
        () => disconnect(),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

export type DevelopmentSession = ReturnType<typeof createDevelopmentSession>;
