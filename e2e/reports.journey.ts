/*
 * Follows one plan through the files that the app gives out, first on paper and then with results.
 * The plan is written and shared as a PDF, a run is made from it, and three velocities are typed
 * for its first point. Only after the run is saved are the table, the workbook and the results PDF
 * fetched and their names, rows or pages checked.
 */
import { expect, test } from 'vitest';
import { readPdfPages } from '../src/paper/testing/pdf-pages';
import {
  newPhone,
  openApp,
  photograph,
  press,
  receiveFile,
  signIn,
  startServer,
  storeRecord,
} from './harness';
import { RECORD, writePlan } from './written-plan';

test('a plan goes to the range on paper, and comes back as a report, a table and a workbook', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const page = await openApp(address, await newPhone({ width: 360, height: 640 }));
  await signIn(page);
  await writePlan(page, 9);
  await press(page, 'EXPORTS');
  const form = await receiveFile(page, 'SHARE PLAN PDF');
  expect(form.name).toBe('tallowvane-load-development-plan-summer-ladder-r2.pdf');
  expect(readPdfPages(form.bytes)).toHaveLength(2);
  await page.getByText('Share plan PDF completed.').waitFor();
  // No run has been made from the plan yet, so there are no results to print. The results PDF is
  // asked for again at the end, once velocities are saved.
  expect(await page.getByRole('button', { name: 'SAVE RESULTS PDF' }).isDisabled()).toBe(true);
  await photograph(page, 'plan-exports');

  await press(page, '← BACK');
  await press(page, 'NEW LINKED RUN');
  await press(page, 'CREATE BATCHES FOR EVERY TEST POINT');
  await page.getByLabel('Show results and evidence').click();
  // Spaces part the shots, and their order counts: 2712.5 is typed second, and the table is
  // expected to hold it right after a 2, marked as manual.
  await page.getByLabel('Point 1, new velocities in feet per second').fill('2700 2712.5 2705');
  await press(page, 'SAVE RUN CHANGES');
  await page.getByText(/^Run saved on this phone/).waitFor();
  await press(page, 'EXPORT / INTAKE');
  const table = await receiveFile(page, 'SAVE RAW + CURATED CSV');
  expect(table.name).toBe('tallowvane-load-development-results-summer-ladder-r2.csv');
  expect(table.bytes.toString()).toContain(',shot_observation,');
  expect(table.bytes.toString()).toContain(',2,2712.5,,,manual,');
  await page.getByText('The file was saved where you chose.').waitFor();
  await photograph(page, 'results-exports');
  const workbook = await receiveFile(page, 'SHARE COMPLETE XLSX');
  expect(workbook.name).toMatch(/\.xlsx$/);
  await page.getByText('Share results XLSX completed.').waitFor();
  expect(readPdfPages((await receiveFile(page, 'SHARE RESULTS PDF')).bytes)).toHaveLength(1);
});
