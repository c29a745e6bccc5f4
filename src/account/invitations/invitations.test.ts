import { expect, onTestFinished, test, vi } from 'vitest';
import { OWNER } from '../../../local-server/testing';
import { connectedApp } from '../testing/connected-app';
import { createInvitations, FRIENDS_EMAIL } from './invitations';

const FRIEND = 'friend@example.com';

/** The owner's app with its register, on a phone that has the given apps. */
async function ownersApp(apps: string[] = []) {
  const opened: string[] = [];
  const shared: string[] = [];
  const app = await connectedApp({}, () => ({
    links: {
      async open(address) {
        if (!apps.includes(new URL(address).protocol)) throw new Error('No app takes this address.');
        opened.push(address);
      },
      openAppSettings: async () => {},
    },
    sharing: {
      available: async () => true,
      file: async () => {},
      async text(message) {
        shared.push(message);
        return 'shared';
      },
    },
  }));
  const invitations = app.core.subject(createInvitations);
  onTestFinished(invitations.watch());
  app.core.session.happened({ type: 'roleLearned', role: 'owner' });
  await vi.waitUntil(() => !invitations.getState().loading);
  const first = () => invitations.getState().register.invitations[0]!;
  return {
    ...app,
    ...invitations,
    opened,
    shared,
    first,
    code: () => invitations.getState().codes[first().id]?.code,
    async invite(email: string) {
      app.core.drafts.setState({ [FRIENDS_EMAIL]: email });
      await invitations.createInvitation();
    },
    register: (email: string, inviteCode = '') =>
      app.ask('POST /auth/register', { ...OWNER, email, inviteCode }),
  };
}

test('an invitation lets the friend in, once, and shows who came', async () => {
  const { invite, code, register, first, refreshInvitations, shown } = await ownersApp();
  await invite(FRIEND);
  const former = code();
  await invite(' FRIEND@example.com ');
  expect(await register(FRIEND, former)).toMatchObject({ status: 403 });
  expect(await register(FRIEND, code())).toMatchObject({ status: 201 });
  await refreshInvitations();
  expect(first()).toMatchObject({ status: 'accepted', acceptedByEmail: FRIEND });
  await invite(FRIEND);
  expect(shown.at(-1)).toMatchObject({
    title: 'Invitation failed',
    message: 'This invitation was already accepted and cannot be reissued.',
  });
});

test('a refusal brings the register up to date: the friend came in with the code meanwhile', async () => {
  const { invite, code, register, first, shown } = await ownersApp();
  await invite(FRIEND);
  await register(FRIEND, code());
  expect(first().status).toBe('active');
  await invite(FRIEND);
  expect(shown.at(-1)).toMatchObject({ title: 'Invitation failed' });
  await vi.waitUntil(() => first().status === 'accepted');
});

test('a revoked code lets nobody in, until a new one is issued', async () => {
  const { invite, code, register, first, revokeInvitation, reissueInvitation, getState, shown } =
    await ownersApp();
  await invite(FRIEND);
  const former = code();
  revokeInvitation(first());
  shown
    .at(-1)
    ?.buttons?.find(({ label }) => label === 'Revoke')
    ?.onPress?.();
  await vi.waitUntil(() => first().status === 'revoked');
  expect(getState().codes[first().id]).toBeNull();
  expect(await register(FRIEND, former)).toMatchObject({ status: 403 });
  await reissueInvitation(first());
  expect(await register(FRIEND, code())).toMatchObject({ status: 201 });
});

test('a message goes to the app that the phone has, and is noted', async () => {
  const { invite, first, openInvitationComposer, opened, shared, shown } = await ownersApp(['mailto:']);
  await invite(FRIEND);
  await openInvitationComposer(first(), 'email');
  expect(opened).toEqual([expect.stringMatching(/^mailto:friend%40example\.com\?subject=TallowVane%20inv/)]);
  expect(shown.at(-1)).toMatchObject({ message: 'Email composer opened. Delivery has not been confirmed.' });
  await openInvitationComposer(first(), 'whatsapp');
  expect(shared).toEqual([expect.stringContaining('Invitation code: ')]);
  expect(first()).toMatchObject({
    lastEmailComposerOpenedAt: expect.any(String),
    lastShareSheetOpenedAt: expect.any(String),
  });
});

test('without the server the register stays, and the codes leave with the account', async () => {
  const { invite, first, reissueInvitation, connection, shown, account, getState } = await ownersApp();
  await invite(FRIEND);
  connection.isLost = true;
  await reissueInvitation(first());
  expect(shown.at(-1)).toMatchObject({
    title: 'Reissue failed',
    message: 'The server could not be reached. Check your connection.',
  });
  expect(first()).toMatchObject({ email: FRIEND, status: 'active' });
  connection.isLost = false;
  await account.signOut();
  expect(getState()).toMatchObject({ register: { invitations: [] }, codes: {} });
});
