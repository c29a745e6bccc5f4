/*
 * Leads a ladder of four charges through a whole run on a small phone. A chronograph series is
 * imported first, because its rounds are added to the run later. The plan then gives a run whose
 * batches are confirmed, and its velocities come partly from the series and partly from the
 * keyboard. After a reload in the middle of the entry the run is saved, one shot is excluded and
 * reinstated, and the run is analysed and repeated.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { root } from '../scripts/tools.mjs';
import {
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';
import { loadBatches } from './shot-ladder';
import { RECORD, writePlan } from './written-plan';

test('a run is loaded, confirmed, shot, measured and entered by hand, analysed, and repeated', async () => {
  const { address } = await startServer();
  const active = { activeRifleId: RECORD.rifles[0]!.id, activeLoadId: RECORD.loads[0]!.id };
  // The active ids come after the record, so they win over any that it holds itself.
  await storeRecord(address, { ...RECORD, ...active });
  const page = await openApp(address, await newPhone({ width: 360, height: 640 }));
  await signIn(page);
  await openTab(page, 'IMPORT');
  const series = join(root, 'samples', 'labradar-series.zip');
  await pickFiles(page, 'IMPORT LEGACY REPORT/TRACK ZIP / CSV', series);
  await press(page, 'SAVE SESSION — RECORD ONLY');
  await press(page, 'OK');

  await writePlan(page, 4);
  await press(page, 'NEW LINKED RUN');
  // Four batches of five rounds make the 20 loaded rounds that the chronograph's 9 are compared
  // with below.
  await loadBatches(page, 4);
  await photograph(page, 'run-loaded');
  await press(page, 'ALL LOADED · ENTER RESULTS');

  // The first round was fired to warm the barrel.
  await press(page, 'Show ROUNDS FROM THE CHRONOGRAPH');
  await press(page, 'Show labradar-series.zip');
  await press(page, '2705 fps');
  await press(page, 'NOT OF THIS RUN');
  await photograph(page, 'run-rounds');
  // Half of the ladder is still to be fired.
  await page.getByText(/^The chronograph has 9 rounds, and 20 were loaded/).waitFor();
  await press(page, 'ADD 9 ROUNDS TO THIS RUN');
  await press(page, 'ADD THEM SO');
  await page.getByText('N 5 · AVG 2712.2 · SD 7.95 · ES 20').waitFor();

  await press(page, 'Show POINT 3 · 41.4 gr');
  await page.getByLabel('Point 3, new velocities in feet per second').click();
  // The numbers tell where they were typed: point 3 gets 2731, 2732 and 2733, point 4 gets 2741,
  // 2742 and 2743. The latter average 2742 with a deviation of 1 and a spread of 2, which is what
  // has to be there after the reload.
  for (const place of [3, 4]) {
    // As with one hand: a number, "next", a number, and nothing pressed in between.
    for (const shot of [1, 2, 3]) {
      await page.keyboard.type(`${2700 + 10 * place + shot}`);
      await page.keyboard.press('Enter');
    }
    await page.getByLabel(`Point ${place}, Group size (mm)`).fill('14.2');
    if (place === 4) break;
    await photograph(page, 'run-results');
    await press(page, 'NEXT POINT');
    // Typing goes to whatever has the focus, so the next point's field must have it before the
    // loop goes on.
    await page.locator(`[aria-label^="Point ${place + 1}, new velocities"]:focus`).waitFor();
  }

  // The phone rang, and the app was gone.
  await page.waitForTimeout(500);
  await page.reload();
  await openTab(page, 'LOAD DEVELOPMENT');
  await page.getByText('N 3 · AVG 2742 · SD 1 · ES 2 · 14.2 mm').waitFor();
  await press(page, 'SAVE RUN CHANGES');
  await page.getByText(/^Run saved on this phone/).waitFor();

  await press(page, 'Show SHOT DISPOSITIONS');
  await page.getByRole('button', { name: 'Show POINT 4 · 41.6 gr' }).last().click();
  // Leaving out 2743 keeps 2741 and 2742: an average of 2741.5, a spread of 1 and a deviation of
  // 0.71, the root of 0.5. The group size stays as it was entered.
  await page.getByRole('button', { name: 'EXCLUDE VELOCITY' }).last().click();
  await page.getByText('N 2 · AVG 2741.5 · SD 0.71 · ES 1 · 1 excluded · 14.2 mm').waitFor();
  await press(page, 'REINSTATE VELOCITY');
  await page.getByText('N 3 · AVG 2742 · SD 1 · ES 2 · 14.2 mm').waitFor();

  await press(page, 'ANALYSE ALL COMPATIBLE RUNS');
  await press(page, 'GENERATE DETERMINISTIC ANALYSIS');
  await photograph(page, 'run-analysed', 2400);
  await page
    .getByRole('button', { name: /^4\. Results|Results/ })
    .first()
    .click();
  await press(page, 'REPEAT THIS EXACT TEST');
  await page
    .getByText(/run 1 - exact repeat$/)
    .first()
    .waitFor();
  // The repeat takes over the test but not its ammunition, so the new run starts without batches.
  expect(await page.getByText('No loading batches have been created for this run yet.').count()).toBe(1);
});
