import { isoTimeOrNull } from '../../shared/record-integrity';
import { isRecord, textOf } from '../../shared/stored-values';

// Servers of several releases name the same things differently; here they get their one name.

const STATUSES = ['active', 'accepted', 'expired', 'revoked'] as const;
export type InvitationStatus = (typeof STATUSES)[number];

/** One friend's way in. Its code is no part of it: that is known only where it was made, and not for long. */
export interface InvitationRecord {
  id: string;
  email: string;
  /** As it was when the record was read: see `invitationStatusAt`. */
  status: InvitationStatus;
  profilePreset: string | null;
  createdAt: string;
  updatedAt: string;
  expiresAt: string;
  acceptedAt: string | null;
  acceptedByUserId: string | null;
  acceptedByEmail: string | null;
  revokedAt: string | null;
  lastEmailComposerOpenedAt: string | null;
  lastShareSheetOpenedAt: string | null;
  maxUses: number;
  uses: number;
}

/** What the app knows already of a record that the server may leave incomplete. */
export interface KnownOfInvitation {
  /** The time in force. */
  now: string;
  fallbackEmail?: string;
  fallbackCreatedAt?: string;
}

const LONGEST_EMAIL = 320;

export const normalizeInvitationEmail = (value: unknown): string => textOf(value).trim().toLowerCase();

export function validateInvitationEmail(value: unknown): string {
  const email = normalizeInvitationEmail(value);
  if (email.length <= LONGEST_EMAIL && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return email;
  throw new Error('Enter the email address that will use this invitation.');
}

export function invitationStatusAt(record: InvitationRecord, now: string | number): InvitationStatus {
  const nowMs = typeof now === 'number' ? now : Date.parse(now);
  if (Number.isNaN(nowMs)) throw new Error('A valid current time is required.');
  const { status, revokedAt, acceptedAt, acceptedByUserId, maxUses, uses, expiresAt } = record;
  if (status === 'revoked' || revokedAt) return 'revoked';
  if (status === 'accepted' || acceptedAt || acceptedByUserId || uses >= maxUses) return 'accepted';
  if (status === 'expired' || Date.parse(expiresAt) <= nowMs) return 'expired';
  return 'active';
}

/** The first of the values that is a text and says something, without the blanks around it. */
export function given(...values: unknown[]): string | null {
  const said = values.find((value): value is string => typeof value === 'string' && value.trim() !== '');
  return said?.trim() ?? null;
}

function requiredTime(value: string | null, name: string): string {
  const time = isoTimeOrNull(value);
  if (!time) throw new Error(`The invitation server returned an invalid ${name} time.`);
  return time;
}

function count(value: unknown, otherwise: number): number {
  const number = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value;
  return Number.isSafeInteger(number) && (number as number) >= 0 ? (number as number) : otherwise;
}

export function parseInvitationRecord(
  value: unknown,
  { now, fallbackEmail, fallbackCreatedAt = now }: KnownOfInvitation,
): InvitationRecord {
  if (!isRecord(value)) throw new Error('The invitation server returned an invalid record.');
  const id = given(value.id, value.invitationId);
  if (!id) throw new Error('The invitation server returned a record without an id.');
  const email = validateInvitationEmail(given(value.email, value.invitationEmail, fallbackEmail));
  const createdAt = requiredTime(given(value.createdAt, fallbackCreatedAt), 'creation');
  const expiresAt = requiredTime(given(value.expiresAt, value.expiry), 'expiry');
  const updatedAt = requiredTime(given(value.updatedAt, createdAt), 'update');
  const accepting = [value.acceptedBy, value.acceptedAccount, value.user].find(isRecord) ?? {};
  const acceptedByEmail = given(value.acceptedByEmail, accepting.email, accepting.username);
  const revokedAt = isoTimeOrNull(given(value.revokedAt));
  const told = given(value.status)?.toLowerCase();
  const record: InvitationRecord = {
    id,
    email,
    status: value.revoked === true ? 'revoked' : (STATUSES.find((status) => status === told) ?? 'active'),
    profilePreset: given(value.profilePreset),
    createdAt,
    updatedAt,
    expiresAt,
    acceptedAt: isoTimeOrNull(given(value.acceptedAt)),
    acceptedByUserId: given(value.acceptedByUserId, accepting.id, accepting.userId),
    acceptedByEmail: acceptedByEmail && validateInvitationEmail(acceptedByEmail),
    revokedAt,
    lastEmailComposerOpenedAt: isoTimeOrNull(
      given(value.lastEmailComposerOpenedAt, value.lastEmailRequestedAt),
    ),
    lastShareSheetOpenedAt: isoTimeOrNull(given(value.lastShareSheetOpenedAt, value.lastSharedAt)),
    maxUses: Math.max(1, count(value.maxUses, 1)),
    uses: count(value.uses, 0),
  };
  return { ...record, status: invitationStatusAt(record, now) };
}
