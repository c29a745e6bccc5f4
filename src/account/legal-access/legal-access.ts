/*
 * Holds a signed-in account back until the server reports its current notice as accepted.
 * Admission stores the request and runs the check, which exchanges the account's token for a
 * canonical session, asks for the notice and either opens the account or shows the notice through
 * the gate store. Acceptance uses the transport that the check left on the request, so a check has
 * to come first. Both compare the shared `waiting` request again after awaiting the server, so
 * that a late answer does not touch another account.
 */
import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';
import type { Http } from '../../platform/http';
import { errorText } from '../../shared/error-text';
import { type AccountSession, loadDevelopmentOwnerKey } from '../credentials';
import { exchangeCanonicalLegalAccessSession } from '../development-session/exchange';
import { deriveLoadDevelopmentOwnerId } from '../development-session/owner-id';
import type { LegalNotice } from './notice';
import { createLegalAccessTransport } from './transport';

export type LegalGateState =
  | { phase: 'checking' | 'error'; message: string }
  | { phase: 'required'; notice: LegalNotice; accepting: boolean };

/**
 * Also put back after an opening or a sign-out, so the next account starts without the last one's
 * notice.
 */
const BEFORE_THE_CHECK: LegalGateState = {
  phase: 'checking',
  message: 'Verifying the current beta access notice before opening protected data…',
};

/** An account that has signed in and waits outside. */
interface AccountOpenRequest {
  account: AccountSession;
  open(account: AccountSession): Promise<void>;
  /** Asks in the account's name, once the check has come that far. */
  transport?: ReturnType<typeof createLegalAccessTransport>;
}

/** Keeps an account closed until its owner has accepted the server's current notice. */
export function createLegalAccess({ session, platform }: Core) {
  const { secureStore } = platform;
  const gate = createStore<LegalGateState>(() => BEFORE_THE_CHECK);
  // Compared by object identity, not by account: if the same person signs in again, answers to the
  // first request are still ignored.
  let waiting: AccountOpenRequest | null = null;

  // Tells the session with each request whether the server can be reached. A reply of whatever
  // content counts as heard; a throw counts as lost and is passed on, so that the check fails too.
  const http: Http = async (address, request) => {
    try {
      const reply = await platform.http(address, request);
      session.happened({ type: 'serverHeard' });
      return reply;
    } catch (error) {
      session.happened({ type: 'serverLost' });
      throw error;
    }
  };

  // The `true` replaces the state where zustand would merge by default; merged, an error after a
  // shown notice would still carry `notice` and `accepting`.
  const fail = (message: string) => gate.setState({ phase: 'error', message }, true);

  async function openAccount({ account, open }: AccountOpenRequest): Promise<void> {
    // The request is cleared only after opening has succeeded. If `open` throws, it still waits,
    // and another check can try again.
    await open(account);
    waiting = null;
    gate.setState(BEFORE_THE_CHECK, true);
  }

  async function checkLegalAccess(): Promise<void> {
    session.happened({ type: 'noticeAsked' });
    const opening = waiting;
    if (!opening) return fail('The authenticated beta session is unavailable. Sign out and sign in again.');
    const { account } = opening;
    const message = 'Checking the exact current copyright and IP notice…';
    gate.setState({ phase: 'checking', message }, true);
    try {
      const canonicalSession = await exchangeCanonicalLegalAccessSession({
        legacyApiBaseUrl: account.serverAddress,
        legacyAccessToken: account.token,
        expectedOwnerUserId: deriveLoadDevelopmentOwnerId(account.accountId),
        fetcher: http,
      });
      // Kept for acceptLegalNotice. A repeated check replaces it with a transport on the session
      // just exchanged.
      opening.transport = createLegalAccessTransport(canonicalSession, http);
      const { state, notice } = await opening.transport.current();
      // They may have signed out meanwhile, and somebody else may wait here.
      if (waiting !== opening) return;
      // A disabled capability arrives as `not_required` with a null notice. That does not open the
      // account: the error lands in the catch below and its text is shown.
      if (!notice) {
        throw new Error(
          'This app asks for a notice, and its server has none. Ask the owner of the server to publish it, then retry.',
        );
      }
      if (state === 'accepted') await openAccount(opening);
      else gate.setState({ phase: 'required', notice, accepting: false }, true);
    } catch (error) {
      // A sign-out has already reset the gate, and a late failure must not write over that.
      if (waiting !== opening) return;
      fail(errorText(error, 'The authenticated legal-access check could not be completed.'));
    }
  }

  session.subscribe(({ authPhase }) => {
    // Once an account is open nothing waits, so a later sign-out changes nothing here.
    if (authPhase !== 'signedOut' || !waiting) return;
    secureStore.delete(loadDevelopmentOwnerKey(waiting.account.accountId)).catch(() => {});
    waiting = null;
    gate.setState(BEFORE_THE_CHECK, true);
  });

  return {
    gate,
    checkLegalAccess,

    /** Opens the account at once or, as soon as the notice is accepted, later. */
    async admit(account: AccountSession, open: AccountOpenRequest['open']): Promise<void> {
      // Must precede the check, which gives up at once when nothing waits.
      waiting = { account, open };
      session.holdToken(account.token, account.serverAddress);
      await checkLegalAccess();
    },

    async acceptLegalNotice(notice: LegalNotice): Promise<void> {
      const opening = waiting;
      if (!opening?.transport) {
        return fail('The canonical session expired or was lost. Retry the access check.');
      }
      gate.setState({ phase: 'required', notice, accepting: true }, true);
      try {
        await opening.transport.accept(notice.version, notice.textSha256);
        // The server has confirmed the acceptance even if the person has left meanwhile; only the
        // opening is skipped.
        if (waiting === opening) await openAccount(opening);
      } catch (error) {
        if (waiting !== opening) return;
        fail(errorText(error, 'The exact acknowledgement could not be recorded. Retry the access check.'));
      }
    },
  };
}
