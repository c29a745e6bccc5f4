import { join } from 'node:path';
import { test } from 'vitest';
import { root } from '../scripts/tools.mjs';
import { openApp, openTab, photograph, press, signIn, startServer } from './harness';

const APK = '**/releases/android/41/apk';
/** Within the signature: what the file says of itself stays readable. */
const CHANGED_BYTE = 5000;

test('a release that was changed on its way is refused, the genuine one passes', async () => {
  const { address } = await startServer({ releaseFolder: join(root, 'src/testing') });
  const page = await openApp(address);
  await signIn(page);
  await openTab(page, 'SETTINGS');
  await page.getByText('UPDATE AVAILABLE — 0.2.0 (Build 41).').scrollIntoViewIfNeeded();

  await page.route(APK, async (route) => {
    const response = await route.fetch();
    const body = await response.body();
    body[CHANGED_BYTE]! ^= 1;
    await route.fulfill({ response, body });
  });
  await press(page, 'DOWNLOAD, VERIFY + INSTALL');
  await page.getByText('The downloaded APK SHA-256 does not match the approved release.').waitFor();
  await photograph(page, 'refused-update');

  await page.unroute(APK);
  await press(page, 'DOWNLOAD, VERIFY + INSTALL');
  await page.getByText('0.2.0 (Build 41) is the genuine release.').waitFor();
});
