/*
 * Drives the whole app without its screens against a local server, through starts, sign-ins,
 * sign-outs and restarts. `phoneWith` holds what outlives one run of the app: the database folder,
 * the secure store and the connection. Each `startApp` builds a new root on top of these, so a
 * second call after `close` is a restart on the same phone.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { OWNER, startServer, startServerWithOwner } from '../../local-server/testing';
import { nodeDatabases } from '../platform/database.node';
import type { Http } from '../platform/http';
import { memorySecureStore, testPlatform } from '../testing/test-platform';
import { createRoot } from './root';

const SERVER = 'https://range.example/api/v1';

/** A phone that keeps its storage when the app starts again, and a server that can be unplugged. */
function phoneWith(server: ReturnType<typeof startServer>['server']) {
  // Each test gets a folder of its own, removed when it finishes, so no record leaks from one test
  // into another.
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-root-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // The address is stored beforehand, so the first start already knows which server to ask.
  const secureStore = memorySecureStore(new Map([['quenlark.server.address', SERVER]]));
  const asked: string[] = [];
  const phone = { online: true, asked, secureStore };
  const http: Http = async (address, request) => {
    // Noted before the connection is checked, so `asked` also holds the requests that failed
    // offline.
    asked.push(address);
    if (!phone.online) throw new TypeError('Network request failed');
    return server.request(address, request);
  };

  async function startApp() {
    const device = testPlatform({ databases: nodeDatabases(folder), http, secureStore });
    const root = createRoot(device.platform);
    const stop = root.watch();
    await root.start();
    // The watchers stop first: a later change of app state can then no longer cause a save to a
    // database that is closed.
    const close = () => {
      stop();
      root.records.database().close();
    };
    const signIn = (form = {}) => {
      // `form` is spread last, so a test can replace one of the owner's fields, such as the
      // password, and keep the others.
      root.signInForm.setState({ serverAddress: SERVER, ...OWNER, ...form });
      return root.actions.signIn();
    };
    return { root, ...device, close, signIn };
  }
  // `Object.assign` returns `phone` itself and not a copy. The `http` function reads
  // `phone.online` from that same object, so a test that sets it to false cuts the connection of
  // the running app too.
  return Object.assign(phone, { startApp });
}

test('a new server makes its first visitor the owner, whose record is there after a restart', async () => {
  const phone = phoneWith(startServer().server);
  const app = await phone.startApp();
  expect(app.root.session.getState()).toMatchObject({ authPhase: 'signedOut', signInMode: 'bootstrap' });

  await app.signIn();
  expect(app.shown).toEqual([]);
  app.root.documents.update((current) => ({ ...current, activeRifleId: '', chatMessages: ['mine'] }));
  // Leaving the foreground makes `root.watch` save at once, so the message is written before the
  // database closes.
  app.setAppState('background');
  app.close();

  const again = await phone.startApp();
  expect(again.root.session.getState()).toMatchObject({ authPhase: 'signedIn', transportOnline: true });
  expect(again.root.documents.latest().chatMessages).toEqual(['mine']);
  again.close();
});

// Without a connection nothing has disproved the token, so the app opens signed in and keeps it. A
// token that the server refuses ends the session and is removed from secure storage.
test.each([
  ['no connection', { online: false, token: 'valid' }, { authPhase: 'signedIn', transportOnline: false }],
  ['a session that was ended', { online: true, token: 'old' }, { authPhase: 'signedOut' }],
])('a start with %s', async (_, { online, token }, outcome) => {
  const phone = phoneWith((await startServerWithOwner()).server);
  const app = await phone.startApp();
  await app.signIn();
  app.close();
  phone.online = online;
  if (token === 'old') phone.secureStore.entries.set('quenlark.auth.token', token);

  const again = await phone.startApp();
  expect(again.root.session.getState()).toMatchObject(outcome);
  expect(phone.secureStore.entries.has('quenlark.auth.token')).toBe(token === 'valid');
  again.close();
});

test('a server in trouble keeps the session for the next start', async () => {
  const { server } = await startServerWithOwner();
  const phone = phoneWith(server);
  const app = await phone.startApp();
  await app.signIn();
  app.close();
  // One failing answer is lined up. The first start meets it and stays signed out; the second gets
  // the normal answer and signs in with the token that was kept.
  server.faults.next('GET /state', { kind: 'status', status: 500 });

  const during = await phone.startApp();
  expect(during.root.session.getState().authPhase).toBe('signedOut');
  during.close();
  const after = await phone.startApp();
  expect(after.root.session.getState().authPhase).toBe('signedIn');
  after.close();
});

test('a wrong password says so and keeps what was typed', async () => {
  const phone = phoneWith((await startServerWithOwner()).server);
  const app = await phone.startApp();
  await app.signIn({ password: 'not the right phrase' });
  expect(app.shown).toMatchObject([{ title: 'Unable to sign in' }]);
  expect(app.root.signInForm.getState()).toMatchObject({
    email: OWNER.email,
    password: 'not the right phrase',
  });
  app.close();
});

test('signing out leaves nothing of the account in memory or in secure storage, even offline', async () => {
  const phone = phoneWith((await startServerWithOwner()).server);
  const app = await phone.startApp();
  await app.signIn();
  app.root.documents.update((current) => ({ ...current, chatMessages: ['mine'] }));
  phone.online = false;
  await app.root.actions.signOut();

  expect(app.root.documents.latest().chatMessages).toEqual([]);
  // Just the server address may remain, because the next sign-in needs it.
  expect([...phone.secureStore.entries.keys()]).toEqual(['quenlark.server.address']);
  phone.online = true;
  await app.signIn();
  // Signing out empties the memory but must not lose the edit made just before it: the message is
  // back after the next sign-in.
  expect(app.root.documents.latest().chatMessages).toEqual(['mine']);
  app.close();
});

test('the session is shown to no other server', async () => {
  const phone = phoneWith((await startServerWithOwner()).server);
  const app = await phone.startApp();
  await app.signIn();
  // The session belongs to the server that issued it. Once the settings name another address,
  // `token()` gives null, so there is nothing to send there.
  app.root.documents.update(
    (current) => ({ ...current, settings: { ...current.settings, serverAddress: 'other.example' } }),
    false,
  );
  expect(app.root.session.token()).toBeNull();
  app.close();
});

test('changed sign-in details hold for the next sign-in', async () => {
  const phone = phoneWith((await startServerWithOwner()).server);
  const app = await phone.startApp();
  await app.signIn();
  const details = { email: 'New@Example.com', password: 'another long phrase' };
  expect(await app.root.actions.updateAccount(details)).toBe(true);
  expect(app.root.documents.latest().settings.ownerUserId).toBe('new@example.com');
  await app.root.actions.signOut();
  await app.signIn(details);
  expect(app.root.session.getState().authPhase).toBe('signedIn');
  app.close();
});
