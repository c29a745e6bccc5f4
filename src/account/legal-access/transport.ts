/*
 * Reads the legal-access status and posts acceptances for one canonical session. Both go through
 * one helper, which refuses to ask once the session has expired. The replies pass the notice
 * parsers and are then held against the session's owner, and an acceptance also against the
 * version and digest that were sent.
 */
import type { Fetcher } from '../../shared/request-timeout';
import { nowMs } from '../../shared/times';
import {
  type CanonicalSession,
  validateCanonicalLegalAccessSession,
} from '../development-session/canonical-session';
import { requestWithToken } from '../development-session/exchange';
import {
  isFor,
  type LegalAccessStatus,
  type LegalAcknowledgement,
  parseAcceptLegalAccessResponse,
  parseLegalAccessCurrentResponse,
} from './notice';

/** Asks for the notice and records its acceptance, both for the owner of this session alone. */
export function createLegalAccessTransport(given: CanonicalSession, fetcher: Fetcher) {
  // The owner passed in is the session's own, so this call cannot notice a session that belongs to
  // another account.
  const session = validateCanonicalLegalAccessSession(given, given.ownerUserId, 0);

  async function ask(
    path: string,
    options: { method?: string; headers?: Record<string, string>; body?: string },
  ) {
    // Looked at before each request, because somebody may read the notice for longer than the
    // session lasts. The exact moment of expiry already counts as expired.
    if (Date.parse(session.expiresAt) <= nowMs()) {
      throw new Error('The canonical legal-access session expired. Retry to reconnect.');
    }
    return requestWithToken({
      ...options,
      url: `${session.apiBaseUrl}/v1/legal-access/${path}`,
      token: session.accessToken,
      operationName: 'The legal-access check',
      failed: 'Legal-access request failed',
      fetcher,
    });
  }

  return {
    async current(): Promise<LegalAccessStatus> {
      const status = parseLegalAccessCurrentResponse(await ask('current', {}));
      // A status without an acknowledgement passes, as there is no account to compare.
      if (status.acknowledgement && status.acknowledgement.accountId !== session.ownerUserId) {
        throw new Error('The retained acknowledgement crossed its authenticated account boundary.');
      }
      return status;
    },

    async accept(noticeVersion: string, textSha256: string): Promise<LegalAcknowledgement> {
      const reply = await ask('acknowledgements', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ accepted: true, noticeVersion, textSha256 }),
      });
      const acknowledgement = parseAcceptLegalAccessResponse(reply);
      // A well-formed confirmation is not enough: one for another account, version or digest is an
      // error, and the account stays closed.
      if (
        acknowledgement.accountId !== session.ownerUserId ||
        !isFor(acknowledgement, noticeVersion, textSha256)
      ) {
        throw new Error('The server acknowledgement did not match the displayed notice and account.');
      }
      return acknowledgement;
    },
  };
}
