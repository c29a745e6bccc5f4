/*
 * Brings range files into the app until a measured mean velocity replaces the one in the load. A
 * photo is refused first, then a file from another device is recognised, and at last a series is
 * reviewed and applied. The result is checked in the import view, as an exported spreadsheet, and
 * again in MY WORKSPACE.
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

/**
 * All three samples go in by this one button, whatever device they come from, so the app has to
 * tell them apart by itself.
 */
const LABRADAR = 'IMPORT LEGACY REPORT/TRACK ZIP / CSV';

const pick = (page: Page, button: string, sample: string) =>
  pickFiles(page, button, join(root, 'samples', sample));

test('a file from the range becomes the velocity that the load is calculated with', async () => {
  const { address } = await startServer();
  const rifle = { id: 'rifle', name: 'Long range', caliber: '6.5 Creedmoor', zeroDistanceM: 100 };
  const load = { id: 'load', rifleId: 'rifle', name: '140 match', muzzleVelocityFps: 2650, bcG7: 0.31 };
  const active = { activeRifleId: 'rifle', activeLoadId: 'load' };
  // The load is stored as the active one. Its 2650 fps is the old value in the "2650 → 2711.8"
  // awaited below.
  await storeRecord(address, { rifles: [rifle], loads: [load], ...active });
  const page = await openApp(address);
  await signIn(page);
  await openTab(page, 'IMPORT');
  // The form opens at the lower edge, and comes into view with its buttons.
  await press(page, 'ENTER VELOCITIES');
  await page.getByRole('button', { name: 'REVIEW VELOCITIES' }).waitFor();
  await press(page, 'CANCEL');
  await pick(page, LABRADAR, 'reloading-form.jpg');
  await page.getByText('UNSUPPORTED LABRADAR FORMAT').waitFor();
  await press(page, 'OK');
  // The file says which device wrote it.
  await pick(page, LABRADAR, 'shotview-session.csv');
  await page.getByText('COMPLETE GARMIN ROUND TABLE').waitFor();

  await pick(page, LABRADAR, 'labradar-series.zip');
  await page.getByText('IGNORED OUTLIERS: 2805 fps').waitFor();
  await photograph(page, 'chronograph-review');
  await press(page, 'APPLY MEAN V0 TO THIS LOAD');
  // The first press only asks; this one confirms. The names must match whole, so the two buttons
  // are not confused.
  await press(page, 'APPLY');
  await press(page, 'OK');
  await page.getByText('V0 APPLIED: 2650 → 2711.8 fps').waitFor();

  await page.getByRole('button', { name: /OPEN FULL REPORT/ }).click();
  await photograph(page, 'chronograph-report', 3200);
  expect((await receiveFile(page, 'SHARE REAL XLSX')).name).toMatch(/^tallowvane-labradar-chrono-.*\.xlsx$/);

  // Its page in MY WORKSPACE shows the same sessions.
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Chronograph' }).click();
  await page.getByText('V0 APPLIED: 2650 → 2711.8 fps').waitFor();
});
