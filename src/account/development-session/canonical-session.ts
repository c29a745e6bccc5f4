/*
 * Turns a server's untrusted reply into a session in one plain form, or throws. The reply's shape
 * is checked first, then its single members, and last whether it belongs to the expected owner and
 * still lasts long enough. The helpers for records, texts and addresses put a label or a fixed
 * sentence into their errors, so the message tells which part failed.
 */
import { hasExactMembers } from '../../shared/exact-members';
import { isoTimeOrNull } from '../../shared/record-integrity';
import { rejectRetiredBetaApiHost } from '../../shared/server-address';
import { isRecord } from '../../shared/stored-values';
import { nowMs } from '../../shared/times';
import { isServerUuid } from '../../shared/uuid';

/** The short-lived way into the load-development service. It stays in memory, and its token goes nowhere else. */
export interface CanonicalSession {
  accessToken: string;
  /**
   * In the form that isoTimeOrNull gives, whatever offset the server wrote.
   */
  expiresAt: string;
  /** The service's own address, without a slash at its end. */
  apiBaseUrl: string;
  /**
   * In lower case, and equal to the owner that the caller expected.
   */
  ownerUserId: string;
  /**
   * Empty when the server gives none.
   */
  displayName: string;
  locale: string;
}

/**
 * A reply with one member more or less is refused, so this list must change together with the
 * server.
 */
const MEMBERS = ['accessToken', 'expiresAt', 'apiBaseUrl', 'ownerUserId', 'displayName', 'locale'];
const LEAST_REMAINING_MS = 30_000;

/**
 * The development session compares an error's text with this sentence to add advice about the
 * phone's clock, so the check below must throw it unaltered.
 */
export const EXPIRED = 'The canonical session is expired or too close to expiry.';

/** The services of an account answer with exactly the members that were agreed on. */
export function requiredRecord(
  value: unknown,
  members: readonly string[],
  label: string,
): Record<string, unknown> {
  if (!isRecord(value)) throw new Error(`${label} is not an object.`);
  if (!hasExactMembers(members, value)) throw new Error(`${label} returned an unexpected contract.`);
  return value;
}

/**
 * Gives the text without outer spaces; a text of nothing but spaces counts as missing, as does a
 * value of another type.
 */
export function requiredString(value: unknown, label: string): string {
  const text = typeof value === 'string' ? value.trim() : '';
  if (!text) throw new Error(`${label} is required.`);
  return text;
}

export function safeHttpBaseUrl(value: unknown): string {
  let url: URL;
  const address = typeof value === 'string' ? value.trim() : '';
  try {
    url = new URL(address);
  } catch {
    throw new Error('The canonical API base URL is invalid.');
  }
  // The query is looked for in the address as it was given, because URL reports an empty search
  // for a bare "?" at the end.
  if (!/^https?:$/.test(url.protocol) || url.username || url.password || /[?#]/.test(address)) {
    throw new Error('The canonical API base URL is unsafe.');
  }
  return url.href.replace(/\/+$/, '');
}

/** The session that a server's reply offers, when it is this owner's and lasts a while. */
export function validateCanonicalLegalAccessSession(
  value: unknown,
  expectedOwnerUserId: string,
  minimumRemainingMs = LEAST_REMAINING_MS,
): CanonicalSession {
  const session = requiredRecord(value, MEMBERS, 'Canonical session');
  // Both owner ids are put in lower case, so a difference in capitals alone doesn't refuse a
  // session.
  const ownerUserId = requiredString(session.ownerUserId, 'Canonical session owner').toLowerCase();
  const expectedOwner = requiredString(expectedOwnerUserId, 'Expected canonical owner').toLowerCase();
  const accessToken = requiredString(session.accessToken, 'Canonical session token');
  const expiresAt = isoTimeOrNull(requiredString(session.expiresAt, 'Canonical session expiry'));
  if (!expiresAt) throw new Error('Canonical session expiry is invalid.');
  const apiBaseUrl = rejectRetiredBetaApiHost(
    safeHttpBaseUrl(session.apiBaseUrl),
    'Canonical session API base URL',
  );
  if (!isServerUuid(ownerUserId) || ownerUserId !== expectedOwner) {
    throw new Error('The canonical session crossed its authenticated owner boundary.');
  }
  // Exactly the minimum is already too little: by default, 30,000 ms left are refused and 30,001
  // accepted.
  if (Date.parse(expiresAt) - nowMs() <= minimumRemainingMs) {
    throw new Error(EXPIRED);
  }
  // These members must be present, but null or another type counts as empty instead of refusing
  // the session.
  const optional = (member: unknown) => (typeof member === 'string' ? member.trim() : '');
  return {
    accessToken,
    expiresAt,
    apiBaseUrl,
    ownerUserId,
    displayName: optional(session.displayName),
    locale: optional(session.locale) || 'en-ZA',
  };
}
