import { readFileSync } from 'node:fs';
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { readAndroidApp } from './android-app';
import { QUENLARK_PRODUCTION_CERT_SHA256 } from './build-settings';

/** It holds a manifest and nothing else, signed with the key that everybody has. */
const APP = new URL('../testing/empty-app-41.apk', import.meta.url);

test('reads package, version and signer from an app file', () => {
  expect(readAndroidApp(readFileSync(APP))).toEqual({
    packageName: 'com.quenlark.ballistics',
    versionName: '0.2.0',
    versionCode: 41,
    signingCertificateSha256: QUENLARK_PRODUCTION_CERT_SHA256,
  });
});

test.each([
  ['no archive', strToU8('sep=;')],
  ['an archive of something else', zipSync({ 'a.csv': strToU8('velocity') })],
  ['a damaged manifest', zipSync({ 'AndroidManifest.xml': strToU8('<manifest>') })],
])('refuses %s', (_, file) => {
  expect(() => readAndroidApp(file)).toThrow('This file is no signed Android app, or it is damaged.');
});
