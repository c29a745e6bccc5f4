/*
 * Builds the two addresses that the updater uses, the manifest's and the APK's. Both start with
 * apiUrl, which accepts a base address only if it equals the built-in one apart from surrounding
 * spaces, URL normalisation and a trailing slash. A bad address throws an AndroidUpdatePolicyError
 * before any request is made.
 */
import { QUENLARK_ANDROID_UPDATE_API_URL } from '../../shared/build-settings';
import { type AndroidReleaseManifest, AndroidUpdatePolicyError, APK_PATH } from './release-policy';

const ANDROID_RELEASE_MANIFEST_PATH = '/releases/android/latest';

const THIS_MACHINE = /^(?:localhost|127\.0\.0\.1|\[::1\])$/;

/** On the way to this very machine nobody listens in: a local run needs no https. */
const isPrivateWay = (url: URL): boolean =>
  url.protocol === 'https:' ||
  (THIS_MACHINE.test(url.hostname) && QUENLARK_ANDROID_UPDATE_API_URL.startsWith(`${url.origin}/`));

/** The base address when it is the update service's own. */
export function apiUrl(baseAddress: string): URL {
  const address = baseAddress.trim();
  let url: URL;
  try {
    url = new URL(address);
  } catch {
    throw new AndroidUpdatePolicyError('invalid_api_url', 'The configured TallowVane API URL is invalid.');
  }
  // The text is searched for ? and #, because a URL that ends in a bare ? has an empty search and
  // would look plain.
  const isPlain = !url.username && !url.password && !/[?#]/.test(address);
  if (!isPlain || !isPrivateWay(url) || !/\/api\/v1\/?$/i.test(url.pathname)) {
    throw new AndroidUpdatePolicyError(
      'invalid_api_url',
      'The TallowVane update API must use a valid HTTPS /api/v1 URL.',
    );
  }
  if (url.href.replace(/\/$/, '') !== QUENLARK_ANDROID_UPDATE_API_URL) {
    throw new AndroidUpdatePolicyError(
      'wrong_update_origin',
      'Android beta updates are available only from the TallowVane production update service.',
    );
  }
  return url;
}

export const androidReleaseManifestUrl = (baseAddress: string): string =>
  apiUrl(baseAddress).href.replace(/\/$/, '') + ANDROID_RELEASE_MANIFEST_PATH;

export function androidReleaseDownloadUrl(
  baseAddress: string,
  { downloadPath }: Pick<AndroidReleaseManifest, 'downloadPath'>,
): string {
  const { origin } = apiUrl(baseAddress);
  // An absolute downloadPath would replace the origin. Comparing href with origin plus path
  // catches that, and also a query or fragment: a path ending in /41/apk?x is refused.
  const url = new URL(downloadPath, origin);
  if (url.href !== origin + url.pathname || !APK_PATH.test(url.pathname)) {
    throw new AndroidUpdatePolicyError(
      'cross_origin_download',
      'The Android release must download from the configured API origin.',
    );
  }
  return url.href;
}
