import { expect, test } from 'vitest';
import { openApp, photograph, press, startServer } from './harness';

test('the widget page shows every widget and the sample screens, and nothing is wider than the phone', async () => {
  const { address } = await startServer();
  const page = await openApp(`${address}/?widgets`);
  const width = () => page.evaluate(() => document.documentElement.scrollWidth);
  await page.getByText('Dialogs and toasts').waitFor();
  await photograph(page, 'widgets', 4900);
  expect(await width()).toBe(412);
  await press(page, 'ASK');
  const readOn = page.getByText('Scroll to read on');
  await readOn.waitFor();
  await photograph(page, 'widgets-long-question');
  await page.mouse.move(206, 400);
  await page.mouse.wheel(0, 100_000);
  await readOn.waitFor({ state: 'hidden' });
  await page.getByRole('dialog').getByRole('button', { name: 'CANCEL' }).click();
  await page.getByRole('button', { name: 'Analysis' }).click();
  await page.getByText('Candidate review').waitFor();
  await photograph(page, 'widgets-analysis', 3100);
  expect(await width()).toBe(412);

  await press(page, 'Audit');
  const ask = page.getByRole('button', { name: 'GENERATE A NEW AUDIT OF THIS ANALYSIS' });
  expect(await ask.isDisabled()).toBe(true);
  await press(page, 'REVIEW AND CONFIRM DATA SHARING');
  expect(await ask.isDisabled()).toBe(false);
  await photograph(page, 'widgets-audit', 1900);
  await press(page, 'Evidence changed');
  expect(await page.getByRole('button', { name: 'USE AS A USER-REVIEWED DRAFT' }).isDisabled()).toBe(true);

  await press(page, 'Stages');
  await page.getByRole('button', { name: 'START FIRING' }).waitFor();
  await photograph(page, 'widgets-stages', 1700);
  await press(page, 'Target on the server');
  await press(page, 'SHOW SAVED RECORD FIELDS');
  await photograph(page, 'widgets-server-target');
  await press(page, 'CLOSE SERVER VIEW');
  expect(await width()).toBe(412);
});
