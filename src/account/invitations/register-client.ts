/*
 * Sends invitation requests through the `request` function it is given and turns each reply into a
 * parsed record. Reissuing and revoking first judge the record's status against the phone's clock,
 * so a record that fails this check throws before anything is sent. Replies may leave fields out,
 * so the email and creation time already held fill the gaps. No list is kept here: callers pass
 * the register in, and storing what comes back is left to them.
 */
import type { ServerRequest } from '../../shared/server-request';
import { nowIso } from '../../shared/times';
import {
  type InvitationRecord,
  invitationStatusAt,
  type KnownOfInvitation,
  parseInvitationRecord,
  validateInvitationEmail,
} from './invitation';
import {
  type InvitationIssue,
  type InvitationRegister,
  invitationIn,
  parseInvitationIssue,
  parseInvitationRegister,
} from './register';
import { applyComposerOutcome, type ComposerOutcome } from './sharing';

/**
 * The id is encoded so that it stays one path segment: `a/b` gives `/invites/a%2Fb/revoke`.
 */
const pathOf = ({ id }: InvitationRecord, action: string) => `/invites/${encodeURIComponent(id)}/${action}`;

/** What the server's answer may leave out of a record that is known already. */
const knownOf = ({ email, createdAt }: InvitationRecord, now: string) => ({
  now,
  fallbackEmail: email,
  fallbackCreatedAt: createdAt,
});

/**
 * An empty object is truthy and goes out as `{}`, while a call without an argument leaves the body
 * undefined.
 */
const post = (body?: object) => ({ method: 'POST', body: body && JSON.stringify(body) });

/** The invitations of the server that the owner is signed in to. */
export function createInvitationRegisterClient(request: ServerRequest, serverAddress: () => string | null) {
  // The address is asked for once the reply is in, not when the client is created.
  const issueIn = (reply: unknown, known: KnownOfInvitation): InvitationIssue => ({
    ...parseInvitationIssue(reply, known),
    serverAddress: serverAddress(),
  });

  async function reissue(record: InvitationRecord): Promise<InvitationIssue> {
    if (invitationStatusAt(record, nowIso()) === 'accepted') {
      throw new Error('This invitation was already accepted and cannot be reissued.');
    }
    const reply = await request(pathOf(record, 'reissue'), post({}));
    return issueIn(reply, knownOf(record, nowIso()));
  }

  return {
    reissue,

    async list(): Promise<InvitationRegister> {
      return parseInvitationRegister(await request('/invites'), { now: nowIso() });
    },

    /** An address has one invitation: a known one gets a new code. */
    async createOrReissue({ invitations }: InvitationRegister, typedEmail: string): Promise<InvitationIssue> {
      const email = validateInvitationEmail(typedEmail);
      // The comparison is exact, so it relies on both addresses having the same normalized form.
      // If the match was already accepted, `reissue` throws and no second invitation is requested.
      const known = invitations.find((record) => record.email === email);
      if (known) return reissue(known);
      const now = nowIso();
      const reply = await request('/invites', post({ email, profilePreset: null }));
      return issueIn(reply, { now, fallbackEmail: email });
    },

    async revoke(record: InvitationRecord): Promise<InvitationRecord> {
      if (invitationStatusAt(record, nowIso()) !== 'active') {
        throw new Error('Only an active invitation can be revoked.');
      }
      const told = invitationIn(await request(pathOf(record, 'revoke'), post()));
      if (!told) throw new Error('The invitation server returned no invitation record.');
      const revoked = parseInvitationRecord(told, knownOf(record, nowIso()));
      // A reply that merely arrives isn't proof: the parsed record itself has to say revoked.
      if (revoked.status !== 'revoked') throw new Error('The invitation server did not confirm revocation.');
      return revoked;
    },

    /** Notes on the server that a message was begun; whether it was sent, nobody knows. */
    async recordComposerOutcome(
      record: InvitationRecord,
      outcome: ComposerOutcome,
    ): Promise<InvitationRecord> {
      const { channel, occurredAt } = outcome;
      const reply = await request(
        pathOf(record, 'share-events'),
        post({ channel, event: 'composer_opened', occurredAt }),
      );
      // A reply without a record still counts as noted, and the outcome is then written onto the
      // record held here. A failed request rejects instead.
      const told = invitationIn(reply);
      return told
        ? parseInvitationRecord(told, knownOf(record, occurredAt))
        : applyComposerOutcome(record, outcome);
    },
  };
}
