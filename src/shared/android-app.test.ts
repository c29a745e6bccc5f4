/*
 * Checks what is read out of an Android app file: its package, version and signing certificate, or
 * one fixed error. Files are built in memory and handed over through a read function, which also
 * lets a test count the bytes asked for.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { androidApp, genuineApp } from '../testing/android-apps';
import { inMemory, readAndroidApp } from './android-app';
import { QUENLARK_PRODUCTION_CERT_SHA256 } from './build-settings';

/**
 * What the unchanged test app must give; each case below names only what differs.
 */
const GENUINE = {
  packageName: 'com.quenlark.ballistics',
  versionName: '0.2.0',
  versionCode: 41,
  signingCertificateSha256: QUENLARK_PRODUCTION_CERT_SHA256,
};

test.each([
  ['a real app', genuineApp, {}],
  ['an older one', androidApp({ versionCode: 39 }), { versionCode: 39 }],
  ['a newer form of signature', androidApp({ hasSchemeV3: true }), {}],
  [
    "somebody else's",
    androidApp({ isForeign: true }),
    { signingCertificateSha256: expect.not.stringMatching(QUENLARK_PRODUCTION_CERT_SHA256) },
  ],
])('reads package, version and signer: %s', async (_, file, change) => {
  expect(await readAndroidApp(inMemory(file))).toEqual({ ...GENUINE, ...change });
});

test('reads only small parts of a large app', async () => {
  const file = inMemory(androidApp({ payloadBytes: 3e6 }));
  let readBytes = 0;
  // Counts the bytes requested, then passes the call on, so the result stays the same.
  const counted = (from: number, length: number) => {
    readBytes += length;
    return file.read(from, length);
  };
  expect(await readAndroidApp({ ...file, read: counted })).toEqual(GENUINE);
  expect(readBytes).toBeLessThan(100_000);
});

const unsigned = zipSync({ 'AndroidManifest.xml': strToU8('<manifest>') });

// A zip has its directory at the end: the first 5000 bytes lack it, while the piece from 3000 on
// has lost the entries at the front.
test.each([
  ['no archive', strToU8('sep=;')],
  ['nothing', new Uint8Array()],
  ['an archive of something else', zipSync({ 'a.csv': strToU8('velocity') })],
  ['an unsigned app', unsigned],
  ['half of an app', genuineApp.subarray(0, 5000)],
  ['an app without its beginning', genuineApp.subarray(3000)],
])('refuses %s', async (_, file) => {
  await expect(readAndroidApp(inMemory(file))).rejects.toThrow(
    'This file is no signed Android app, or it is damaged.',
  );
});
