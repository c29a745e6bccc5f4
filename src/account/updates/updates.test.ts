/*
 * Runs the whole update path on a simulated phone: real policy, real inspector and real store,
 * with files in memory and a server that hands out releases from a folder. phoneWithRelease signs
 * in, lets the automatic check find Build 41 and returns handles to look at the files, count
 * downloads and withhold the permission to install. The tests then drive installUpdate and
 * checkForUpdate and look at three things: the state shown, the files left in the cache and what
 * reached the installer.
 */
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createApkInspector } from '../../platform/apk-inspector';
import type { Platform } from '../../platform/platform';
import { inMemory } from '../../shared/android-app';
import { sha256Bytes } from '../../shared/sha256';
import { systemTimers } from '../../shared/timers';
import { androidApp, genuineApp } from '../../testing/android-apps';
import { memoryFiles } from '../../testing/memory-files';
import { createAppVoice } from '../../voice/voice';
import { connectedApp } from '../testing/connected-app';
import { createUpdates } from './updates';

const RELEASES = fileURLToPath(new URL('../../testing', import.meta.url));
const APK = '/releases/android/41/apk';
/**
 * The name holds the version and the first twelve hex digits of the digest, as fileName builds it.
 */
const IN_CACHE = /^file:\/\/\/cache\/quenlark-update-41-[0-9a-f]{12}\.apk$/;

/** A phone that can install apps, and a server that offers one. */
async function phoneWithRelease() {
  const files = memoryFiles();
  const installed: string[] = [];
  // Stands for Android's permission to install other apps; installVerifiedApk reads it at each
  // call, so a test can change it between two attempts.
  let mayInstall = true;
  const ownPlatform = (http: Platform['http']): Partial<Platform> => ({
    files,
    updater: {
      isAvailable: () => true,
      loadError: () => null,
      getInstalledAppInfo: async () => ({ versionCode: 40 }),
      // The body is stored whatever the status is, so a spoiled reply does land in the cache and
      // the code under test has to remove it.
      async download(address, to, headers) {
        const reply = await http(address, { headers });
        files.contents.set(to, new Uint8Array(await reply.arrayBuffer()));
        return { uri: to, status: reply.status };
      },
      inspectApk: createApkInspector({
        // The file is there by then, because the app inspects only after a download or after
        // finding one of the right size.
        open: (fileUri) => inMemory(files.contents.get(fileUri)!),
        sha256: async (bytes) => sha256Bytes(bytes),
        timers: systemTimers,
      }),
      async installVerifiedApk(fileUri) {
        if (!mayInstall) return { status: 'permission_required' };
        installed.push(fileUri);
        return { status: 'installer_opened' };
      },
      openUnknownAppSettings: async () => {},
    },
  });
  const app = await connectedApp({ releaseFolder: RELEASES }, ownPlatform);

  // Waits for the check that watch starts by itself; no test has to ask for the first offer. After
  // a restart it is called with the new core, whose store begins empty.
  async function watch(core = app.core) {
    const updates = core.subject(createUpdates);
    // Ends the subscription to the session when the test is over.
    onTestFinished(updates.watch());
    await vi.waitUntil(() => updates.getState().status === 'available');
    return updates;
  }
  return {
    ...app,
    updates: await watch(),
    files,
    installed,
    reopen: async () => watch(await app.restart()),
    // Only requests for the APK count, not those for the manifest.
    downloads: () => app.connection.requests.filter(({ address }) => address.endsWith(APK)).length,
    allowInstallation: (allowed: boolean) => {
      mayInstall = allowed;
    },
  };
}

// The first attempt stops at the missing permission but leaves the verified file behind. After the
// restart only the files remain, and the second attempt must find the APK there, which the count
// of one download proves.
test('hands the offered release to the installer, with one download although Android ends the app in between', async () => {
  const { updates, installed, downloads, allowInstallation, reopen } = await phoneWithRelease();
  expect(updates.getState().message).toBe('UPDATE AVAILABLE — 0.2.0 (Build 41).');
  allowInstallation(false);
  await updates.installUpdate();
  expect(updates.getState().status).toBe('permission_required');
  allowInstallation(true);
  const reopened = await reopen();
  await reopened.installUpdate();
  expect(reopened.getState().status).toBe('installer_opened');
  expect(downloads()).toBe(1);
  expect(installed).toEqual([expect.stringMatching(IN_CACHE)]);
});

/**
 * Buffer.from copies the bytes, so the change below leaves genuineApp whole for the other cases.
 */
const spoiled = Buffer.from(genuineApp);
// One flipped bit keeps the length, so the size rule passes and only the digest can tell.
spoiled[5000]! ^= 1;

// Each file fails at a different point: the spoiled one at the digest, the cut one already in the
// inspector, and the older one at the version, a rule that comes before size and digest.
test.each([
  ['spoiled', spoiled, 'The downloaded APK SHA-256 does not match the approved release.'],
  ['cut off', genuineApp.subarray(0, 5000), 'This file is no signed Android app, or it is damaged.'],
  [
    'an older one',
    androidApp({ versionCode: 39 }),
    'The downloaded APK version does not match the approved release.',
  ],
])(
  'what comes is %s: it is refused, deleted, and downloaded again at the next try',
  async (_, file, message) => {
    const { updates, connection, files, installed } = await phoneWithRelease();
    connection.replies[APK] = () => new Response(file);
    await updates.installUpdate();
    expect(updates.getState()).toMatchObject({ status: 'error', message });
    // Nothing was installed and nothing stays in the cache, so the next attempt has to download
    // again.
    expect([installed, [...files.contents.keys()]]).toEqual([[], []]);
    // Without the override the server hands out the genuine file again.
    connection.replies = {};
    await updates.installUpdate();
    expect(installed).toHaveLength(1);
  },
);

test('a lost connection is told in plain words', async () => {
  const { updates, connection } = await phoneWithRelease();
  connection.isLost = true;
  await updates.installUpdate();
  expect(updates.getState().message).toMatch(/^The download broke off/);
});

test('what was downloaded goes once it is installed, or the server offers another release', async () => {
  const { updates, files } = await phoneWithRelease();
  // A leftover of an earlier version and a file that isn't the updater's: the check must delete
  // the first and leave the second.
  await files.writeText('file:///cache/quenlark-update-40-0123456789ab.apk', 'installed');
  await files.writeText('file:///cache/photo.jpg', 'a photo');
  await updates.installUpdate();
  await updates.checkForUpdate();
  // The new APK stays because the server still offers it. The order is that in which the files
  // were written.
  expect([...files.contents.keys()]).toEqual(['file:///cache/photo.jpg', expect.stringMatching(IN_CACHE)]);
});

test('an armed Range Mode comes first, and signing out forgets the offer', async () => {
  const { updates, core, account, downloads } = await phoneWithRelease();
  // subject gives the same voice object that the updater asks, so arming it here blocks the
  // installation.
  core.subject(createAppVoice).state.set({ rangeModeArmed: true });
  await updates.installUpdate();
  expect(updates.getState().message).toMatch(/^Finish and disarm the active Range Mode/);
  expect(downloads()).toBe(0);
  // Signing out must clear the offer through the watched session, without a call to the updater.
  await account.signOut();
  expect(updates.getState()).toMatchObject({ status: 'idle', release: null });
});

test("another server's session is not shown to the update service", async () => {
  const { connection, core, updates } = await phoneWithRelease();
  core.documents.changeSettings({ serverAddress: 'https://club.example' });
  core.session.holdToken('secret', 'https://club.example');
  // Empties the list of requests in place, so that only the next check is seen.
  connection.requests.length = 0;
  await updates.checkForUpdate();
  // The check does go out, but without the token. The error is therefore the server's own answer
  // and not a refusal made on the phone.
  expect(connection.requests).toMatchObject([{ token: null }]);
  expect(updates.getState()).toMatchObject({ status: 'error', message: 'Sign in first.' });
});
