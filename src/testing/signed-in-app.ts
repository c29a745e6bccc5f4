import { onTestFinished } from 'vitest';
import { createCore } from '../core/core';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { accountLocalDataKey } from '../document/storage/stored-keys';
import type { Platform } from '../platform/platform';
import { scratchDatabases } from './scratch-databases';
import { testPlatform } from './test-platform';

export const ACCOUNT = 'anna';

/**
 * The app without its screens, open at the record of somebody who is signed in. No server is behind it: `connectedApp` has
 * one. The phone is as `testPlatform` makes it, but for what is given.
 */
export function signedInApp(
  record: Partial<LocalData> = {},
  { databases = scratchDatabases(), http = async () => new Response('{}'), ...phone }: Partial<Platform> = {},
) {
  const device = testPlatform({ databases, http });
  Object.assign(device.platform, phone);
  const core = createCore(device.platform);
  onTestFinished(() => core.storage.database().close());
  core.session.happened({ type: 'signedIn', accountId: ACCOUNT, news: '' });
  core.documents.open({
    document: { ...createDefaultData(), ...record },
    recordKey: accountLocalDataKey(ACCOUNT),
    accountId: ACCOUNT,
  });
  return { ...device, core };
}
