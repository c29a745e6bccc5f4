import { expect, test, vi } from 'vitest';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';

test('a reload in the middle of typing keeps what stands in the field', async () => {
  const { address } = await startServer();
  const rifle = { id: 'rifle', name: 'Long range', caliber: '6.5 Creedmoor' };
  const load = { id: 'load', rifleId: 'rifle', name: '140 match', cartridge: '6.5 Creedmoor' };
  const active = { activeRifleId: 'rifle', activeLoadId: 'load' };
  await storeRecord(address, { rifles: [rifle], loads: [load], ...active });
  const page = await openApp(address);
  await signIn(page);
  await page.getByText('Range conditions').click();
  await page.getByLabel('Target distance', { exact: true }).fill('');
  await page.getByLabel('Target distance', { exact: true }).pressSequentially('75');
  await page.reload();
  await page.getByText('75 m · 24 °C').waitFor();
});

test('the app opens again without reception', async () => {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [{ id: 'rifle', name: 'Long range' }], activeRifleId: 'rifle' });
  const phone = await newPhone();
  const page = await openApp(address, phone);
  await signIn(page);
  await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/')))).toBe(true);
  await phone.setOffline(true);
  await page.reload();
  await page.getByText('Long range').first().waitFor();
  await page.close();
  await (await openApp(address, phone)).getByText('Long range').first().waitFor();
});

test('the back button goes through the visited places and asks before it closes the app', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  for (const tab of ['SETTINGS', 'IMPORT', 'DEVICES', 'TARGET LIBRARY']) await openTab(page, tab);
  for (const shown of [
    'Supported sensor connections',
    'Import measured velocity',
    'Settings and synchronization',
    'Create or restore a rifle',
  ]) {
    await page.goBack();
    await page.getByRole('heading', { name: shown }).first().waitFor();
  }
  await page.goBack();
  await page.getByText(/Press BACK again to close/).waitFor();
});

test('the second tap of a double one hits nothing that came to lie beneath it', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  await page.evaluate(() => {
    const hits: string[] = [];
    Object.assign(window, { hits });
    const note = ({ target }: MouseEvent) => {
      const part = (target as Element).closest('[role=button], [role=tab]');
      if (part) hits.push(part.getAttribute('aria-label') ?? part.textContent);
    };
    document.addEventListener('click', note, true);
  });
  const tabs = ['MY WORKSPACE', 'LOAD DEVELOPMENT', 'TARGET LIBRARY', 'IMPORT', 'DEVICES', 'SETTINGS'];
  for (const tab of tabs) {
    await page.getByLabel('Open app menu').click();
    const item = page.getByRole('tab', { name: tab, exact: true });
    await item.click({ trial: true });
    const { x, y } = (await item.boundingBox())!;
    await page.mouse.click(x + 100, y + 20);
    await page.waitForTimeout(150);
    await page.mouse.click(x + 100, y + 20);
  }
  const hits = await page.evaluate(() => (window as unknown as { hits: string[] }).hits);
  expect(hits).toEqual(tabs.flatMap((tab) => ['Open app menu', tab]));

  // Whoever presses something else right away means it.
  const item = page.getByRole('tab', { name: 'IMPORT', exact: true });
  await press(page, 'Open app menu');
  await item.click({ trial: true });
  const { x, y } = (await item.boundingBox())!;
  await page.keyboard.press('Escape');
  await item.waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);
  await press(page, 'Open app menu');
  await page.mouse.click(x + 100, y + 20);
  await item.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => (window as unknown as { hits: string[] }).hits.at(-1))).toBe('IMPORT');
});

test('a browser that answers late is no second tab', async () => {
  const { address } = await startServer();
  const phone = await newPhone();
  await phone.addInitScript(() => {
    const { request } = LockManager.prototype;
    LockManager.prototype.request = async function (...given: unknown[]) {
      await new Promise((resolve) => setTimeout(resolve, 3000));
      return Reflect.apply(request, this, given);
    };
  });
  const page = await openApp(address, phone);
  await page.getByText(/Create the owner account|open in another tab/).waitFor();
  expect(await page.getByText('open in another tab').count()).toBe(0);
});

test('other tabs say that the app is open elsewhere, and one of them takes over when the first is closed', async () => {
  const { address } = await startServer();
  const phone = await newPhone();
  const first = await openApp(address, phone);
  await first.getByText('Create the owner account').waitFor();
  const second = await openApp(address, phone);
  await second.getByText(/open in another tab/).waitFor();
  await photograph(second, 'open-elsewhere');
  const third = await openApp(address, phone);
  await third.getByText(/open in another tab/).waitFor();
  await press(second, 'TRY AGAIN');
  await second.getByText(/open in another tab/).waitFor();
  await first.close();
  const opened = () =>
    Promise.all([second, third].map((page) => page.getByText('Create the owner account').count()));
  await vi.waitUntil(async () => (await opened()).includes(1), 20_000);
  // The other one has looked in vain meanwhile, and goes on waiting.
  await third.waitForTimeout(4000);
  const [isSecond] = await opened();
  const [owner, waiting] = isSecond ? [second, third] : [third, second];
  await waiting.getByText(/open in another tab/).waitFor();
  await owner.close();
  await waiting.getByText('Create the owner account').waitFor();
});
