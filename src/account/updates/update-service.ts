/*
 * Talks to the update service: one function asks for the newest release, the other downloads its
 * APK to a given place. Both take the address from update-address and their headers from
 * headersFor, so neither runs without a session. The manifest reply goes through
 * evaluateAndroidRelease before a caller sees it; the downloaded file is not examined here and
 * must still be verified.
 */
import type { Updater } from '../../platform/updater';
import { CURRENT_ANDROID_VERSION_CODE } from '../../shared/build-settings';
import { type Fetcher, fetchTextWithTimeout } from '../../shared/request-timeout';
import { parseReply, serverSentence } from '../../shared/server-reply';
import {
  type AndroidReleaseCheck,
  type AndroidReleaseManifest,
  evaluateAndroidRelease,
} from './release-policy';
import { androidReleaseDownloadUrl, androidReleaseManifestUrl } from './update-address';

export interface UpdateRequest {
  configuredApiUrl: string;
  token: string | null;
  /** The token belongs to the account's server; another one never sees it. */
  sendsToken: boolean;
}

/**
 * A token is required even when sendsToken is false; it is then left out of the headers and only
 * proves that someone is signed in.
 */
function headersFor({ token, sendsToken }: UpdateRequest, mediaType: string): Record<string, string> {
  const given = token?.trim();
  if (!given) throw new Error('Sign in before checking for a TallowVane update.');
  const headers = { Accept: mediaType, 'Cache-Control': 'no-store' };
  return sendsToken ? { ...headers, Authorization: `Bearer ${given}` } : headers;
}

export async function fetchLatestAndroidRelease({
  currentVersionCode = CURRENT_ANDROID_VERSION_CODE,
  fetcher,
  ...request
}: UpdateRequest & { currentVersionCode?: number; fetcher: Fetcher }): Promise<AndroidReleaseCheck> {
  const { response, text } = await fetchTextWithTimeout(
    androidReleaseManifestUrl(request.configuredApiUrl),
    { headers: headersFor(request, 'application/json') },
    { operationName: 'The update check', fetcher },
  );
  // This comes before the parsing because a 204 has no body, which would otherwise be reported as
  // invalid JSON.
  if (response.status === 204) return { status: 'not_published', release: null };
  // Parsed before the status is judged, so that a failing reply can give its own sentence.
  const reply = parseReply(text);
  if (!response.ok) {
    const told = serverSentence(reply, ['error', 'message']);
    throw new Error(told ?? `Update check failed with status ${response.status}.`);
  }
  if (reply === undefined) throw new Error('The update service returned invalid JSON.');
  return evaluateAndroidRelease(reply, currentVersionCode);
}

/** Gives the address of the downloaded file, of which nothing is known yet. */
export async function downloadAndroidRelease({
  release,
  destinationUri,
  download,
  tellBytes = () => {},
  ...request
}: UpdateRequest & {
  release: AndroidReleaseManifest;
  destinationUri: string;
  download: Updater['download'];
  tellBytes?: (count: number) => void;
}): Promise<string> {
  if (!destinationUri.startsWith('file://')) {
    throw new Error('TallowVane updates must download into private app storage.');
  }
  // The catch covers a broken transfer only. Address and headers are worked out before download is
  // called, so their errors keep their own words, and a reply with a failing status arrives as a
  // result.
  const { uri, status } = await download(
    androidReleaseDownloadUrl(request.configuredApiUrl, release),
    destinationUri,
    headersFor(request, 'application/vnd.android.package-archive'),
    tellBytes,
  ).catch((cause) => {
    // Android has words of its own for that, and none for a shooter.
    throw new Error(
      'The download broke off. Check your reception and the phone’s free space, then try again.',
      { cause },
    );
  });
  // Any status but 200 is refused, other successes included, since the file may then hold
  // something else than the whole APK.
  if (status !== 200) throw new Error(`Update download failed with status ${status}.`);
  // The downloader reports where it wrote, so its answer is checked as well as the requested
  // destination.
  if (!uri.startsWith('file://')) {
    throw new Error('The update downloader returned an unsafe file location.');
  }
  return uri;
}
