/*
 * Reads the server's replies about invitations and keeps the list of them in order. Replies are
 * untyped and vary in shape, so each parser looks in several places and throws when what it needs
 * is missing. A parsed record then goes through the merge, which returns a new register and leaves
 * the old one untouched.
 */
import { isRecord, membersOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { given, type InvitationRecord, type KnownOfInvitation, parseInvitationRecord } from './invitation';

export interface InvitationIssue {
  invitation: InvitationRecord;
  /** Good once, for the invitation's own address. */
  code: string;
  /**
   * Null when the reply names no page; the message then falls back on the server address.
   */
  registrationUrl: string | null;
  /** What the friend enters to sign in, for a server that names no such page. */
  serverAddress?: string | null;
}

export interface InvitationRegister {
  invitations: readonly InvitationRecord[];
}

/** The newest first. */
const inOrder = (records: readonly InvitationRecord[]): InvitationRecord[] =>
  [...records].sort(
    (a, b) =>
      Date.parse(b.createdAt) - Date.parse(a.createdAt) ||
      compareText(a.email, b.email) ||
      compareText(a.id, b.id),
  );

export function parseInvitationRegister(reply: unknown, known: KnownOfInvitation): InvitationRegister {
  const members = membersOf(reply);
  const nested = isRecord(members.data) ? members.data.invitations : undefined;
  // A bare array is taken first, then `invitations`, `invites` and `data.invitations`. Only null
  // or undefined passes the search on, so an `invitations` member that is an object is refused
  // even if `invites` holds a list.
  const list = Array.isArray(reply) ? reply : (members.invitations ?? members.invites ?? nested);
  if (!Array.isArray(list)) throw new Error('The invitation server returned an invalid invitation list.');
  // One record that fails to parse fails the whole list; none is dropped silently.
  return { invitations: inOrder(list.map((value) => parseInvitationRecord(value, known))) };
}

/** The record that a reply carries under one of its usual names. */
export function invitationIn(reply: unknown): Record<string, unknown> | undefined {
  // Members that aren't records are passed over: with `invitation` null and a record under `data`,
  // the latter is returned.
  return isRecord(reply) ? [reply.invitation, reply.invite, reply.data].find(isRecord) : undefined;
}

export function parseInvitationIssue(reply: unknown, known: KnownOfInvitation): InvitationIssue {
  if (!isRecord(reply)) throw new Error('The invitation server returned an invalid result.');
  const record = invitationIn(reply);
  if (!record) throw new Error('The invitation server returned no invitation record.');
  // Codes beside the record come before those inside it. Without a code the issue is useless to
  // the friend, so it throws even though the record itself was found.
  const code = given(reply.code, reply.inviteCode, reply.invitationCode, record.code, record.inviteCode);
  if (!code) throw new Error('The invitation server did not return the new invitation code.');
  return {
    invitation: parseInvitationRecord(record, known),
    code,
    registrationUrl: given(reply.registrationUrl, reply.registerUrl, record.registrationUrl),
  };
}

/** Takes a newer record in; who accepted stays known when it no longer says so. */
function upsertInvitationRecord(
  invitations: readonly InvitationRecord[],
  record: InvitationRecord,
): InvitationRecord[] {
  const old = invitations.find(({ id }) => id === record.id);
  // The first known creation time stays, because a reply may omit it and the list is sorted by it.
  // The acceptance fields fall back one by one, just where the newer record has null or undefined.
  const merged = old
    ? {
        ...record,
        createdAt: old.createdAt,
        acceptedAt: record.acceptedAt ?? old.acceptedAt,
        acceptedByUserId: record.acceptedByUserId ?? old.acceptedByUserId,
        acceptedByEmail: record.acceptedByEmail ?? old.acceptedByEmail,
      }
    : record;
  // The old entry is removed by identity and the merged one sorted in, so an update doesn't leave
  // a duplicate behind.
  return inOrder([...invitations.filter((other) => other !== old), merged]);
}

export const mergeInvitationMutation = (
  { invitations }: InvitationRegister,
  record: InvitationRecord,
): InvitationRegister => ({ invitations: upsertInvitationRecord(invitations, record) });
