import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  newPhone,
  OWNER,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
} from './harness';

/** Searches the open catalogue and takes the item with this name. */
async function pick(page: Page, words: string, item: string) {
  await page.getByLabel('Search catalog').fill(words);
  await page.getByRole('button', { name: item }).click();
  await press(page, 'SAVE FOR OFFLINE USE');
}

/** From an empty record to a rifle and a load, the way the app itself leads. */
async function buildFirstSetup(page: Page) {
  await press(page, 'CREATE RIFLE PROFILE');
  await press(page, 'CHOOSE A PUBLISHED RIFLE');
  await pick(page, 'tarnwick creedmoor', 'Tarnwick T20 Match 6.5 Creedmoor');
  await press(page, 'CHOOSE PUBLISHED SCOPE');
  await pick(page, 'highveld mrad', 'Pelorin Highveld 5-25x56 MRAD');
  await page.getByLabel('Sight height').fill('50');
  await page.getByLabel('Zero', { exact: true }).fill('100');
  await press(page, 'ADD RIFLE');
  await press(page, 'Go to Solution');
  await press(page, 'CREATE LOAD PROFILE');
  await press(page, 'SELECT PROJECTILE');
  await pick(page, '6.5 140', 'Corvane Longshore 6.5 mm 140 gr');
  await page.getByLabel('Load name').fill('140 match');
  await page.getByLabel('Muzzle velocity').fill('2700');
  await press(page, 'ADD LOAD');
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
  await receiver.getByLabel('Invitation code').fill(await inviteTo(friend.email, sender));
  await signIn(receiver, friend);
  await openTab(receiver, 'SETTINGS');
  await pickFiles(receiver, 'IMPORT PROFILE COPY', { name, mimeType: 'application/json', buffer });
  await press(receiver, 'IMPORT COPY');
  await press(receiver, 'OK');
  expect(await calculate(receiver)).toBe(clicks);
  await receiver.getByText('140 match (imported)').waitFor();
});

/** What the owner does outside the app: with the code this address may register. */
async function inviteTo(email: string, owner: Page): Promise<string> {
  const api = new URL('/api/v1/', owner.url()).href;
  const login = await owner.request.post(`${api}auth/login`, { data: OWNER });
  const { token } = await login.json();
  const headers = { Authorization: `Bearer ${token}` };
  const invitation = await owner.request.post(`${api}invites`, { data: { email }, headers });
  return (await invitation.json()).code;
}
