// `npm run android`: builds the app and installs it on a connected phone or a running emulator.
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { signingKey } from './signing-key.mjs';
import { buildSettings, fail, installPackages, run } from './tools.mjs';

const sdk = [
  process.env.ANDROID_HOME,
  process.env.ANDROID_SDK_ROOT,
  join(homedir(), 'Android/Sdk'),
  join(homedir(), 'Library/Android/sdk'),
].find((folder) => folder && existsSync(folder));
if (!sdk) {
  fail(
    'Building for a phone needs the Android SDK. Install it (Android Studio brings it) and set ANDROID_HOME.',
  );
}

if (!existsSync(join(sdk, 'platform-tools'))) {
  fail(
    `The Android SDK in ${sdk} lacks its platform tools (adb). Install them in Android Studio’s SDK Manager.`,
  );
}

if (!process.env.EXPO_PUBLIC_API_URL) {
  fail(
    'Which server is the app for? Name its address: EXPO_PUBLIC_API_URL=https://range.example.com npm run android',
  );
}

installPackages();
const key = signingKey();
const env = {
  ...buildSettings,
  ANDROID_HOME: sdk,
  TALLOWVANE_ANDROID_KEY: key.folder,
  EXPO_PUBLIC_ANDROID_CERT_SHA256: key.certificateSha256,
};
// The Android project of an earlier build would keep its version, permissions and icons.
run('npx', ['expo', 'prebuild', '--platform', 'android', '--clean', '--no-install'], {
  env: { ...env, CI: '1' },
});
run('npx', ['expo', 'run:android', '--variant', 'release'], { env });
