import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Platform } from '../../platform/platform';
import { readAndroidApp } from '../../shared/android-app';
import { sha256Bytes } from '../../shared/sha256';
import { memoryFiles } from '../../testing/memory-files';
import { createAppVoice } from '../../voice/voice';
import { connectedApp } from '../testing/connected-app';
import { createUpdates } from './updates';

const RELEASES = fileURLToPath(new URL('../../testing', import.meta.url));
const APK = '/releases/android/41/apk';

/** A phone that can install apps, and a server that offers one. */
async function phoneWithRelease() {
  const files = memoryFiles();
  const installed: string[] = [];
  let mayInstall = true;
  const ownPlatform = (http: Platform['http']): Partial<Platform> => ({
    files: {
      ...files,
      async download(address, to, headers) {
        const reply = await http(address, { headers });
        files.contents.set(to, new Uint8Array(await reply.arrayBuffer()));
        return { uri: to, status: reply.status };
      },
    },
    updater: {
      isAvailable: () => true,
      loadError: () => null,
      getInstalledAppInfo: async () => ({ versionCode: 40 }),
      async inspectApk(fileUri) {
        const file = await files.readBytes(fileUri);
        return { fileUri, ...readAndroidApp(file), sizeBytes: file.length, sha256: sha256Bytes(file) };
      },
      async installVerifiedApk(fileUri) {
        if (!mayInstall) return { status: 'permission_required' };
        installed.push(fileUri);
        return { status: 'opened' };
      },
      openUnknownAppSettings: async () => {},
    },
  });
  const app = await connectedApp({ releaseFolder: RELEASES }, ownPlatform);
  const updates = app.core.subject(createUpdates);
  onTestFinished(updates.watch());
  await vi.waitUntil(() => updates.getState().status === 'available');
  return {
    ...app,
    updates,
    files,
    installed,
    downloads: () => app.connection.requests.filter(({ address }) => address.endsWith(APK)).length,
    allowInstallation: (allowed: boolean) => {
      mayInstall = allowed;
    },
  };
}

test('checks the offered release and hands it to the installer, with one download', async () => {
  const { updates, files, installed, downloads, allowInstallation } = await phoneWithRelease();
  expect(updates.getState().message).toBe('UPDATE AVAILABLE — 0.2.0 (Build 41).');
  allowInstallation(false);
  await updates.installUpdate();
  expect(updates.getState().status).toBe('permission_required');
  allowInstallation(true);
  await updates.installUpdate();
  expect(updates.getState().status).toBe('installer_opened');
  expect(downloads()).toBe(1);
  expect(installed).toEqual([
    expect.stringMatching(/^file:\/\/\/cache\/quenlark-update-41-[0-9a-f]{12}\.apk$/),
  ]);

  // The system may empty the cache.
  files.contents.clear();
  await updates.installUpdate();
  expect(updates.getState().status).toBe('installer_opened');
  expect(downloads()).toBe(2);
});

test('a file that was changed on its way is refused, and downloaded again at the next try', async () => {
  const { updates, connection, installed } = await phoneWithRelease();
  const file = new Uint8Array(readFileSync(join(RELEASES, 'empty-app-41.apk')));
  file[5000]! ^= 1;
  connection.replies[APK] = () => new Response(file);
  await updates.installUpdate();
  expect(updates.getState()).toMatchObject({
    status: 'error',
    message: 'The downloaded APK SHA-256 does not match the approved release.',
  });
  expect(installed).toEqual([]);
  connection.replies = {};
  await updates.installUpdate();
  expect(installed).toHaveLength(1);
});

test('an armed Range Mode comes first, and signing out forgets the offer', async () => {
  const { updates, core, account, downloads } = await phoneWithRelease();
  core.subject(createAppVoice).state.set({ rangeModeArmed: true });
  await updates.installUpdate();
  expect(updates.getState().message).toMatch(/^Finish and disarm the active Range Mode/);
  expect(downloads()).toBe(0);
  await account.signOut();
  expect(updates.getState()).toMatchObject({ status: 'idle', release: null });
});

test("another server's session is not shown to the update service", async () => {
  const { connection, core, updates } = await phoneWithRelease();
  core.documents.changeSettings({ serverAddress: 'https://club.example' });
  core.session.holdToken('secret', 'https://club.example');
  connection.requests.length = 0;
  await updates.checkForUpdate();
  expect(connection.requests).toMatchObject([{ token: null }]);
  expect(updates.getState()).toMatchObject({ status: 'error', message: 'Sign in first.' });
});
