import { readFileSync } from 'node:fs';
import type { Engine } from './engine';
import type { Manifest } from './manifest';
import { pathOfContent } from './storage';

const APK = 'application/vnd.android.package-archive';
const GRANT_READING = 1;

interface Page {
  data?: string;
  type?: string;
  flags?: number;
}

/** Android's installer, and the page on which its user lets an app open it. */
export function installer(
  { error }: Engine,
  { manifest, apiLevel }: { manifest: Manifest; apiLevel: number },
  tell: (event: string, data: object) => void,
) {
  const settings: string[] = [];
  const apps: Buffer[] = [];
  let mayInstall = false;
  let comeBack = () => {};
  return {
    settings,
    /** What the installer was given. */
    apps,
    allowInstalling() {
      mayInstall = true;
    },
    /** From one of the system's pages. */
    comeBack: () => comeBack(),
    modules: {
      ExpoApplication: { applicationId: 'com.quenlark.ballistics', nativeBuildVersion: '40' },
      ExpoDevice: {
        async isSideLoadingEnabledAsync() {
          if (manifest.mayAskFor('REQUEST_INSTALL_PACKAGES', apiLevel)) return mayInstall;
          throw error('ERR_UNEXPECTED', 'Need to declare android.permission.REQUEST_INSTALL_PACKAGES');
        },
      },
      ExpoIntentLauncher: {
        startActivity(action: string, { data = '', type, flags }: Page) {
          if (action !== 'android.intent.action.VIEW') settings.push(`${action} ${data}`);
          else if (type === APK && flags === GRANT_READING) apps.push(readFileSync(pathOfContent(data)));
          else throw error('ERR_UNEXPECTED', 'No Activity found to handle Intent');
          tell('appStateDidChange', { app_state: 'background' });
          return new Promise((resolve) => {
            comeBack = () => {
              tell('appStateDidChange', { app_state: 'active' });
              resolve({ resultCode: 0 });
            };
          });
        },
      },
    },
  };
}
