/*
 * Tests how a new account takes back an id from before the server lost its data. The first test
 * follows what moves with the account: its record, its role and the session that asked. The table
 * after it goes through the cases that are refused and checks that the account is left as it was.
 */
import { expect, test } from 'vitest';
import { openBarePhone } from '../load-development/testing';
import { OWNER, startServerWithOwner } from '../testing';

/**
 * It has the right form, 32 hex digits, and belongs to no account on a fresh server.
 */
const FORMER = { accountId: '0123456789abcdef0123456789abcdef' };

test('a new account gets the id back that its phone knows, with its record and this one sign-in', async () => {
  const { ask, owner, signIn } = await startServerWithOwner();
  const { id } = (await ask('GET /me', undefined, owner)).body.user;
  const browser = await signIn('POST /auth/login', OWNER);
  await ask('GET /beta/state', undefined, browser);
  const state = {
    rifles: [{ id: 'rifle-1' }],
    loads: [],
    ownerAccountId: id,
    personalItemTombstones: [{ accountScopeHash: 'sealed with the id' }],
  };
  // The write names revision 1, which it builds on, and makes revision 2. The record is still at 2
  // after the id has changed, so the rewrite doesn't count as a revision of its own.
  await ask('PUT /beta/state', { state }, { ...browser, 'If-Match': 'W/"1"' });

  const taken = await ask('POST /auth/former-account', FORMER, owner);
  expect(taken).toMatchObject({ status: 200, body: { user: { id: FORMER.accountId, role: 'owner' } } });
  const record = (await ask('GET /beta/state', undefined, owner)).body;
  expect(record).toMatchObject({
    revision: 2,
    state: { rifles: state.rifles, ownerAccountId: FORMER.accountId },
  });
  expect(record.state).not.toHaveProperty('personalItemTombstones');
  // The other session is ended, though the account's sessions move to the new id. That device has
  // to sign in again and learns the id from the reply, as the next line shows.
  expect((await ask('GET /me', undefined, browser)).status).toBe(401);
  expect((await ask('POST /auth/login', OWNER)).body.user.id).toBe(FORMER.accountId);
});

type Started = Awaited<ReturnType<typeof startServerWithOwner>>;

// Each case prepares the server and returns the id to ask for. With undefined, `FORMER` is asked
// for: that id is fine, and the account itself is what stands in the way.
test.each<[string, (started: Started) => Promise<{ accountId: unknown } | undefined>]>([
  [
    'another account’s id',
    async ({ ask, addMember }) => {
      const friend = await addMember('friend@example.com');
      return { accountId: (await ask('GET /me', undefined, friend)).body.user.id };
    },
  ],
  ['what is no id', async () => ({ accountId: 'owner' })],
  ['a list', async () => ({ accountId: [FORMER.accountId] })],
  [
    'a second one',
    async ({ ask, owner }) => {
      // This one succeeds and takes the account off the list of new ones, so there is no second
      // time.
      await ask('POST /auth/former-account', { accountId: 'f'.repeat(32) }, owner);
      return undefined;
    },
  ],
  [
    'one once it has load development',
    async (started) => {
      // Leaves rows for the account in a table that can't move with it.
      await openBarePhone(started, started.owner);
      return undefined;
    },
  ],
])('no account gets %s', async (_, prepare) => {
  const started = await startServerWithOwner();
  const { ask, owner } = started;
  const wanted = (await prepare(started)) ?? FORMER;
  // Read after the preparation, because the account may already have another id by then. The same
  // session must still see the same account after the refusal.
  const { body } = await ask('GET /me', undefined, owner);
  expect(await ask('POST /auth/former-account', wanted, owner)).toMatchObject({ status: 409 });
  expect((await ask('GET /me', undefined, owner)).body).toEqual(body);
});
