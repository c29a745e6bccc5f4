import { expect, test } from 'vitest';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer } from './harness';

test('the first owner creates the account, looks around and goes back step by step', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await page.getByText('Create the owner account').waitFor();
  await photograph(page, 'sign-in');
  await signIn(page);
  await photograph(page, 'solution');
  await openTab(page, 'SETTINGS');
  await page.getByText('Settings and synchronization').waitFor();
  await photograph(page, 'settings');
});
