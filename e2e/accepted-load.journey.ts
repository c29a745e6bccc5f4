import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';
import { RECORD, writePlan } from './written-plan';

const stage = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(name) }).click();

/** The group of each charge, as it was measured at the range. */
async function enterGroups(page: Page, sizes: readonly string[]) {
  await stage(page, '4. Results');
  for (const [place, size] of sizes.entries()) {
    if (place > 0) await press(page, 'NEXT POINT');
    await page.getByLabel('Group size (mm)').fill(size);
  }
  // The last point has a button of its own for it.
  await page.getByRole('button', { name: 'SAVE RUN CHANGES' }).first().click();
  await page.getByText(/^Run saved on this phone/).waitFor();
}

test('a ladder that was shot twice ends as a load that the solution calculates with', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const page = await openApp(address, await newPhone());
  await signIn(page);
  await writePlan(page, 4);

  await stage(page, '2. Ammunition');
  await press(page, 'CREATE NEW AMMUNITION RUN');
  await enterGroups(page, ['18', '12', '8', '14']);
  await press(page, 'REPEAT THIS EXACT TEST');
  await enterGroups(page, ['19', '13', '8.5', '15']);
  await stage(page, '5. Analysis');
  await press(page, 'GENERATE DETERMINISTIC ANALYSIS');
  await page.getByText('REPEATED PATTERN').first().waitFor();
  await photograph(page, 'development-analysis');

  await press(page, 'OPEN OPTIONAL AI AUDIT');
  await press(page, 'REVIEW AND CONFIRM DATA SHARING');
  await press(page, 'GENERATE OPTIONAL AI AUDIT');
  await page.getByText(/^Average group size: lowest 8.25 mm at Point 3/).waitFor();
  await photograph(page, 'development-ai-audit');
  await press(page, '← ANALYSIS');

  await stage(page, '6. Next decision');
  await press(page, 'SMALLEST RECORDED GROUP AVERAGE: POINT 3');
  await press(page, 'ACCEPT SELECTED POINT');
  await page.getByLabel('Powder, required').fill('N 150');
  await press(page, 'SAVE ACCEPTED LOAD ONCE');
  await page.getByText(/^It stands in your cabinet/).waitFor();
  await photograph(page, 'development-accepted-load');

  await press(page, 'COMPLETE THIS LOAD');
  await page.getByLabel(/measured G7 BC/).fill('0.32');
  await page.getByLabel(/^Muzzle velocity/).fill('2720');
  await press(page, 'SAVE CHANGES');
  await openTab(page, 'SOLUTION');
  await press(page, 'CALCULATE + ANNOUNCE');
  await page.getByText('ELEVATION CLICKS').waitFor();
});
