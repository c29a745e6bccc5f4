// What the app needs of Android's manifest beyond the settings of `app.json`.
const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins');

/**
 * Android would close the app's window and open it anew. With it the phone's voice ends for good, and what was typed.
 */
const BORNE_CHANGES = ['fontScale', 'density', 'locale', 'layoutDirection'];

const STORAGE = 'android.permission.WRITE_EXTERNAL_STORAGE';
/** Up to Android 9 the camera opens only for an app that may write photos. */
const STORAGE_UNTIL_API_LEVEL = '28';

module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { manifest } = project.modResults;
    const { $: window } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    const borne = new Set([...window['android:configChanges'].split('|'), ...BORNE_CHANGES]);
    window['android:configChanges'] = [...borne].join('|');
    const permissions = manifest['uses-permission'].filter(({ $ }) => $['android:name'] !== STORAGE);
    const storage = {
      'android:name': STORAGE,
      'android:maxSdkVersion': STORAGE_UNTIL_API_LEVEL,
      'tools:replace': 'android:maxSdkVersion',
    };
    manifest['uses-permission'] = [...permissions, { $: storage }];
    return project;
  });
