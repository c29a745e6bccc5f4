/*
 * Follows two invitations from the owner's settings page to a friend's phone: one is revoked and
 * must be refused, the other opens an account. Both phones use one server, and the codes pass
 * between them in `codes`, kept by address.
 */
import { expect, test } from 'vitest';
import {
  comeToFront,
  invite,
  newPhone,
  OWNER,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  startServer,
} from './harness';

const FRIEND = 'friend@example.com';

test('the owner invites a friend, who comes in with the code, and takes back one that went astray', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  await openTab(page, 'SETTINGS');

  const codes: Record<string, string> = {};
  for (const email of [FRIEND, 'astray@example.com']) codes[email] = await invite(page, email);
  // Both invitations have such a button, so the search stays within the one that went astray.
  await page.getByLabel('Invitation for astray@example.com').getByRole('button', { name: 'REVOKE' }).click();
  await press(page, 'Revoke');
  await page.getByText('REVOKED', { exact: true }).waitFor();

  const friend = await openApp(address, await newPhone());
  await press(friend, 'REGISTER WITH INVITATION');
  await friend.getByLabel('Invitation code').fill(codes['astray@example.com']!);
  // The address belongs to the code, so the refusal can only come from the revocation.
  await friend.getByLabel('Email address').fill('astray@example.com');
  await friend.getByLabel('Password').fill(OWNER.password);
  await press(friend, 'CREATE ACCOUNT');
  await friend.getByText('This invitation code is not valid').waitFor();
  await press(friend, 'OK');
  await friend.getByLabel('Invitation code').fill(codes[FRIEND]!);
  // `signIn` overwrites the address left from the failed attempt and also finds the button when it
  // reads CREATE ACCOUNT.
  await signIn(friend, { ...OWNER, email: FRIEND });
  await openTab(friend, 'SETTINGS');
  expect(await friend.getByText('Invitation-only accounts').count()).toBe(0);

  // The owner comes back from the message that brought the friend here.
  await comeToFront(page);
  await page.getByText(`Accepted by ${FRIEND}`).scrollIntoViewIfNeeded();
  await photograph(page, 'invitations');
});
