import { expect, test } from 'vitest';
import { openApp, photograph, startServer } from './harness';

test('the widget page shows every widget, and nothing is wider than the phone', async () => {
  const { address } = await startServer();
  const page = await openApp(`${address}/?widgets`);
  await page.getByText('Dialogs and toasts').waitFor();
  await photograph(page, 'widgets', 3200);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(412);
});
