/*
 * Checks the three gates of an update: the manifest that the server sends, the facts read from the
 * downloaded file, and the addresses that may be asked. One valid MANIFEST is the base of the
 * cases; a row changes a detail and names the code that the refusal must carry. Matching codes and
 * not just any error shows that the intended rule refused.
 */
import { expect, test } from 'vitest';
import {
  QUENLARK_ANDROID_UPDATE_API_URL,
  QUENLARK_PRODUCTION_CERT_SHA256,
} from '../../shared/build-settings';
import {
  evaluateAndroidRelease,
  parseAndroidReleaseManifest,
  verifyDownloadedAndroidRelease,
} from './release-policy';
import { androidReleaseDownloadUrl, androidReleaseManifestUrl } from './update-address';

/**
 * Two values sit on an edge on purpose: sizeBytes is the greatest that is accepted, and the digest
 * is in capitals to show that parsing turns it to lower case.
 */
const MANIFEST = {
  schemaVersion: 1,
  platform: 'android',
  channel: 'beta',
  packageName: 'com.quenlark.ballistics',
  versionName: '0.2.0',
  versionCode: 41,
  required: false,
  sizeBytes: 2 ** 32,
  sha256: 'AB'.repeat(32),
  signingCertificateSha256: QUENLARK_PRODUCTION_CERT_SHA256,
  publishedAt: '2026-05-01T06:00:00Z',
  releaseNotes: [],
  downloadPath: '/api/v1/releases/android/41/apk',
};

// toEqual also proves that the unknown field extra is dropped. The first call relies on the
// built-in version being below 41; the second passes 41 itself, and an equal version is not an
// offer.
test('offers a release that is newer than the installed app', () => {
  expect(evaluateAndroidRelease({ ...MANIFEST, extra: 1 })).toEqual({
    status: 'available',
    release: { ...MANIFEST, sha256: 'ab'.repeat(32) },
  });
  expect(evaluateAndroidRelease(MANIFEST, 41).status).toBe('current');
});

// The wrong_signer row has a bad date as well, so it also fixes the order: the signer is judged
// first. 2 ** 31 is one above the greatest version code. The path with 041 is refused although its
// number would equal 41, because leading zeros aren't allowed.
test.each([
  ['invalid_manifest', []],
  ['unsupported_schema', { ...MANIFEST, schemaVersion: '1' }],
  ['wrong_package', { ...MANIFEST, packageName: 'com.example' }],
  ['invalid_version_name', { ...MANIFEST, versionName: ' 1.2' }],
  ['invalid_version_code', { ...MANIFEST, versionCode: '41' }],
  ['invalid_version_code', { ...MANIFEST, versionCode: 2 ** 31 }],
  ['invalid_size', { ...MANIFEST, sizeBytes: 2 ** 32 + 1 }],
  ['invalid_sha256', { ...MANIFEST, sha256: 'a'.repeat(63) }],
  ['wrong_signer', { ...MANIFEST, signingCertificateSha256: 'a'.repeat(64), publishedAt: '' }],
  ['invalid_published_at', { ...MANIFEST, publishedAt: 'soon' }],
  ['invalid_release_notes', { ...MANIFEST, releaseNotes: Array(21).fill('Better.') }],
  ['invalid_release_note', { ...MANIFEST, releaseNotes: [' '] }],
  ['unsafe_download_path', { ...MANIFEST, downloadPath: '/api/v1/releases/android/041/apk' }],
  ['unsafe_download_path', { ...MANIFEST, downloadPath: '/api/v1/releases/android/42/apk' }],
  ['unsafe_download_path', { ...MANIFEST, downloadPath: 'https://elsewhere.example/41/apk' }],
])('refuses a manifest: %s', (code, manifest) => {
  expect(() => parseAndroidReleaseManifest(manifest)).toThrow(expect.objectContaining({ code }));
});

// The not_newer row changes nothing in the file; only its installed version, 41 in place of the
// default 40, makes the release too old.
test.each([
  ['not_newer', {}, 41],
  ['wrong_package', { packageName: 'com.example' }],
  ['wrong_version', { versionCode: 42 }],
  ['wrong_version_name', { versionName: '0.2.1' }],
  ['wrong_size', { sizeBytes: 1 }],
  ['wrong_sha256', { sha256: 'a'.repeat(64) }],
  ['wrong_signer', { signingCertificateSha256: 'a'.repeat(64) }],
  ['unsafe_file_uri', { fileUri: 'content://downloads/1' }],
])('refuses a downloaded file: %s', (code, change, installed = 40) => {
  const release = parseAndroidReleaseManifest(MANIFEST);
  const file = { ...MANIFEST, fileUri: 'file:///cache/update.apk' };
  // The unchanged file must pass first, otherwise the refusal below could have some other cause
  // than the change.
  expect(verifyDownloadedAndroidRelease(release, file, 40)).toBe(file);
  expect(() => verifyDownloadedAndroidRelease(release, { ...file, ...change }, installed)).toThrow(
    expect.objectContaining({ code }),
  );
});

// The localhost row is refused too: plain http to this machine counts only if the built-in address
// has that very origin.
test.each([
  ['invalid_api_url', 'api.tallowvane.example'],
  ['invalid_api_url', QUENLARK_ANDROID_UPDATE_API_URL.replace('https', 'http')],
  ['invalid_api_url', 'http://localhost/api/v1'],
  ['invalid_api_url', `${QUENLARK_ANDROID_UPDATE_API_URL}?a`],
  ['wrong_update_origin', 'https://elsewhere.example/api/v1'],
])('takes no updates from elsewhere: %s %s', (code, address) => {
  expect(() => androidReleaseManifestUrl(address)).toThrow(expect.objectContaining({ code }));
});

test('asks the built-in address', () => {
  const base = QUENLARK_ANDROID_UPDATE_API_URL;
  // A trailing slash is taken off before the path is added, so no double slash arises.
  expect(androidReleaseManifestUrl(`${base}/`)).toBe(`${base}/releases/android/latest`);
  expect(androidReleaseDownloadUrl(base, MANIFEST)).toBe(`${base}/releases/android/41/apk`);
});
