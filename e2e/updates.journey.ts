import { mkdtempSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { androidApp } from '../src/testing/android-apps';
import { openApp, openTab, photograph, signIn, startServer, storeRecord } from './harness';
import * as phoneSteps from './phone/first-steps';
import { startPhone } from './phone/phone';

/** Long enough to be read in pieces. */
const NEWER = androidApp({ payloadBytes: 3e6 });

/** A server that offers this app, and a phone of its owner that was built for it. */
async function phoneAndRelease(app: Buffer) {
  const releaseFolder = mkdtempSync(join(tmpdir(), 'tallowvane-releases-'));
  onTestFinished(() => rmSync(releaseFolder, { recursive: true }));
  const release = join(releaseFolder, 'tallowvane.apk');
  writeFileSync(release, app);
  const { address } = await startServer({ releaseFolder });
  await storeRecord(address, {});
  const phone = startPhone({ builtFor: address });
  await phoneSteps.signIn(phone, address);
  await phoneSteps.openTab(phone, 'SETTINGS');
  return { phone, release };
}

test('a newer release reaches the installer, once its user allows that', async () => {
  const { phone } = await phoneAndRelease(NEWER);
  await phone.see('UPDATE AVAILABLE — 0.2.0 (Build 41).');
  await phone.press('DOWNLOAD, VERIFY + INSTALL');
  await phone.see(/^Allow “Install unknown apps” for TallowVane/);
  expect(phone.installing.settings).toEqual([
    'android.settings.MANAGE_UNKNOWN_APP_SOURCES package:com.quenlark.ballistics',
  ]);
  phone.installing.allowInstalling();
  phone.installing.comeBack();
  await phone.press('VERIFY + INSTALL');
  await phone.see(/^Android installer opened/);
  expect(phone.installing.apps.map((app) => app.equals(NEWER))).toEqual([true]);
});

test('a release that was spoiled reaches nobody', async () => {
  const { phone, release } = await phoneAndRelease(NEWER);
  await phone.see(/^UPDATE AVAILABLE/);
  const { atime, mtime } = statSync(release);
  const spoiled = Buffer.from(NEWER);
  spoiled[1_000_000]! ^= 1;
  writeFileSync(release, spoiled);
  utimesSync(release, atime, mtime);
  phone.installing.allowInstalling();
  await phone.press('DOWNLOAD, VERIFY + INSTALL');
  await phone.see('The downloaded APK SHA-256 does not match the approved release.');
  expect(phone.installing.apps).toEqual([]);
});

test.each([
  ['an older release', androidApp({ versionCode: 39 }), 'Build 40 is up to date.'],
  [
    "somebody else's release",
    androidApp({ isForeign: true }),
    'The release does not name the pinned TallowVane production certificate.',
  ],
])('%s is not even downloaded', async (_, app, sentence) => {
  const { phone } = await phoneAndRelease(app);
  await phone.see(sentence);
  expect(phone.shows('DOWNLOAD, VERIFY + INSTALL')).toBe(false);
});

test('a browser has nothing to install', async () => {
  const page = await openApp((await startServer()).address);
  await signIn(page);
  await openTab(page, 'SETTINGS');
  await page.getByText('This page updates itself').scrollIntoViewIfNeeded();
  await photograph(page, 'page-updates-itself');
});
