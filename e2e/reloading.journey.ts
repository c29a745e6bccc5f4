/*
 * Takes the reloading part of the app from an added measurement to a saved and reviewed batch. A
 * rifle and a load are stored on the server before the app opens; then a measurement joins the
 * form, rounds are typed in, and the page is reloaded in the middle of the entry. The saved batch
 * goes out as a workbook and a PDF. Last, a photographed sheet is imported, corrected and
 * approved. Everything happens on one page, so each step needs the state that the one before it
 * left.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { root } from '../scripts/tools.mjs';
import {
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
  storeRecord,
} from './harness';

const rifle = { id: 'rifle', name: 'Long range', caliber: '6.5 Creedmoor', zeroDistanceM: 100 };
const load = {
  id: 'load',
  rifleId: 'rifle',
  name: '140 match',
  cartridge: '6.5 Creedmoor',
  powderChargeGrains: 41.5,
};

async function openReloading(page: Page): Promise<void> {
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Reloading' }).click();
}

/**
 * The same label stands at the field of each round, so the round picks one of them: nth counts
 * from 0, and round 2 is nth(1).
 */
const valueOfRound = (page: Page, label: string, round: number) =>
  page.getByLabel(label, { exact: true }).nth(round - 1);

test('from a form of one’s own and a photographed sheet to averages, a report and a workbook', async () => {
  const { address } = await startServer();
  const active = { activeRifleId: 'rifle', activeLoadId: 'load' };
  await storeRecord(address, { rifles: [rifle], loads: [load], ...active });
  const page = await openApp(address);
  await signIn(page);
  await openReloading(page);

  await press(page, 'Show the measurements of the form');
  await page.getByLabel('Label', { exact: true }).fill('Neck wall');
  await page.getByLabel('Unit (optional)').fill('mm');
  await press(page, 'ADD MEASUREMENT');
  expect((await receiveFile(page, 'SHARE PDF')).name).toBe('tallowvane-worksheet-individual-rounds-r2.pdf');
  await press(page, 'ENTER IN APP — INDIVIDUAL ROUNDS');
  // The keyboard's enter key leads from value to value.
  await valueOfRound(page, 'Powder charge (gr)', 1).click();
  // Nothing is clicked between the values, so each lands where Enter has moved the focus. 41.5
  // goes into the first round's powder charge, 0.31 is looked for in its neck wall after the
  // reload, and 54.2 in the CBTO of round 2.
  for (const value of ['41.5', '0.31', '54.2']) {
    await page.keyboard.type(value);
    await page.keyboard.press('Enter');
  }
  expect(await valueOfRound(page, 'Base to Ogive (CBTO) (mm)', 2).inputValue()).toBe('54.2');

  // What isn't saved yet outlives the app.
  await page.waitForTimeout(500);
  await page.reload();
  await openReloading(page);
  await press(page, 'GO ON');
  expect(await valueOfRound(page, 'Neck wall (mm)', 1).inputValue()).toBe('0.31');
  await photograph(page, 'reloading-entry', 2400);
  await press(page, 'SAVE BATCH OFFLINE');
  expect((await receiveFile(page, 'SHARE COMPLETE XLSX')).name).toMatch(
    /^TallowVane-.*-reloading-report\.xlsx$/,
  );
  expect((await receiveFile(page, 'SHARE PDF')).name).toMatch(/^tallowvane-reload-report-.*\.pdf$/);
  await press(page, 'CLOSE SAVED BATCH');

  // The sheet was printed from the form before: its code tells.
  await pickFiles(page, 'CHOOSE', join(root, 'samples/reloading-form.jpg'));
  await press(page, 'IMPORT INTO ONE BATCH FOR REVIEW');
  await press(page, 'TODAY');
  await page.getByText('Verify one complete batch').waitFor();
  const weight = page.getByLabel('Value to use for Finished round weight, round 2');
  await weight.fill('351.1');
  await press(page, 'CORRECT, Finished round weight, round 2');
  await photograph(page, 'reloading-review');
  // The count is part of the button's name, so exactly 27 values have to be clear here. As for the
  // spread below, five weights 0.1 apart would give it: their squared deviations add up to 0.10, a
  // quarter of that is 0.025, and its root is 0.1581.
  await press(page, 'APPROVE 27 CLEAR VALUES');
  // The spread of all five weights.
  await page.getByText('0.1581', { exact: true }).waitFor();
  await photograph(page, 'reloading-reviewed', 2400);
  await press(page, 'SAVE REVIEW OFFLINE');
  await press(page, 'CLOSE BATCH REVIEW');
  await page.getByRole('button', { name: 'REVIEW PHOTO VALUES' }).waitFor();
});
