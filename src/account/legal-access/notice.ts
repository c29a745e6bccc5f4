/*
 * Turns the server's legal-access replies from unknown values into typed ones, or throws. A status
 * passes the rules for its envelope, then the notice parser, then the rules for an enabled reply,
 * and last the acknowledgement parser, whose result must match the notice. The reply to an
 * acceptance goes straight from its envelope to that same acknowledgement parser. Results are
 * built anew from checked values, so callers do not receive the raw reply.
 */
import { isoTimeOrNull } from '../../shared/record-integrity';
import { type Rules, requireRules } from '../../shared/rules';
import { isSha256 } from '../../shared/sha256';
import type { Stored } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { requiredRecord, requiredString } from '../development-session/canonical-session';

const BETA_LEGAL_ACCESS_CAPABILITY = 'beta-legal-access-v1';
const BETA_LEGAL_NOTICE_KIND = 'beta_copyright_ip_acknowledgement';

export interface LegalNotice {
  kind: typeof BETA_LEGAL_NOTICE_KIND;
  version: string;
  title: string;
  bodyText: string;
  /** The server's digest of the text: accepting names it, so that nobody accepts another text than the one shown. */
  textSha256: string;
}

/**
 * As parsed, `accountId` is in lower case and `acceptedAt` is in UTC, so both can be compared as
 * plain strings.
 */
export interface LegalAcknowledgement {
  accountId: string;
  noticeVersion: string;
  textSha256: string;
  acceptedAt: string;
}

/**
 * The type allows more than the parser returns, which is one of three forms: disabled with neither
 * notice nor acknowledgement, required with a notice alone, or accepted with both.
 */
export interface LegalAccessStatus {
  capability: typeof BETA_LEGAL_ACCESS_CAPABILITY;
  enabled: boolean;
  state: 'not_required' | 'required' | 'accepted';
  notice: LegalNotice | null;
  acknowledgement: LegalAcknowledgement | null;
}

/**
 * The limit is inclusive and applies to the text after requiredString has trimmed it: a title of
 * 240 passes, 241 throws. `length` counts UTF-16 units, so most emoji count as two or more.
 */
function boundedText(value: unknown, label: string, longest: number): string {
  const text = requiredString(value, label);
  if (text.length > longest) throw new Error(`${label} is too long.`);
  return text;
}

function parseNotice(value: unknown): LegalNotice {
  // A member outside this list is refused, so a field that the server adds makes the notice
  // unreadable until it is named here.
  const members = ['kind', 'version', 'title', 'bodyText', 'textSha256'];
  const notice = requiredRecord(value, members, 'Legal notice');
  if (notice.kind !== BETA_LEGAL_NOTICE_KIND) throw new Error('The legal notice has the wrong kind.');
  const textSha256 = requiredString(notice.textSha256, 'Legal notice hash');
  // Checks the form of the digest only. As `bodyText` is returned trimmed, compare this value with
  // other digests from the server, not with a hash of that text.
  if (!isSha256(textSha256)) throw new Error('The legal notice hash is invalid.');
  return {
    kind: BETA_LEGAL_NOTICE_KIND,
    version: boundedText(notice.version, 'Legal notice version', 100),
    title: boundedText(notice.title, 'Legal notice title', 240),
    bodyText: boundedText(notice.bodyText, 'Legal notice text', 30_000),
    textSha256,
  };
}

export function parseAcknowledgement(value: unknown): LegalAcknowledgement {
  const members = ['accountId', 'noticeVersion', 'textSha256', 'acceptedAt'];
  const acknowledgement = requiredRecord(value, members, 'Legal acknowledgement');
  // Lowered because the transport compares it with the session's owner by strict equality. The
  // digest below is not lowered: capitals in it are refused.
  const accountId = requiredString(acknowledgement.accountId, 'Acknowledgement account').toLowerCase();
  const textSha256 = requiredString(acknowledgement.textSha256, 'Acknowledgement hash');
  if (!isServerUuid(accountId) || !isSha256(textSha256)) {
    throw new Error('The legal acknowledgement account or hash is invalid.');
  }
  const noticeVersion = boundedText(acknowledgement.noticeVersion, 'Acknowledgement notice version', 100);
  const acceptedAt = isoTimeOrNull(requiredString(acknowledgement.acceptedAt, 'Acknowledgement server time'));
  if (!acceptedAt) throw new Error('Acknowledgement server time is invalid.');
  return { accountId, noticeVersion, textSha256, acceptedAt };
}

/**
 * Hold for enabled and disabled replies alike. Requiring a real boolean lets the parser branch on
 * `enabled` afterwards: a missing value or 0 is refused instead of passing for disabled.
 */
const STATUS_RULES: Rules<Stored> = [
  [
    'The legal-access API returned an unsupported capability.',
    ({ capability, enabled }) => capability === BETA_LEGAL_ACCESS_CAPABILITY && typeof enabled === 'boolean',
  ],
  [
    'A disabled legal-access capability returned protected notice state.',
    ({ enabled, state, notice, acknowledgement }) =>
      enabled === true || (state === 'not_required' && notice === null && acknowledgement === null),
  ],
];

/** Once its notice is known to be one. */
const ENABLED_RULES: Rules<Stored> = [
  [
    'A required legal notice cannot already contain an acknowledgement.',
    ({ state, acknowledgement }) => state !== 'required' || acknowledgement === null,
  ],
  [
    'The legal-access API returned an invalid state.',
    ({ state }) => state === 'required' || state === 'accepted',
  ],
];

export function parseLegalAccessCurrentResponse(value: unknown): LegalAccessStatus {
  const members = ['capability', 'enabled', 'state', 'notice', 'acknowledgement'];
  const reply = requiredRecord(value, members, 'Legal-access status');
  requireRules(STATUS_RULES, reply);
  const capability = BETA_LEGAL_ACCESS_CAPABILITY;
  if (!reply.enabled) {
    return { capability, enabled: false, state: 'not_required', notice: null, acknowledgement: null };
  }
  // Parsed before the enabled rules run, so a broken notice is reported ahead of a wrong state.
  const notice = parseNotice(reply.notice);
  // Refuses `not_required` in an enabled reply. After this a state other than `required` can only
  // be `accepted`, which the code below relies on.
  requireRules(ENABLED_RULES, reply);
  if (reply.state === 'required') {
    return { capability, enabled: true, state: 'required', notice, acknowledgement: null };
  }
  const acknowledgement = parseAcknowledgement(reply.acknowledgement);
  // An acceptance of version 2 does not count for a notice of version 3, so the whole status is
  // refused.
  if (!isFor(acknowledgement, notice.version, notice.textSha256)) {
    throw new Error('The active notice does not match its server acknowledgement.');
  }
  return { capability, enabled: true, state: 'accepted', notice, acknowledgement };
}

/**
 * This reply carries no notice, so the caller must compare the result with the version and digest
 * it sent.
 */
export function parseAcceptLegalAccessResponse(value: unknown): LegalAcknowledgement {
  const members = ['capability', 'state', 'acknowledgement'];
  const reply = requiredRecord(value, members, 'Legal-access acknowledgement');
  if (reply.capability !== BETA_LEGAL_ACCESS_CAPABILITY || reply.state !== 'accepted') {
    throw new Error('The legal-access API did not confirm acceptance.');
  }
  return parseAcknowledgement(reply.acknowledgement);
}

/**
 * Needs both to match, so a text changed under the same version is not taken as accepted. The
 * account is not compared here; the transport does that.
 */
export const isFor = (
  { noticeVersion, textSha256 }: LegalAcknowledgement,
  version: string,
  digest: string,
): boolean => noticeVersion === version && textSha256 === digest;

/** A notice that its authors have not finished says so in its own text. */
export const isProvisionalLegalNotice = ({ title, bodyText }: LegalNotice): boolean =>
  /LEGAL REVIEW REQUIRED/i.test(`${title}\n${bodyText}`);
