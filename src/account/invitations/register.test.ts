/*
 * Checks how server replies become invitation records, how a newer record is merged into the
 * register, and what message and buttons follow from the result. Replies go through the real
 * parsers with a fixed time, so statuses and order don't depend on the day the tests run.
 */
import { expect, test } from 'vitest';
import type { InvitationRecord } from './invitation';
import { mergeInvitationMutation, parseInvitationIssue, parseInvitationRegister } from './register';
import { buildInvitationMessage, invitationRegisterActions } from './sharing';

const NOW = '2026-05-01T06:00:00.000Z';
/**
 * The mixed case and spaces in the email are deliberate: the tests expect it trimmed and in lower
 * case. The times lack milliseconds, which the parsed ones have.
 */
const RECORD = {
  id: 'one',
  email: ' Friend@Example.com ',
  createdAt: '2026-04-30T06:00:00Z',
  expiresAt: '2026-05-14T06:00:00Z',
};
/**
 * Overrides single fields of the sample, so each case names just what matters to it.
 */
const read = (change: object): InvitationRecord =>
  parseInvitationRegister([{ ...RECORD, ...change }], { now: NOW }).invitations[0]!;

// Evidence outweighs the status word: two uses of two mean accepted even when the count is text,
// and a revocation time beats `accepted`. A `maxUses` of 0 doesn't mean used up, and an expiry
// equal to the present moment has already passed.
test.each([
  ['active', { status: 'ACTIVE', maxUses: 0 }],
  ['accepted', { status: 'active', maxUses: 2, uses: '2' }],
  ['accepted', { acceptedBy: { id: 'account' } }],
  ['revoked', { status: 'accepted', revokedAt: NOW }],
  ['revoked', { status: 'active', revoked: true }],
  ['expired', { status: 'active', expiresAt: NOW }],
])('an invitation is %s by what the server says of it: %j', (status, change) => {
  expect(read(change)).toMatchObject({ email: 'friend@example.com', status });
});

test.each([[[RECORD]], [{ invites: [RECORD] }], [{ data: { invitations: [RECORD] } }]])(
  'finds the list in %j',
  (reply) => {
    expect(parseInvitationRegister(reply, { now: NOW }).invitations).toHaveLength(1);
  },
);

// `items` isn't among the names under which a list is looked for, so the reply is refused rather
// than read as an empty register.
test.each([
  ['no list', { items: [RECORD] }, 'The invitation server returned an invalid invitation list.'],
  ['no id', [{ ...RECORD, id: 7 }], 'The invitation server returned a record without an id.'],
  ['no end', [{ ...RECORD, expiresAt: 'soon' }], 'The invitation server returned an invalid expiry time.'],
])('refuses a register with %s', (_, reply, message) => {
  expect(() => parseInvitationRegister(reply, { now: NOW })).toThrow(message);
});

test('writes the invitation with all that the friend needs', () => {
  const issue = parseInvitationIssue(
    { invite: RECORD, inviteCode: ' c0de ', registerUrl: 'https://range.example' },
    { now: NOW },
  );
  expect(buildInvitationMessage(issue).split('\n')).toEqual([
    'TallowVane invitation',
    '',
    'Email: friend@example.com',
    'Invitation code: c0de',
    'Expires: 2026-05-14 06:00:00 UTC',
    'Register: https://range.example',
    '',
    'This invitation can only be accepted using the email address shown above.',
  ]);
  // A code has to be text: the number 7 counts as no code at all.
  expect(() => parseInvitationIssue({ invite: RECORD, code: 7 }, { now: NOW })).toThrow(
    'The invitation server did not return the new invitation code.',
  );
});

test.each([
  [{ registrationUrl: 'https://range.example' }, 'Register: https://range.example'],
  [{}, 'Server address: https://api.range.example/api/v1'],
  [{ serverAddress: null }, ''],
])('says where to go as far as somebody knows: %j', (known, line) => {
  const issue = parseInvitationIssue({ invite: RECORD, inviteCode: 'c0de' }, { now: NOW });
  const serverAddress = 'https://api.range.example/api/v1';
  const lines = buildInvitationMessage({ ...issue, serverAddress, ...known }).split('\n');
  // Index 5 follows the title, a blank line, email, code and expiry. With no address known, the
  // blank line before the closing sentence moves up into that place.
  expect(lines[5]).toBe(line);
});

test('a newer record keeps what it leaves out, and the newest invitation stands first', () => {
  const register = { invitations: [read({ acceptedByEmail: 'friend@example.com' })] };
  const other = read({ id: 'two', email: 'other@example.com', createdAt: NOW });
  // The second merge brings `one` back with a later creation time and no acceptor. The old
  // creation time must survive, or both records would stand at NOW and the order would fall to
  // comparing emails.
  const merged = mergeInvitationMutation(mergeInvitationMutation(register, other), read({ createdAt: NOW }));
  expect(merged.invitations).toMatchObject([
    { id: 'two' },
    { id: 'one', acceptedByEmail: 'friend@example.com', createdAt: '2026-04-30T06:00:00.000Z' },
  ]);
});

test('an invitation that ran out while it was listed gets a new code before it is shared', () => {
  const labels = (now: string, hasCode: boolean) =>
    invitationRegisterActions(read({}), hasCode, now).map(({ label, enabled }) => (enabled ? label : ''));
  // NOW lies before the expiry on 14 May, the June time after it. A disabled button shows as an
  // empty label, as revoking does once the invitation has expired.
  expect(labels(NOW, true)).toEqual(['OPEN EMAIL', 'SHARE VIA WHATSAPP', 'REISSUE CODE', 'REVOKE']);
  expect(labels('2026-06-01T06:00:00.000Z', true)).toEqual([
    'REISSUE & OPEN EMAIL',
    'REISSUE & SHARE VIA WHATSAPP',
    'REISSUE CODE',
    '',
  ]);
  expect(labels(NOW, false)[0]).toBe('REISSUE & OPEN EMAIL');
});
