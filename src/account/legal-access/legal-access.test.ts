/*
 * Runs the legal gate inside a whole connected app, whose notice lives in a file that a test can
 * rewrite while the app runs. The helper publishes version 1, connects the app and hands back the
 * means to accept, check and look. The tests then restart, lose the connection, change the notice
 * or sign out, and read the result from the session's phase and the gate's state.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

// The gate is built in or not: these modules must be loaded anew, and again for the tests that follow.
beforeEach(() => {
  // Set before the helper's dynamic imports, which evaluate the modules with the flag on; a static
  // import would have run before this hook.
  vi.stubEnv('TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED', 'true');
  vi.resetModules();
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.resetModules();
});

/** An app that asks for the notice, somebody who has just signed in, and the notice in the owner's hands. */
async function appWithGate() {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-notice-'));
  // Registered by the helper itself, so a test that calls it clears its folder even when it fails.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const noticeFile = join(folder, 'notice.json');
  const publish = (version: string) =>
    writeFileSync(noticeFile, JSON.stringify({ version, title: 'Copyright', bodyText: 'Yours to use.' }));
  // Must be there when the app connects, since accept() throws unless the gate has already reached
  // the required phase.
  publish('1');
  const { connectedApp } = await import('../testing/connected-app');
  const { createLegalAccess } = await import('./legal-access');
  const app = await connectedApp({ noticeFile });
  const legalAccess = app.core.subject(createLegalAccess);
  const phase = () => app.core.session.getState().authPhase;
  return {
    ...app,
    publish,
    phase,
    gate: legalAccess.gate.getState,
    // A restart yields another core with its own gate, while `gate` above stays bound to the first
    // one.
    gateOf: (core: typeof app.core) => core.subject(createLegalAccess).gate.getState(),
    checkLegalAccess: legalAccess.checkLegalAccess,
    async accept() {
      // Takes the notice that the gate shows, not the one in the file, so a test can accept an
      // outdated one.
      const state = legalAccess.gate.getState();
      if (state.phase !== 'required') throw new Error(`There is nothing to accept: ${state.phase}`);
      await legalAccess.acceptLegalNotice(state.notice);
    },
  };
}

test('an account opens once its notice is accepted, and by itself from then on', async () => {
  const { core, phase, accept, restart, connection, gateOf } = await appWithGate();
  expect(phase()).toBe('legalGate');
  expect(core.documents.recordKey()).toBeNull();
  await accept();
  expect(phase()).toBe('signedIn');
  expect((await restart()).session.getState().authPhase).toBe('signedIn');

  // The earlier acceptance does not open the account offline: the check needs the server's word
  // each time.
  connection.isLost = true;
  const offline = await restart();
  expect(offline.session.getState().authPhase).toBe('legalGate');
  expect(offline.documents.recordKey()).toBeNull();
  expect(gateOf(offline)).toEqual({
    phase: 'error',
    message: 'The server could not be reached. Check your connection.',
  });
});

test('a notice that changed while it was read is shown again', async () => {
  const { publish, phase, accept, gate, checkLegalAccess } = await appWithGate();
  // The gate still holds version 1, so accepting sends that version and is refused.
  publish('2');
  await accept();
  expect(gate()).toMatchObject({ phase: 'error', message: expect.stringContaining('has changed') });
  // The failed acceptance leaves the request waiting, so a new check is enough and nobody has to
  // sign in again.
  await checkLegalAccess();
  expect(gate()).toMatchObject({ phase: 'required', notice: { version: '2' } });
  await accept();
  expect(phase()).toBe('signedIn');
});

test('whoever declines is signed out, even without reception, to a server that has accounts', async () => {
  const { core, account, phase, secureStore, connection } = await appWithGate();
  connection.isLost = true;
  await account.signOut();
  expect(phase()).toBe('signedOut');
  expect(core.session.getState().signInMode).toBe('login');
  expect(core.session.token()).toBeNull();
  // Compares the whole list of keys, so a token or owner key left behind would fail here.
  expect([...secureStore.entries.keys()]).toEqual(['quenlark.server.address']);
});
