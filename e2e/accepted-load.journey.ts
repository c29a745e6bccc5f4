import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/firing-solution-examples';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';

const stage = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(name) }).click();

/** The group of each charge, as it was measured at the range. */
async function enterGroups(page: Page, sizes: readonly string[]) {
  await stage(page, '4. Results');
  for (const [place, size] of sizes.entries()) {
    if (place > 0) await press(page, 'NEXT POINT');
    await page.getByLabel('Group size (mm)').fill(size);
  }
  await press(page, 'SAVE RUN CHANGES');
  await page.getByRole('button', { name: 'RUN SAVED' }).waitFor();
}

test('a ladder that was shot twice ends as a load in the cabinet, and the solution asks for the rest', async () => {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [exampleRifle], loads: [exampleLoad] });
  const page = await openApp(address, await newPhone());
  await signIn(page);
  await openTab(page, 'LOAD DEVELOPMENT');
  await press(page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await page.getByRole('button', { name: /match 140 gr/ }).click();
  await press(page, 'START THIS WORKSPACE');
  await page.getByLabel('Plan name').fill('Summer ladder');
  await press(page, 'CREATE ADAPTABLE PLAN');

  await page.getByLabel('Start', { exact: true }).fill('41');
  await page.getByLabel('Increment').fill('0.2');
  await page.getByLabel('Number of points').fill('4');
  await press(page, 'APPLY PROGRESSION TO THIS STEP');
  await press(page, 'Show FIXED RECIPE FOR THIS REVISION');
  await page.getByLabel('Powder', { exact: true }).fill('N 150');
  await press(page, 'Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  await page.getByLabel('Published source / edition / page').fill('Reloading manual 9, p. 212');
  await page.getByLabel('Published start (gr)').fill('40');
  await page.getByLabel('Published maximum (gr)').fill('43');
  await press(page, 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE');
  await page.getByText(/ACCEPTED · SAVE REVISION/).waitFor();
  await press(page, 'SAVE PLAN & CONTINUE');
  await page.getByRole('button', { name: 'PLAN SAVED' }).waitFor();

  await stage(page, '2. Ammunition');
  await press(page, 'CREATE NEW AMMUNITION RUN');
  await enterGroups(page, ['18', '12', '8', '14']);
  await press(page, 'REPEAT THIS EXACT TEST');
  await enterGroups(page, ['19', '13', '8.5', '15']);
  await stage(page, '5. Analysis');
  await press(page, 'GENERATE DETERMINISTIC ANALYSIS');
  await page.getByText('REPEATED PATTERN').first().waitFor();
  await photograph(page, 'development-analysis');

  await stage(page, '6. Next decision');
  await press(page, 'SMALLEST RECORDED GROUP AVERAGE: POINT 3');
  await press(page, 'ACCEPT SELECTED POINT');
  await press(page, 'SAVE ACCEPTED LOAD ONCE');
  await page.getByText('It stands in your cabinet.').waitFor();
  await photograph(page, 'development-accepted-load');
  await openTab(page, 'SOLUTION');
  await page.getByText(/COMPLETE PROFILE: .*Measured muzzle velocity/).waitFor();
});
