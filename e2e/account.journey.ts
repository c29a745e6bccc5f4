import { expect, test } from 'vitest';
import {
  newPhone,
  OWNER,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';

test('the first owner creates the account, changes the sign-in details and signs in with them', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await page.getByText('Create the owner account').waitFor();
  await photograph(page, 'sign-in');
  await signIn(page);
  await openTab(page, 'SETTINGS');
  const changed = { email: 'new@example.com', password: 'an even longer range phrase' };
  await page.getByLabel('New email (optional)').fill(changed.email);
  await page.getByLabel('New password (optional)').fill(changed.password);
  await press(page, 'UPDATE ACCOUNT');
  await page.getByText('Your sign-in details were changed.').waitFor();
  await press(page, 'OK');
  await press(page, 'SIGN OUT');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  await signIn(page, changed);
});

test('a wrong password says so and keeps what was typed', async () => {
  const { address } = await startServer();
  await signIn(await openApp(address));
  const page = await openApp(address, await newPhone());
  await page.getByLabel('Email address').fill(OWNER.email);
  await page.getByLabel('Password').fill('not the right phrase');
  await press(page, 'SIGN IN');
  await page.getByText('Unable to sign in').waitFor();
  await photograph(page, 'wrong-password');
  await press(page, 'OK');
  expect(await page.getByLabel('Email address').inputValue()).toBe(OWNER.email);
});

test('without the server a known account opens its record, goes on working and finds it again', async () => {
  const server = await startServer();
  await storeRecord(server.address, { rifles: [{ id: 'rifle-1', name: 'Long range' }] });
  const phone = await newPhone();
  const page = await openApp(server.address, phone);
  await signIn(page);
  await phone.route(`${server.address}/api/**`, (request) => request.abort());
  await page.reload();
  await page.getByText('Offline account record opened.').waitFor();
  await openTab(page, 'SETTINGS');
  await page.getByRole('radio', { name: 'Distance: Yards' }).click();
  await page.reload();
  await openTab(page, 'SETTINGS');
  expect(await page.getByRole('radio', { name: 'Distance: Yards' }).isChecked()).toBe(true);
});

test.each([
  ['closed', async (page: import('playwright-core').Page) => page.close()],
  [
    'closed with its farewell',
    async (page: import('playwright-core').Page) => page.close({ runBeforeUnload: true }),
  ],
])('a change made just before the tab is %s is there afterwards', async (_, close) => {
  const { address } = await startServer();
  const phone = await newPhone();
  const page = await openApp(address, phone);
  await signIn(page);
  await openTab(page, 'SETTINGS');
  await page.getByRole('radio', { name: 'Distance: Yards' }).click();
  await close(page);

  const again = await openApp(address, phone);
  await openTab(again, 'SETTINGS');
  expect(await again.getByRole('radio', { name: 'Distance: Yards' }).isChecked()).toBe(true);
});

test('a reload in the middle of typing keeps what stands in the field', async () => {
  const { address } = await startServer();
  const rifle = { id: 'rifle', name: 'Long range', caliber: '6.5 Creedmoor' };
  const load = { id: 'load', rifleId: 'rifle', name: '140 match', cartridge: '6.5 Creedmoor' };
  const active = { activeRifleId: 'rifle', activeLoadId: 'load' };
  await storeRecord(address, { rifles: [rifle], loads: [load], ...active });
  const page = await openApp(address);
  await signIn(page);
  await page.getByText('Range conditions').click();
  await page.getByLabel('Target distance').fill('');
  await page.getByLabel('Target distance').pressSequentially('75');
  await page.reload();
  await page.getByText('75 m · 24 °C').waitFor();
});

test('the back button goes through the visited places and asks before it closes the app', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  for (const tab of ['SETTINGS', 'IMPORT', 'DEVICES', 'TARGET LIBRARY']) await openTab(page, tab);
  for (const shown of ['DEVICES', 'IMPORT', 'Settings and synchronization', 'Create or restore a rifle']) {
    await page.goBack();
    await page.getByRole('heading', { name: shown }).first().waitFor();
  }
  await page.goBack();
  await page.getByText(/Press BACK again to close/).waitFor();
});

test('a second tab says that the app is open elsewhere and takes over when the first is closed', async () => {
  const { address } = await startServer();
  const phone = await newPhone();
  const first = await openApp(address, phone);
  await first.getByText('Create the owner account').waitFor();
  const second = await openApp(address, phone);
  await second.getByText(/open in another tab/).waitFor();
  await photograph(second, 'open-elsewhere');
  await first.close();
  await press(second, 'TRY AGAIN');
  await second.getByText('Create the owner account').waitFor();
});
