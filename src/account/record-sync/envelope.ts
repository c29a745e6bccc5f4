import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { refuseNewerDocument } from '../../document/schema';
import { asksForSignIn } from '../../shared/server-reply';
import { isRecord, membersOf, numberOrNull, textOf } from '../../shared/stored-values';
import { assertStateAccount, type StateAccountContext } from './state-owner';

interface Revision {
  revision: number;
  updatedAt: string | null;
}

/** The personal record as the server keeps it, with the revision that the next write must name. */
export interface BetaStateEnvelope extends Revision {
  state: LocalData;
  /** The server may hold less than the state says, or in another form. */
  mayLackEdits?: boolean;
}

/** A record that nobody has written yet is older than any. */
const NEVER = '1970-01-01T00:00:00.000Z';

/** The record in a reply as it came; older servers call it "data". */
export function documentIn(body: unknown): Record<string, unknown> | undefined {
  const { state, data } = membersOf(body);
  return [state, data].find(isRecord);
}

/** The server's record in a reply, which has yet to pass `proofOf`; null when there is none in it. */
export function parseBetaStateEnvelope(
  body: unknown,
  context: StateAccountContext = {},
): BetaStateEnvelope | null {
  const document = documentIn(body);
  if (!document) return null;
  if (!Array.isArray(document.rifles) || !Array.isArray(document.loads)) {
    throw new Error(
      'The server cabinet snapshot is incomplete: saved rifle and load collections are required.',
    );
  }
  refuseNewerDocument(document);
  // Whose record it is, the server knows better than what somebody wrote into it.
  const ownerAccountId = textOf(membersOf(body).ownerAccountId) || document.ownerAccountId;
  const state = normalizePersonalItemData(
    { updatedAt: NEVER, ...document, ownerAccountId },
    { ...context, provenLater: true },
  );
  assertStateAccount(state, context);
  return { ...revisionIn(body), state };
}

/** Which record a reply holds, whether it can be read or not. */
export function revisionIn(body: unknown): Revision {
  const { revision, updatedAt } = membersOf(body);
  const document = membersOf(documentIn(body));
  return {
    revision: revisionOf(revision) ?? revisionOf(document.revision) ?? 0,
    updatedAt: [updatedAt, document.updatedAt].find(isFilledText) ?? null,
  };
}

function revisionOf(value: unknown): number | null {
  const revision = numberOrNull(value);
  return Number.isSafeInteger(revision) && revision! >= 0 ? revision : null;
}

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The reply to a write with the record that was sent: a server needn't repeat it. */
export const withSentRecord = (reply: unknown, sent: LocalData): unknown =>
  isRecord(reply) && !reply.state && !reply.data && revisionOf(reply.revision) !== null
    ? { ...reply, state: sent }
    : reply;

/** Names the record in a question whether it has changed. After a backup a revision may be another record's too. */
export const recordTag = ({ revision, updatedAt }: Revision): string =>
  `W/"${revision} ${encodeURIComponent(updatedAt ?? '')}"`;

/** Whether the server answered that the record is still the one that was named. */
export const isUnchangedReply = (error: unknown): boolean => isRecord(error) && error.status === 304;

interface ConditionalStateWrite {
  revision: number;
  updatedAt?: string;
  state: LocalData;
}

/** The body of a write that the server takes only over the record it is based on. */
export function buildConditionalStateWrite(
  { revision, updatedAt }: BetaStateEnvelope,
  state: LocalData,
): ConditionalStateWrite {
  return { revision, updatedAt: updatedAt || undefined, state };
}

/** Whether the server refused a write because another device had written in the meantime. */
export function isStateConflict(error: unknown): boolean {
  return isRecord(error) && error.code === 'state_conflict' && revisionOf(error.currentRevision) !== null;
}

/** Whether the server will never take this record as it is: it is too large, say. */
export const isTurnedDown = (error: unknown): boolean =>
  isRecord(error) && (error.status === 413 || error.status === 422);

/** A server set up again from a backup doesn't know those who have signed in since. */
export const SESSION_OVER =
  'The server has ended this phone’s sign-in. Sign in again in SETTINGS: nothing on this phone is lost, but once the app has been closed, it may open only with your password.';

export const isSessionOver = (error: unknown): boolean =>
  isRecord(error) && asksForSignIn(error.status, error.responseBody);
