import { readAndroidApp } from '../shared/android-app';
import { CURRENT_ANDROID_VERSION_CODE } from '../shared/build-settings';
import { files } from './files';
import { sha256 } from './sha256';
import type { ApkInspection, Updater } from './updater';

async function inspectApk(fileUri: string): Promise<ApkInspection> {
  const bytes = await files.readBytes(fileUri);
  return { fileUri, ...readAndroidApp(bytes), sizeBytes: bytes.length, sha256: await sha256(bytes) };
}

/** Looks into a file as closely as the phone does, so that releases can be tried out; a browser installs none. */
export const updater: Updater = {
  isAvailable: () => true,
  loadError: () => null,
  getInstalledAppInfo: async () => ({ versionCode: CURRENT_ANDROID_VERSION_CODE }),
  inspectApk,
  async installVerifiedApk(fileUri, approved) {
    const now = await inspectApk(fileUri);
    const isSame = (['sha256', 'sizeBytes', 'versionCode', 'versionName'] as const).every(
      (name) => now[name] === approved[name],
    );
    if (!isSame) throw new Error('The downloaded file was changed after it had been checked.');
    const message = `${approved.versionName} (Build ${approved.versionCode}) is the genuine release. A browser can’t install it: open TallowVane on your phone to update.`;
    return { status: 'checked', message };
  },
  async openUnknownAppSettings() {},
};
