/*
 * Builds what is handed to a mail or messaging app for an invitation, and decides which buttons
 * its row offers. The email link, the WhatsApp link and the share payload carry the same message
 * text, so a change to it reaches them all. Nothing is opened or sent here: the functions return
 * values, and the outcome of opening a composer is written onto a copy of the record.
 */
import { type InvitationRecord, invitationStatusAt } from './invitation';
import type { InvitationIssue } from './register';

const APP_NAME = 'TallowVane';

/** A message that was handed to another app. */
export interface ComposerOutcome {
  channel: 'email' | 'whatsapp' | 'system-share';
  occurredAt: string;
}

/** Where the friend finds the server; nothing where nobody knows an address that leads there from elsewhere. */
const whereToGo = ({ registrationUrl, serverAddress }: InvitationIssue): string[] => {
  // A registration page wins over the server address, so the message never names both.
  if (registrationUrl) return [`Register: ${registrationUrl}`];
  return serverAddress ? [`Server address: ${serverAddress}`] : [];
};

export function buildInvitationMessage(issue: InvitationIssue): string {
  const { invitation, code } = issue;
  // `2026-05-14T06:00:00.000Z` becomes `2026-05-14 06:00:00 UTC`. A time with other milliseconds
  // keeps its fraction and the Z.
  const expires = invitation.expiresAt.replace('T', ' ').replace(/\.000Z$/, ' UTC');
  return [
    `${APP_NAME} invitation`,
    '',
    `Email: ${invitation.email}`,
    `Invitation code: ${code}`,
    `Expires: ${expires}`,
    ...whereToGo(issue),
    '',
    'This invitation can only be accepted using the email address shown above.',
  ].join('\n');
}

export function buildEmailComposerUrl(issue: InvitationIssue): string {
  // Each part is encoded on its own, so an `&` or a line break in the message can't cut the body
  // short or start another field.
  const [to, subject, text] = [
    issue.invitation.email,
    `${APP_NAME} invitation`,
    buildInvitationMessage(issue),
  ].map(encodeURIComponent);
  return `mailto:${to}?subject=${subject}&body=${text}`;
}

export const buildWhatsAppComposerUrl = (issue: InvitationIssue): string =>
  `whatsapp://send?text=${encodeURIComponent(buildInvitationMessage(issue))}`;

export const buildInvitationSharePayload = (issue: InvitationIssue) => ({
  title: `${APP_NAME} invitation for ${issue.invitation.email}`,
  message: buildInvitationMessage(issue),
});

export function applyComposerOutcome(
  record: InvitationRecord,
  { channel, occurredAt }: ComposerOutcome,
): InvitationRecord {
  // WhatsApp and the system's share sheet are noted under the same field; just email has its own.
  const opened = channel === 'email' ? 'lastEmailComposerOpenedAt' : 'lastShareSheetOpenedAt';
  return { ...record, updatedAt: occurredAt, [opened]: occurredAt };
}

export interface InvitationRowAction {
  id: 'email' | 'whatsapp' | 'reissue' | 'revoke';
  label: string;
  enabled: boolean;
  /** The code in force isn't known here: only the server's digest of it is. */
  requiresNewCode: boolean;
  /** Why it isn't enabled. */
  reason: string | null;
}

/** What can be done with an invitation, in the order of its buttons. */
export function invitationRegisterActions(
  record: InvitationRecord,
  hasCode: boolean,
  now: string | number,
): InvitationRowAction[] {
  const status = invitationStatusAt(record, now);
  // Expired and revoked invitations stay enabled, since a new code can bring them back.
  const enabled = status !== 'accepted';
  // An active invitation whose code is at hand can be shared as it is. Without the code, or once
  // expired or revoked, it needs a reissue first. An accepted one gets false, so its disabled
  // buttons keep their plain labels.
  const requiresNewCode = enabled && (!hasCode || status !== 'active');
  const reason = enabled ? null : 'The invitation was already accepted and the account exists.';
  const isActive = status === 'active';
  const prefix = requiresNewCode ? 'REISSUE & ' : '';
  return [
    { id: 'email', label: `${prefix}OPEN EMAIL`, enabled, requiresNewCode, reason },
    { id: 'whatsapp', label: `${prefix}SHARE VIA WHATSAPP`, enabled, requiresNewCode, reason },
    { id: 'reissue', label: 'REISSUE CODE', enabled, requiresNewCode: false, reason },
    {
      id: 'revoke',
      label: 'REVOKE',
      enabled: isActive,
      requiresNewCode: false,
      reason: isActive ? null : 'Only an active invitation can be revoked.',
    },
  ];
}
