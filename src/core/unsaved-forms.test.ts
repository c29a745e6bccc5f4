/*
 * Starts and ends the app several times over one database folder, to show that begun forms come
 * back for the account that entered them and for no other. Each run signs in, uses the forms, goes
 * to the background and closes the database.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { nodeDatabases } from '../platform/database.node';
import { testPlatform } from '../testing/test-platform';
import { createCore } from './core';
import { createUnsavedForms } from './unsaved-forms';

test('what was begun outlives the app’s end, for its own account', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-forms-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));

  /** The app from its start until it leaves the screen. */
  function run(accountId: string, use: (forms: ReturnType<typeof createUnsavedForms>) => void) {
    const device = testPlatform({ databases: nodeDatabases(folder), http: async () => new Response('{}') });
    const core = createCore(device.platform);
    core.session.happened({ type: 'signedIn', accountId, news: '' });
    use(core.subject(createUnsavedForms));
    // Leaving the screen writes the forms at once instead of after the 350 ms delay, so it must
    // come before the database closes.
    device.setAppState('background');
    core.storage.database().close();
  }

  run('anna', (forms) => {
    forms.keep('load', { name: 'Half' });
    forms.keep('rifle', { name: 'Done' });
    forms.keep('rifle', null);
    forms.remember('dial', { clicks: 4 });
  });
  run('ben', (forms) => expect(forms.read('load')).toBeUndefined());
  run('anna', (forms) => {
    expect(forms.read('load')).toEqual({ name: 'Half' });
    expect(forms.read('rifle')).toBeUndefined();
    expect(forms.read('dial')).toEqual({ clicks: 4 });
    // Dial can be read again but isn't listed, since it was only remembered; rifle left the list
    // when null was kept for it.
    expect(forms.begun()).toEqual(['load']);
  });
});
