import { expect, test } from 'vitest';
import { openApp, photograph, startServer } from './harness';

test('the widget page shows every widget and the sample screens, and nothing is wider than the phone', async () => {
  const { address } = await startServer();
  const page = await openApp(`${address}/?widgets`);
  const width = () => page.evaluate(() => document.documentElement.scrollWidth);
  await page.getByText('Dialogs and toasts').waitFor();
  await photograph(page, 'widgets', 4900);
  expect(await width()).toBe(412);
  await page.getByRole('button', { name: 'Analysis' }).click();
  await page.getByText('Candidate review').waitFor();
  await photograph(page, 'widgets-analysis', 3100);
  expect(await width()).toBe(412);
});
