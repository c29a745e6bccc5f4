import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { enterLoad, enterRifle } from './first-setup';
import {
  invite,
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
} from './harness';

/** From an empty record to a rifle and a load, the way the app itself leads. */
async function buildFirstSetup(page: Page) {
  await enterRifle(page);
  await press(page, 'Go to Solution');
  await press(page, 'CREATE LOAD PROFILE');
  await enterLoad(page, '2700');
}

/** The clicks of elevation that the app tells. */
async function calculate(page: Page): Promise<number> {
  await press(page, 'Go to Solution');
  await press(page, 'CALCULATE + ANNOUNCE');
  const card = page.getByText('ELEVATION CLICKS').locator('..');
  return Number(/\d+/.exec(await card.innerText())?.[0]);
}

test('a newcomer gets the first clicks from the catalogue and three measured values', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  await buildFirstSetup(page);
  const clicks = await calculate(page);
  // At 600 m such a bullet asks for a little over 4 MRAD, and the scope clicks in tenths.
  expect(clicks).toBeGreaterThan(40);
  expect(clicks).toBeLessThan(46);
  await photograph(page, 'first-solution');
});

test('a profile leaves one account as a file and gives another the same clicks', async () => {
  const { address } = await startServer();
  const sender = await openApp(address);
  await signIn(sender);
  await buildFirstSetup(sender);
  const clicks = await calculate(sender);
  await openTab(sender, 'SETTINGS');
  const { name, bytes: buffer } = await receiveFile(sender, 'EXPORT ACTIVE PROFILE');

  const friend = { email: 'friend@example.com', password: 'another long phrase' };
  const receiver = await openApp(address, await newPhone());
  await press(receiver, 'REGISTER WITH INVITATION');
  await receiver.getByLabel('Invitation code').fill(await invite(sender, friend.email));
  await signIn(receiver, friend);
  await openTab(receiver, 'SETTINGS');
  await pickFiles(receiver, 'IMPORT PROFILE COPY', { name, mimeType: 'application/json', buffer });
  await press(receiver, 'IMPORT COPY');
  await press(receiver, 'OK');
  expect(await calculate(receiver)).toBe(clicks);
  await receiver.getByText('140 match (imported)', { exact: true }).waitFor();
});
