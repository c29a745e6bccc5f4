import type { Page } from 'playwright-core';
import { openTab, press } from './harness';

export const stage = (page: Page, name: string) =>
  page.getByRole('button', { name: new RegExp(name) }).click();

export async function createRun(page: Page): Promise<void> {
  await stage(page, '2. Ammunition');
  await press(page, 'CREATE NEW AMMUNITION RUN');
}

/** A batch of five rounds for each point of the run. */
export async function loadBatches(page: Page, points: number): Promise<void> {
  await press(page, 'CREATE BATCHES FOR EVERY TEST POINT');
  for (let place = 1; place <= points; place += 1) {
    await page.getByLabel(`Batch ${place}, actual rounds loaded`).fill('5');
    await page.getByRole('button', { name: /^CONFIRM ACTUAL BATCH: .* IN EACH ROUND$/ }).click();
    await page.getByText(`${place} of ${points} batches confirmed`).waitFor();
  }
}

/** The groups of a ladder that was shot twice, in millimetres. The third charge does best. */
const GROUPS = {
  first: ['18', '12', '8', '14'],
  again: ['19', '13', '8.5', '15'],
};

/** What was measured of each charge at the range. */
export async function enterGroups(page: Page, time: keyof typeof GROUPS): Promise<void> {
  await stage(page, '4. Results');
  for (const [place, size] of GROUPS[time].entries()) {
    const velocities = page.locator(`[aria-label^="Point ${place + 1}, new velocities"]`);
    if (place > 0) {
      await press(page, 'NEXT POINT');
      await velocities.and(page.locator(':focus')).waitFor();
    }
    const fps = 2700 + 20 * place;
    await velocities.fill(`${fps - 4} ${fps} ${fps + 4}`);
    await page.getByLabel('Group size (mm)').fill(size);
  }
  // The last point has a button of its own for it.
  await page.getByRole('button', { name: 'SAVE RUN CHANGES' }).first().click();
  await page.getByText(/^Run saved on this phone/).waitFor();
}

/** The ladder is shot once more, and analysed. */
export async function shootAgain(page: Page): Promise<void> {
  await press(page, 'REPEAT THIS EXACT TEST');
  await enterGroups(page, 'again');
  await stage(page, '5. Analysis');
  await press(page, 'GENERATE DETERMINISTIC ANALYSIS');
  await page.getByText('REPEATED PATTERN').first().waitFor();
}

export async function shootTwice(page: Page): Promise<void> {
  await createRun(page);
  await enterGroups(page, 'first');
  await shootAgain(page);
}

/** Makes the best charge a load of the cabinet. */
export async function acceptLoad(page: Page): Promise<void> {
  await stage(page, '6. Next decision');
  await press(page, 'SMALLEST RECORDED GROUP AVERAGE: POINT 3');
  await press(page, 'ACCEPT SELECTED POINT');
  await press(page, 'SAVE ACCEPTED LOAD ONCE');
  await page.getByText(/^It stands in your cabinet/).waitFor();
}

/** Enters what a solution needs beside what was measured, and gives the clicks that the app tells then. */
export async function completeLoad(page: Page): Promise<string> {
  await press(page, 'COMPLETE THIS LOAD');
  await page.getByLabel(/measured G7 BC/).fill('0.32');
  await press(page, 'SAVE CHANGES');
  return solve(page);
}

/** Gives the clicks for the active load. */
export async function solve(page: Page): Promise<string> {
  await openTab(page, 'SOLUTION');
  await press(page, 'CALCULATE + ANNOUNCE');
  const clicks = page.getByText('ELEVATION CLICKS').locator('..');
  await clicks.waitFor();
  return clicks.innerText();
}
