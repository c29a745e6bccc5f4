import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import { openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';

/** The owner's workspace for their rifle and bullet, where plans are begun. */
async function openWorkspace(): Promise<Page> {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [exampleRifle], loads: [exampleLoad] });
  const page = await openApp(address);
  await signIn(page);
  await openTab(page, 'LOAD DEVELOPMENT');
  await press(page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await photograph(page, 'development-scope');
  await press(page, '140 gr match');
  await press(page, 'START THIS WORKSPACE');
  return page;
}

test('a plan is begun, put away, brought back, and lies open after the app’s end', async () => {
  const page = await openWorkspace();
  await page.getByLabel('Plan name').fill('Summer ladder');
  await press(page, 'OTHERS · 12');
  await press(page, 'OCW-STYLE ROUND ROBIN');
  await photograph(page, 'development-workspace');
  await press(page, 'CREATE ADAPTABLE PLAN');
  await page.getByText('2. OCW candidate confirmation').first().waitFor();

  await page.goBack();
  await press(page, 'HIDE');
  await press(page, 'HIDE PLAN');
  await press(page, 'SHOW HIDDEN PLANS · 1');
  await press(page, 'SHOW IN WORKSPACE');
  await press(page, 'SHOW PLAN');
  await press(page, 'OPEN CURRENT PLAN');
  await page.getByText('2. OCW candidate confirmation').first().waitFor();

  await page.reload();
  await openTab(page, 'LOAD DEVELOPMENT');
  await page.getByText('2. OCW candidate confirmation').first().waitFor();
  expect(await page.getByRole('button', { name: 'RETRY', exact: true }).count()).toBe(0);

  await press(page, 'HIDE PLAN');
  await page.getByRole('button', { name: 'HIDE PLAN' }).last().click();
  await page.getByRole('button', { name: 'SHOW HIDDEN PLANS · 1' }).waitFor();
});

test('a ladder outlives the app’s end, is refused while nobody should fire it, and is carried into a run', async () => {
  const page = await openWorkspace();
  const enter = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);
  const saved = (revision: number) => page.getByText(`REVISION ${revision} SAVED`).waitFor();
  await enter('Plan name', 'Summer ladder');
  await press(page, 'OTHERS · 12');
  await press(page, 'CHARGE GROUPS, THEN SEATING DEPTH');
  await press(page, 'CREATE ADAPTABLE PLAN');
  await page
    .locator('input:focus')
    .and(page.getByLabel('Start', { exact: true }))
    .waitFor();
  await page.keyboard.type('41');
  await enter('Increment', '0.2');
  await press(page, 'APPLY PROGRESSION TO THIS STEP');
  await enter('Point 7, value', '42.');
  await page.getByText('DRAFT ON THIS PHONE ·').waitFor();

  await page.reload();
  await openTab(page, 'LOAD DEVELOPMENT');
  await expect.poll(() => page.getByLabel('Point 7, value').inputValue()).toBe('42.');
  await photograph(page, 'development-plan-reopened');
  await enter('Point 7, value', '42.9');
  await press(page, 'Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  await enter('Published source / edition / page', 'Manual, 3rd edition');
  await enter('Published start (gr)', '40');
  await enter('Published maximum (gr)', '42.5');
  await press(page, 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE');
  await page.getByText('ACCEPTED · SAVE REVISION').waitFor();
  await press(page, 'SAVE PLAN & CONTINUE');
  await saved(2);
  await page.getByText('Point 7 exceeds the user-entered published maximum.').first().waitFor();
  await photograph(page, 'development-plan-refused');
  await page.getByText('Which powder do the rounds of “Charge-weight groups” get?').first().waitFor();
  await page.getByRole('button', { name: 'SHOW WHERE' }).first().click();
  await page
    .locator('input:focus')
    .and(page.getByLabel('Powder', { exact: true }))
    .waitFor();
  await page.keyboard.type('N 150');

  await enter('Point 7, value', '42.2');
  await enter('New branch name', 'Cold days');
  await press(page, 'SAVE PLAN & CONTINUE');
  await saved(3);
  await press(page, 'BRANCH FROM THIS REVISION');
  await saved(4);
  await press(page, 'Show REVISION HISTORY · 4');
  await page.getByRole('button', { name: 'RESTORE AS NEW CURRENT' }).first().click();
  await page.getByRole('button', { name: 'RESTORE AS NEW CURRENT' }).last().click();
  await saved(5);

  await press(page, 'ABANDONED');
  await page.getByText('ABANDONED PLAN · READ ONLY').waitFor();
  await press(page, '← WORKSPACE');
  await press(page, 'SHOW ABANDONED PLANS · 1');
  await press(page, 'REACTIVATE…');
  await press(page, 'REACTIVATE AS PAUSED');
  await press(page, 'OPEN CURRENT PLAN');
  await page.getByRole('button', { name: 'NEW LINKED RUN' }).first().click();
  await page.getByText('Charge-weight groups - run 1').first().waitFor();
  await photograph(page, 'development-run');
});
