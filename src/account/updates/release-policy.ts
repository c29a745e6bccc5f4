/*
 * Decides whether a release may be offered and whether a downloaded file may be installed. Both
 * decisions are ordered lists of rules that go through requireRules, and refuse turns a broken
 * rule into an AndroidUpdatePolicyError. A manifest passes parseAndroidReleaseManifest first,
 * which gives a reduced and normalised copy; evaluateAndroidRelease then compares its version with
 * the installed one. After the download, verifyDownloadedAndroidRelease holds the facts read from
 * the file against that same copy, so it needs a parsed release and not the raw reply.
 */
import type { ApkInspection } from '../../platform/updater';
import { CURRENT_ANDROID_VERSION_CODE, QUENLARK_PRODUCTION_CERT_SHA256 } from '../../shared/build-settings';
import { type Rules, requireRules } from '../../shared/rules';
import { isSha256 } from '../../shared/sha256';
import { isRecord } from '../../shared/stored-values';

// What the app lets itself be replaced by. Each refusal has a code and a sentence of its own.

export const QUENLARK_ANDROID_PACKAGE = 'com.quenlark.ballistics';

/**
 * After parsing, sha256 is in lower case, versionCode lies between 1 and 2 ** 31 - 1, and
 * downloadPath is a path without a host whose number equals versionCode.
 */
export interface AndroidReleaseManifest {
  schemaVersion: 1;
  platform: 'android';
  channel: 'beta';
  packageName: string;
  versionName: string;
  versionCode: number;
  required: boolean;
  sizeBytes: number;
  sha256: string;
  signingCertificateSha256: string;
  publishedAt: string;
  releaseNotes: string[];
  downloadPath: string;
}

/**
 * release is null when nothing is published. A current result still carries the release, so a
 * caller must look at status to know whether it is an offer.
 */
export interface AndroidReleaseCheck {
  status: 'available' | 'current' | 'not_published';
  release: AndroidReleaseManifest | null;
}

/**
 * The code tells the cases apart for the program; the sentence becomes the error's message, which
 * can be shown to the user.
 */
export class AndroidUpdatePolicyError extends Error {
  override readonly name = 'AndroidUpdatePolicyError';

  constructor(
    readonly code: string,
    sentence: string,
  ) {
    super(sentence);
  }
}

/**
 * A rule's function returns true when the value is acceptable. Order matters within a list: the
 * check of the single notes calls every, which needs the array check before it.
 */
type Checks<Checked> = Rules<Checked, [code: string, sentence: string]>;

const refuse = (code: string, sentence: string) => new AndroidUpdatePolicyError(code, sentence);

/**
 * Blank text fails, but the length is taken with surrounding spaces included.
 */
const isText = (value: unknown, longest: number): boolean =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest;

/**
 * Number.isInteger is false for strings, NaN and fractions, so '41' fails here and the casts after
 * it hold.
 */
const isCount = (value: unknown, greatest: number): boolean =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= greatest;

/**
 * String first, so that a missing or odd value gives text that fails the comparison and doesn't
 * throw in toLowerCase.
 */
const lowerCase = (value: unknown): string => String(value).toLowerCase();

/**
 * The group holds the version, and [1-9] keeps one version to one spelling. The expression has no
 * g flag, so test and exec carry no position from one call to the next.
 */
export const APK_PATH = /^\/api\/v1\/releases\/android\/([1-9]\d*)\/apk$/;
/**
 * A path that doesn't match gives Number(undefined), which is NaN. NaN equals nothing, so the
 * comparison with versionCode fails as it must; a path for 41 gives 41.
 */
const versionInPath = (path: unknown): number => Number(APK_PATH.exec(String(path))?.[1]);

/**
 * Several fields have two rules: the first bounds type and length, the second looks at the form.
 * The second ones convert with String and so would accept some values that aren't text, which
 * makes the first ones necessary. The last rule ties the path to the version: version 41 with the
 * path of 42 is refused.
 */
const MANIFEST_CHECKS: Checks<Record<string, unknown>> = [
  ['unsupported_schema', 'Unsupported update manifest schema.', ({ schemaVersion }) => schemaVersion === 1],
  ['wrong_platform', 'The release is not an Android build.', ({ platform }) => platform === 'android'],
  ['wrong_channel', 'The release is not a TallowVane beta build.', ({ channel }) => channel === 'beta'],
  [
    'wrong_package',
    'The release package is not TallowVane.',
    ({ packageName }) => packageName === QUENLARK_ANDROID_PACKAGE,
  ],
  [
    'invalid_version_name',
    'The Android release version_name is invalid.',
    ({ versionName }) => isText(versionName, 64),
  ],
  [
    'invalid_version_name',
    'Invalid release version name.',
    ({ versionName }) => /^[a-z0-9][\w.+-]{0,63}$/i.test(String(versionName)),
  ],
  [
    'invalid_version_code',
    'The Android release version_code is invalid.',
    ({ versionCode }) => isCount(versionCode, 2 ** 31 - 1),
  ],
  [
    'invalid_required',
    'The Android release required/optional flag is invalid.',
    ({ required }) => typeof required === 'boolean',
  ],
  ['invalid_size', 'The Android release size is invalid.', ({ sizeBytes }) => isCount(sizeBytes, 2 ** 32)],
  ['invalid_sha256', 'The Android release sha256 is invalid.', ({ sha256 }) => isText(sha256, 64)],
  ['invalid_sha256', 'Invalid release SHA-256.', ({ sha256 }) => isSha256(lowerCase(sha256))],
  [
    'invalid_signing_certificate',
    'The Android release signing_certificate is invalid.',
    ({ signingCertificateSha256 }) => isText(signingCertificateSha256, 64),
  ],
  [
    'wrong_signer',
    'The release does not name the pinned TallowVane production certificate.',
    ({ signingCertificateSha256 }) => lowerCase(signingCertificateSha256) === QUENLARK_PRODUCTION_CERT_SHA256,
  ],
  [
    'invalid_published_at',
    'The Android release published_at is invalid.',
    ({ publishedAt }) => isText(publishedAt, 64),
  ],
  [
    'invalid_published_at',
    'Invalid release publication date.',
    ({ publishedAt }) => Number.isFinite(Date.parse(String(publishedAt))),
  ],
  [
    'invalid_release_notes',
    'Invalid Android release notes.',
    ({ releaseNotes }) => Array.isArray(releaseNotes) && releaseNotes.length <= 20,
  ],
  [
    'invalid_release_note',
    'The Android release release_note is invalid.',
    ({ releaseNotes }) => (releaseNotes as unknown[]).every((note) => isText(note, 500)),
  ],
  [
    'invalid_download_path',
    'The Android release download_path is invalid.',
    ({ downloadPath }) => isText(downloadPath, 180),
  ],
  [
    'unsafe_download_path',
    'The release APK path is not an approved TallowVane API path.',
    ({ downloadPath, versionCode }) => versionInPath(downloadPath) === versionCode,
  ],
];

/**
 * Takes whatever the reply held and throws on the first thing that doesn't fit. The result is a
 * new object with the known fields only, though releaseNotes is still the array from the reply.
 */
export function parseAndroidReleaseManifest(value: unknown): AndroidReleaseManifest {
  if (!isRecord(value)) {
    throw refuse('invalid_manifest', 'The update service returned an invalid Android release manifest.');
  }
  requireRules(MANIFEST_CHECKS, value, refuse);
  // The compiler can't see what the rules have proved; this cast is right only after requireRules
  // has returned.
  const manifest = value as unknown as AndroidReleaseManifest;
  // The fixed values are written out because the rules demand exactly these. The digest is lowered
  // here because APK_CHECKS compares it with a lowered one; without this, a manifest in capitals
  // would refuse its own file.
  return {
    schemaVersion: 1,
    platform: 'android',
    channel: 'beta',
    packageName: QUENLARK_ANDROID_PACKAGE,
    versionName: manifest.versionName,
    versionCode: manifest.versionCode,
    required: manifest.required,
    sizeBytes: manifest.sizeBytes,
    sha256: manifest.sha256.toLowerCase(),
    signingCertificateSha256: QUENLARK_PRODUCTION_CERT_SHA256,
    publishedAt: manifest.publishedAt,
    releaseNotes: manifest.releaseNotes,
    downloadPath: manifest.downloadPath,
  };
}

export function evaluateAndroidRelease(
  value: unknown,
  installedVersionCode = CURRENT_ANDROID_VERSION_CODE,
): AndroidReleaseCheck {
  const release = parseAndroidReleaseManifest(value);
  // Equal and lower versions both count as current: with 40 installed, 41 is available, while 40
  // and 39 are not.
  return { status: release.versionCode > installedVersionCode ? 'available' : 'current', release };
}

/**
 * The rules take a single value, so the release, the file and the installed version travel
 * together.
 */
interface DownloadedRelease {
  release: AndroidReleaseManifest;
  file: ApkInspection;
  installedVersionCode: number;
}

/**
 * Package and signer are compared with the built-in values, the rest with the release. The first
 * and third rules work as a pair: the release is newer than the installation and the file has the
 * release's version, so the file is newer too, as in 40 < 41 = 41.
 */
const APK_CHECKS: Checks<DownloadedRelease> = [
  [
    'not_newer',
    'The downloaded APK is not newer than this TallowVane installation.',
    ({ release, installedVersionCode }) => release.versionCode > installedVersionCode,
  ],
  [
    'wrong_package',
    'The downloaded APK package is not TallowVane.',
    ({ file }) => file.packageName === QUENLARK_ANDROID_PACKAGE,
  ],
  [
    'wrong_version',
    'The downloaded APK version does not match the approved release.',
    ({ release, file }) => file.versionCode === release.versionCode,
  ],
  [
    'wrong_version_name',
    'The downloaded APK version name does not match the approved release.',
    ({ release, file }) => file.versionName === release.versionName,
  ],
  [
    'wrong_size',
    'The downloaded APK size does not match the approved release.',
    ({ release, file }) => file.sizeBytes === release.sizeBytes,
  ],
  [
    'wrong_sha256',
    'The downloaded APK SHA-256 does not match the approved release.',
    ({ release, file }) => lowerCase(file.sha256) === release.sha256,
  ],
  [
    'wrong_signer',
    'The downloaded APK is not signed by TallowVane production.',
    ({ file }) => lowerCase(file.signingCertificateSha256) === QUENLARK_PRODUCTION_CERT_SHA256,
  ],
  [
    'unsafe_file_uri',
    'The downloaded APK is not in TallowVane private storage.',
    ({ file }) => file.fileUri.startsWith('file://'),
  ],
];

/** Gives the inspection back when the file is the approved release. */
export function verifyDownloadedAndroidRelease(
  release: AndroidReleaseManifest,
  file: ApkInspection,
  installedVersionCode = CURRENT_ANDROID_VERSION_CODE,
): ApkInspection {
  // Only the inspection's values are judged here, the file itself is not opened. They must
  // therefore come from the very file that is installed afterwards.
  requireRules(APK_CHECKS, { release, file, installedVersionCode }, refuse);
  return file;
}
