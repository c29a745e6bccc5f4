/*
 * Tests accounts, sign-in and sessions, mostly through requests to a whole server. Clocks are
 * passed in as functions over a local variable, so that days or minutes pass by assignment. Two
 * tests hold something back on purpose, a request body and a password check, to prove that what
 * was true at the start is checked again at the end. The last one runs two servers in turn on one
 * data folder.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { nodeDatabases } from '../../src/platform/database.node';
import { createLocalServer } from '../server';
import { OWNER, startServer, startServerWithOwner } from '../testing';
import { openAccounts } from './accounts';

const DAY_MS = 24 * 60 * 60_000;

test('the first account owns the server, every other one needs the invitation made for its address', async () => {
  const { ask, signIn } = startServer();
  expect((await ask('GET /auth/status')).body).toEqual({ bootstrapRequired: true });

  // Both requests are under way at once and either may win. The statuses are therefore sorted, and
  // the owner's address is taken from whichever reply has 201.
  const firsts = await Promise.all([
    ask('POST /auth/bootstrap', OWNER),
    ask('POST /auth/bootstrap', { ...OWNER, email: 'second@example.com' }),
  ]);
  expect(firsts.map(({ status }) => status).sort()).toEqual([201, 409]);
  expect((await ask('GET /auth/status')).body).toEqual({ bootstrapRequired: false });

  const { email } = firsts.find(({ status }) => status === 201)!.body.user;
  const owner = await signIn('POST /auth/login', { ...OWNER, email });
  const { code } = (await ask('POST /invites', { email: ' Friend@Example.com' }, owner)).body;
  const register = (email: string, inviteCode: string) =>
    ask('POST /auth/register', { ...OWNER, email, inviteCode });
  expect(await register('friend@example.com', '')).toMatchObject({ status: 403 });
  // The right code with a slip in the address: a new code wouldn't help.
  expect(await register('other@example.com', code)).toMatchObject({
    status: 403,
    body: { message: expect.stringMatching(/not valid for other@example\.com\. Check both/) },
  });
  // The code has 16 hex digits. This makes four groups of four in capitals, each followed by a
  // space, and registration has to accept that too.
  const copied = code.toUpperCase().replace(/.{4}/g, '$& ');
  const friend = await register('friend@example.com', copied);
  expect(friend).toMatchObject({
    status: 201,
    body: { user: { email: 'friend@example.com', role: 'member' } },
  });
  // The accepted invitation is noticed before the taken address is, so the reply says to sign in
  // and not merely that the address has an account.
  const again = await register('friend@example.com', code);
  expect(again).toMatchObject({ status: 409, body: { message: expect.stringContaining('Sign in to it.') } });

  const member = { Authorization: `Bearer ${friend.body.token}` };
  expect(await ask('POST /invites', { email: 'more@example.com' }, member)).toMatchObject({ status: 403 });
});

// Each row replaces some fields of a valid form, so only the named flaw can cause the refusal. The
// short password has 11 characters, one below the limit. The long email has 1012 against 320
// allowed, and the long form exceeds the 10,000 bytes that are read at all, hence 413 in place of
// 422.
test.each([
  ['an email without a server', { email: 'owner' }, 422, 'Enter a complete email address.'],
  [
    'an address that only looks like the one',
    { email: 'owner@example.com\u00001' },
    422,
    'Enter a complete email address.',
  ],
  ['an unseen character', { email: 'own\u200ber@example.com' }, 422, 'Enter a complete email address.'],
  [
    'a list for a password',
    { password: ['a long enough', 'phrase'] },
    422,
    'Use a password of at least 12 characters.',
  ],
  ['a short password', { password: 'eleven char' }, 422, 'Use a password of at least 12 characters.'],
  ['an endless email', { email: `${'o'.repeat(1000)}@example.com` }, 422, 'Enter a complete email address.'],
  ['an endless form', { displayName: 'o'.repeat(1e6) }, 413, 'This request is too large for the server.'],
])('refuses a new account with %s, in words that sign-in shows', async (_, given, status, message) => {
  const { ask } = startServer();
  const reply = await ask('POST /auth/bootstrap', { ...OWNER, ...given });
  // Both fields carry the same words, for clients that read one or the other.
  expect(reply).toMatchObject({ status, body: { message, detail: message } });
});

test('slows down guessing, for one account only and never for long', async () => {
  // A clock of its own, apart from `now`: waiting times must not depend on the time of day being
  // right.
  let nowMs = 0;
  const { ask, addMember } = await startServerWithOwner({ steadyNow: () => nowMs });
  await addMember('friend@example.com');
  const signIn = async (email: string, password: string) =>
    (await ask('POST /auth/login', { email, password })).status;

  // Sent together, so the count has to go up before a password check ends. Counting only finished
  // failures would let all 20 through.
  const guesses = await Promise.all(Array.from({ length: 20 }, () => signIn(OWNER.email, 'wrong password')));
  expect(guesses.filter((status) => status === 401)).toHaveLength(5);
  expect(guesses.filter((status) => status === 429)).toHaveLength(15);
  // Even the right password is turned away here, otherwise a guesser could tell a hit in spite of
  // the limit. The friend has the same password but another address, and isn't held up.
  expect(await signIn(OWNER.email, OWNER.password)).toBe(429);
  expect(await signIn('friend@example.com', OWNER.password)).toBe(200);

  // One minute frees one attempt, however many have failed before. Each of the 50 guesses is
  // answered with 401, not 429, and the owner gets in a minute after the last one.
  for (let guess = 0; guess < 50; guess += 1) {
    nowMs += 60_000;
    expect(await signIn(OWNER.email, 'wrong password')).toBe(401);
  }
  nowMs += 60_000;
  expect(await signIn(OWNER.email, OWNER.password)).toBe(200);
});

test('a session lasts while it is used, even past a wrong clock, and ends with signing out', async () => {
  let nowMs = 0;
  const { ask, owner, signIn } = await startServerWithOwner({ now: () => nowMs });
  const unused = await signIn('POST /auth/login', OWNER);
  const isOpen = async (session: Record<string, string>) =>
    (await ask('GET /state', undefined, session)).status === 200;

  // The owner's session is used every 60 days and stays open. The unused one is 180 days old at
  // the end and has run out, so the time counts from the last use and not from the sign-in.
  for (const day of [60, 120, 180]) {
    nowMs = day * DAY_MS;
    expect(await isOpen(owner)).toBe(true);
  }
  expect(await isOpen(unused)).toBe(false);

  const inUse = nowMs;
  // The clock jumps ahead by 1000 days and is then set right. The session is refused meanwhile but
  // must not be deleted, not even by the new sign-in, which would be a natural moment for clearing
  // old ones.
  nowMs += 1000 * DAY_MS;
  expect(await isOpen(owner)).toBe(false);
  await signIn('POST /auth/login', OWNER);
  nowMs = inUse;
  expect(await isOpen(owner)).toBe(true);

  expect((await ask('POST /auth/logout', undefined, owner)).status).toBe(204);
  expect(await isOpen(owner)).toBe(false);
});

test('a new address or password takes effect at once and signs out the other devices', async () => {
  const { ask, owner, signIn, addMember } = await startServerWithOwner();
  await addMember('friend@example.com');
  const otherDevice = await signIn('POST /auth/login', OWNER);
  const before = (await ask('GET /me', undefined, owner)).body.user;
  const change = (body: unknown) => ask('PATCH /auth/account', body, owner);

  // Two different refusals: this address has an account, while the next one is merely promised by
  // an active invitation. Revoking that invitation makes the address free.
  expect(await change({ email: 'friend@example.com' })).toMatchObject({ status: 409 });
  const { body: invited } = await ask('POST /invites', { email: 'new@example.com' }, owner);
  expect(await change({ email: 'new@example.com' })).toMatchObject({ status: 409 });
  await ask(`POST /invites/${invited.invitation.id}/revoke`, {}, owner);
  const email = 'new@example.com';
  expect((await change({ email: 'New@example.com' })).body.user).toEqual({
    ...before,
    email,
    username: email,
  });
  // A new address alone leaves the other device signed in. Only a new password, changed next, ends
  // its session.
  expect((await ask('GET /me', undefined, otherDevice)).status).toBe(200);

  await change({ password: 'another long phrase' });
  expect((await ask('GET /me', undefined, otherDevice)).status).toBe(401);
  expect((await ask('GET /me', undefined, owner)).body.user.email).toBe(email);
  // The new address with the old password fails, so the reply shows that the password was replaced
  // and not added.
  expect((await ask('POST /auth/login', { ...OWNER, email })).status).toBe(401);
  expect((await ask('POST /auth/login', { email, password: 'another long phrase' })).status).toBe(200);
});

test('a request that was held back ends with the session that it began in', async () => {
  const { ask, server, owner, signIn } = await startServerWithOwner();
  const thief = await signIn('POST /auth/login', OWNER);
  let sendRest = () => {};
  // The body stays open until `sendRest` is called. The request thus gets past the sign-in check
  // with a valid session and then waits in its handler for the form.
  const body = new ReadableStream({
    start(stream) {
      sendRest = () => {
        stream.enqueue(new TextEncoder().encode('{"password":"the phrase of a thief"}'));
        stream.close();
      };
    },
  });
  // Node demands `duplex: 'half'` for a request whose body is a stream.
  const request = { method: 'PATCH', headers: thief, body, duplex: 'half' };
  const theft = server.request('/api/v1/auth/account', request);
  const password = 'another long phrase';
  // This ends the other session while its request still waits. When the rest arrives, `admit` runs
  // again inside the change and throws 401, so the password set here remains.
  expect((await ask('PATCH /auth/account', { password }, owner)).status).toBe(200);
  sendRest();
  expect((await theft).status).toBe(401);
  expect((await ask('POST /auth/login', { ...OWNER, password })).status).toBe(200);
});

test('a password that is changed while it is checked begins no session', async () => {
  const database = nodeDatabases('').open(':memory:');
  onTestFinished(() => database.close());
  // The lowest cost keeps the hashing short; the test is about order, not strength.
  const accounts = openAccounts({ database, now: Date.now, random: randomBytes }, 1);
  const { id } = await accounts.create({ ...OWNER, displayName: '' }, 'owner', () => {});
  const signIn = () => accounts.withPassword(OWNER.email, OWNER.password, (account) => account.id);
  expect(await signIn()).toBe(id);
  // `withPassword` reads the stored hash before its first await, so it already holds the old one
  // when the next line overwrites the row. The check itself succeeds, but the second look-up by
  // that hash finds nothing.
  const late = signIn();
  database.run("UPDATE accounts SET password = 'another'");
  expect(await late).toBeNull();
});

test('accounts and sessions outlive the server, and its file holds no secret', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'local-server-'));
  onTestFinished(() => rmSync(dataFolder, { recursive: true }));
  const post = { method: 'POST', body: JSON.stringify(OWNER) };

  const first = createLocalServer({ dataFolder });
  const { token } = await (await first.request('/api/v1/auth/bootstrap', post)).json();
  // Closed before the file is read and before the second server opens the same folder.
  await first.close();

  // Latin-1 turns each byte into one character, so a binary file can be searched for plain text.
  // Finding the email proves that the search works at all.
  const file = readFileSync(join(dataFolder, 'tallowvane-server.db'), 'latin1');
  expect(file).toContain(OWNER.email);
  expect(file).not.toContain(OWNER.password);
  expect(file).not.toContain(token);

  const second = createLocalServer({ dataFolder });
  const headers = { Authorization: `Bearer ${token}` };
  expect((await second.request('/api/v1/me', { headers })).status).toBe(200);
  expect((await second.request('/api/v1/auth/login', post)).status).toBe(200);
  await second.close();
});
