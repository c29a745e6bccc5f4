import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { enterRifle } from './first-setup';
import { openApp, press, signIn, startServer } from './harness';

/** As a finger does it: the browser makes a press of it only once that has left the screen. */
async function touch(page: Page, target: Locator): Promise<void> {
  const { x, y, width, height } = (await target.boundingBox())!;
  await page.touchscreen.tap(x + width / 2, y + height / 2);
}

const topOf = async (target: Locator) => Math.round((await target.boundingBox())!.y);

test('what a finger touches gets the touch, and stays beneath it while a question opens above', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  await enterRifle(page);
  await press(page, 'Go to Solution');
  await press(page, 'CREATE LOAD PROFILE');
  const length = page.getByRole('textbox', { name: 'Projectile length' });
  const question = page.getByText(/longer than any rifle bullet/);
  const enterMillimetres = async () => {
    await length.fill('');
    await touch(page, length);
    await page.keyboard.type('35,9');
    await question.waitFor({ state: 'hidden' });
  };

  await page.getByLabel('Muzzle velocity').scrollIntoViewIfNeeded();
  for (const name of ['Projectile diameter', 'Muzzle velocity']) {
    await enterMillimetres();
    const field = page.getByRole('textbox', { name });
    const before = await topOf(field);
    await touch(page, field);
    await question.waitFor();
    await expect.poll(() => topOf(field)).toBe(before);
    expect(await field.evaluate((element) => element === document.activeElement)).toBe(true);
  }

  await enterMillimetres();
  await touch(page, page.getByRole('button', { name: 'ADD LOAD', exact: true }));
  await page.getByText('Enter a load name.').waitFor();
});
