import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { newPhone, openApp, openTab, signIn, startServer } from './harness';

const yards = (page: Page) => page.getByRole('radio', { name: 'Distance: Yards' });

/** The app saves a change after 350 ms, and has 100 ms to bring it to the disk. */
const SAVED_MS = 450;

async function crash(page: Page) {
  await yards(page).click();
  await page.waitForTimeout(SAVED_MS);
  const crashed = page.waitForEvent('crash');
  const devtools = await page.context().newCDPSession(page);
  devtools.send('Page.crash').catch(() => {});
  await crashed;
}

/** The browser may end a page's workers before they have done what they were sent. */
async function closeWithoutWriter(page: Page) {
  await page.evaluate(() => {
    Worker.prototype.postMessage = () => {};
  });
  await yards(page).click();
}

/** The app has no time left after the change; `farewell` tells whether it hears that the page goes. */
const closeAtOnce = (farewell: boolean) => async (page: Page) => {
  await yards(page).click();
  await page.close({ runBeforeUnload: farewell });
};

test.each([
  ['the tab is closed at once', closeAtOnce(false)],
  ['the tab is closed at once, with its farewell', closeAtOnce(true)],
  ['the tab crashes', crash],
  ['the tab is closed before its writer gets to it', closeWithoutWriter],
])('a change survives when %s', async (_, end) => {
  const { address } = await startServer();
  const phone = await newPhone();
  const first = await openApp(address, phone);
  await signIn(first);
  await openTab(first, 'SETTINGS');
  await end(first);
  if (!first.isClosed()) await first.close();

  const second = await openApp(address, phone);
  await openTab(second, 'SETTINGS');
  expect(await yards(second).isChecked()).toBe(true);
});
