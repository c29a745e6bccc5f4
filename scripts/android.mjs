// `npm run android`: builds the app and installs it on a connected phone or a running emulator.
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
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

installPackages();
run('npx', ['expo', 'run:android', '--variant', 'release'], { env: { ANDROID_HOME: sdk, ...buildSettings } });
