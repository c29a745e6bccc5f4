/*
 * Checks the sign-in from the outside: creating an account and changing its details, a wrong
 * password, and work without the server. Each test starts a server of its own, so no account
 * carries over from one to the next. What has to survive is read back from the page after signing
 * out or reloading.
 */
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
  await page.getByLabel('New password again').fill(changed.password);
  await page.getByLabel('Current password').fill(OWNER.password);
  await photograph(page, 'sign-in-details');
  await press(page, 'UPDATE ACCOUNT');
  await page.getByText(changed.email).filter({ visible: true }).last().waitFor();
  await press(page, 'YES, CHANGE IT');
  await page.getByText('Your sign-in details were changed.').waitFor();
  await press(page, 'OK');
  await press(page, 'SIGN OUT');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  // After signing out, the form already holds the new address, not the one the account was created
  // with.
  expect(await page.getByLabel('Email address').inputValue()).toBe(changed.email);
  await signIn(page, changed);
});

test('a wrong password says so and keeps what was typed', async () => {
  const { address } = await startServer();
  // This first sign-in makes the account exist. The wrong password is then tried on another phone,
  // which has no session from it.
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
  // Only requests below `/api/` are cut off. The page's own files can still be loaded, so the
  // reload brings up the app, which then finds no service.
  await phone.route(`${server.address}/api/**`, (request) => request.abort());
  await page.reload();
  await page.getByText('Offline account record opened.').waitFor();
  await openTab(page, 'SETTINGS');
  await page.getByRole('radio', { name: 'Distance: Yards' }).click();
  // The requests are still being cut off here, so the choice of yards can only come back from what
  // the phone itself has kept.
  await page.reload();
  await openTab(page, 'SETTINGS');
  expect(await page.getByRole('radio', { name: 'Distance: Yards' }).isChecked()).toBe(true);
});
