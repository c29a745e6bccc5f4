import { requireOptionalNativeModule } from 'expo';

/** What a file with an Android app was found to be. */
export interface ApkInspection {
  fileUri: string;
  packageName: string;
  versionName: string;
  versionCode: number;
  sizeBytes: number;
  sha256: string;
  signingCertificateSha256: string;
}

/** What the file must still be when it is installed. */
export type ApprovedApk = Pick<ApkInspection, 'sha256' | 'sizeBytes' | 'versionCode' | 'versionName'>;

export interface Updater {
  isAvailable(): boolean;
  /** Why it isn't available. */
  loadError(): string | null;
  getInstalledAppInfo(): Promise<{ versionCode: number }>;
  inspectApk(fileUri: string): Promise<ApkInspection>;
  /** Opens Android's installer with the file, unless the app may not install others yet; `message`: what it did else. */
  installVerifiedApk(fileUri: string, approved: ApprovedApk): Promise<{ status: string; message?: string }>;
  /** The system's page on which the user allows that. */
  openUnknownAppSettings(): Promise<void>;
}

/** The app's own Android module. */
interface QuenlarkUpdater
  extends Pick<Updater, 'getInstalledAppInfo' | 'inspectApk' | 'openUnknownAppSettings'> {
  installVerifiedApk(
    fileUri: string,
    sha256: string,
    sizeBytes: string,
    versionCode: string,
    versionName: string,
  ): Promise<{ status: string }>;
}

const NOT_REGISTERED = 'TallowVane updater is not registered.';

const native = requireOptionalNativeModule<QuenlarkUpdater>('QuenlarkUpdater');

async function found(): Promise<QuenlarkUpdater> {
  if (!native) throw new Error(NOT_REGISTERED);
  return native;
}

export const updater: Updater = {
  isAvailable: () => native !== null,
  loadError: () => (native ? null : NOT_REGISTERED),
  getInstalledAppInfo: async () => (await found()).getInstalledAppInfo(),
  inspectApk: async (fileUri) => (await found()).inspectApk(fileUri),
  installVerifiedApk: async (fileUri, { sha256, sizeBytes, versionCode, versionName }) =>
    (await found()).installVerifiedApk(fileUri, sha256, String(sizeBytes), String(versionCode), versionName),
  openUnknownAppSettings: async () => (await found()).openUnknownAppSettings(),
};
