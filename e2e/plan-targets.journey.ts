import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { readPdfPages } from '../src/paper/testing/pdf-pages';
import {
  newPhone,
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
import { photographCorner, photographPage } from './target-camera';
import { RECORD, writePlan } from './written-plan';

async function shared(page: Page, button: string) {
  const { name, bytes } = await receiveFile(page, button);
  return { name, pages: readPdfPages(bytes) };
}

test('nine charges get their targets, first without a run and then with codes', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const phone = await newPhone({ width: 360, height: 640 });
  const page = await openApp(address, phone);
  await signIn(page);
  await writePlan(page, 9);

  await page.getByRole('button', { name: /^3. Targets/ }).click();
  await press(page, '6-UP');
  const plain = await shared(page, 'SHARE PDF');
  expect(plain.name).toBe('tallowvane-offline-plan-targets-rev-2-step-1-6up.pdf');
  expect(plain.pages).toHaveLength(2);
  await page.getByText(/retained as UNLINKED/).waitFor();
  await photograph(page, 'offline-targets');
  await page.getByRole('button', { name: '3. Targets, Done' }).waitFor();

  await press(page, '< BACK TO PLAN');
  await press(page, 'CREATE LINKED RUN + QR TARGETS');
  const markSize = page.getByLabel('Physical mark size (mm)');
  await markSize.fill('40,5');
  const printing = page.waitForRequest(/\/local\/print$/);
  const linked = await shared(page, 'SHARE TARGET PDF');
  expect(linked.name).toMatch(/^tallowvane-load-targets-4up-[\da-f-]{36}\.pdf$/);
  expect(linked.pages).toHaveLength(3);
  await press(page, '← BACK');
  await page.getByRole('button', { name: /^3. Targets/ }).click();
  await page.getByText(/NEXT PACK LINEAGE: reprint of/).waitFor();
  expect(await markSize.inputValue()).toBe('40.5');
  await photograph(page, 'linked-targets');

  const { html } = (await printing).postDataJSON();
  const photo = await photographCorner(phone, html);
  const wholePage = await photographPage(phone, html);
  await press(page, 'Show or hide selected rifle and projectile');
  await press(page, 'CHANGE RIFLE / PROJECTILE');
  await openTab(page, 'SOLUTION');
  await page.getByLabel('Open app menu').click();
  await photograph(page, 'menu');
  await press(page, 'Scan a retained Load Development target QR');
  await photograph(page, 'scanner');
  // Whoever finds an old sheet on the range has no reception.
  await phone.setOffline(true);
  await pickFiles(page, 'CHOOSE A PHOTO', wholePage);
  await page.getByText(/This photo shows the codes of several targets/).waitFor();
  await pickFiles(page, 'CHOOSE A PHOTO', photo);
  await page.getByText(/^Opened the original retained plan revision/).waitFor();
  await photograph(page, 'target-scanned');
  await press(page, 'OK');
  await page.getByRole('heading', { name: 'Summer ladder' }).waitFor();
  await photograph(page, 'plan-of-target');
});
