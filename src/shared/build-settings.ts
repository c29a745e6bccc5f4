// What a build may set. Metro writes a setting into the app only when its name begins with EXPO_PUBLIC_ and is
// spelled out in full, as below; under any other name it reaches the tests and the local server alone.

import { expo } from '../../app.json';

/** The page of a local run names the server that served it. */
const { __TALLOWVANE_API_URL__: pageServer } = globalThis as { __TALLOWVANE_API_URL__?: unknown };

/** The address of the app's server; its path is "/api/v1". */
export const PRODUCTION_API_URL = (
  (typeof pageServer === 'string' && pageServer) ||
  process.env.EXPO_PUBLIC_API_URL ||
  'https://api.tallowvane.example/api/v1'
).replace(/(\/api\/v1)?\/*$/i, '/api/v1');

/** The server address of a new document. */
export const DEFAULT_SERVER = PRODUCTION_API_URL;

/** A beta server that was shut down: never contacted again. */
export const RETIRED_BETA_API_HOST = 'beta.tallowvane.example';

/** Former addresses of the server, as fingerprints so that the app doesn't publish them. */
export const KNOWN_LEGACY_ADDRESSES: ReadonlySet<string> = new Set([
  '38:bb8c743c:5b05d7d2',
  '36:272ffbe9:6664ed45',
]);

/** Grows with every release: the app offers only updates with a greater one. */
export const CURRENT_ANDROID_VERSION_CODE = expo.android.versionCode;

/** Updates come from this server alone, whichever one the user has signed in to. */
export const QUENLARK_ANDROID_UPDATE_API_URL = PRODUCTION_API_URL;

/**
 * The digest of the certificate that releases are signed with. `npm run android` signs with the owner's own key and names
 * it here; what is built in another way is signed with a key that everybody has.
 */
export const QUENLARK_PRODUCTION_CERT_SHA256 =
  process.env.EXPO_PUBLIC_ANDROID_CERT_SHA256 ||
  'fac61745dc0903786fb9ede62a962b399f7348f0bb6f899b8332667591033b9c';

/** Whether an account must accept the legal notice before it opens. */
export const LEGAL_ACCESS_ENABLED = legalAccessAndroidCapabilityEnabled(
  process.env.EXPO_PUBLIC_TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED ||
    process.env.TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED,
);

/** A misspelled switch stops the app's first start instead of quietly leaving a gate open. */
function legalAccessAndroidCapabilityEnabled(value: string | undefined): boolean {
  const setting = (value || 'false').trim().toLowerCase();
  if (setting !== 'true' && setting !== 'false') {
    throw new Error('TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED must be exactly true or false.');
  }
  return setting === 'true';
}
