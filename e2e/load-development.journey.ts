import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/firing-solution-examples';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';

test('a plan is begun, put away, brought back, and lies open after the app’s end', async () => {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [exampleRifle], loads: [exampleLoad] });
  const phone = await newPhone();
  const page = await openApp(address, phone);
  await signIn(page);
  await openTab(page, 'LOAD DEVELOPMENT');
  await press(page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await photograph(page, 'development-scope');
  await press(page, 'START THIS WORKSPACE');
  await page.getByLabel('Plan name').fill('Summer ladder');
  await press(page, 'OCW-STYLE ROUND ROBIN');
  await photograph(page, 'development-workspace', 1800);
  await press(page, 'CREATE ADAPTABLE PLAN');
  await page.getByText('2. OCW candidate confirmation').waitFor();
  await photograph(page, 'development-plan', 1400);

  await press(page, 'HIDE PLAN');
  await page.getByRole('dialog').getByRole('button', { name: 'HIDE PLAN' }).click();
  await press(page, 'SHOW HIDDEN PLANS · 1');
  await press(page, 'SHOW IN WORKSPACE');
  await press(page, 'SHOW PLAN');
  await press(page, 'OPEN CURRENT PLAN');

  await page.reload();
  await openTab(page, 'LOAD DEVELOPMENT');
  await page.getByText('2. OCW candidate confirmation').waitFor();
  expect(await page.getByText('RETRY').count()).toBe(0);
});
