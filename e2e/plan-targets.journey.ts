import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { readPdfPages } from '../src/paper/testing/pdf-pages';
import { newPhone, openApp, photograph, press, signIn, startServer, storeRecord } from './harness';
import { RECORD, writePlan } from './written-plan';

async function shared(page: Page, button: string) {
  const download = page.waitForEvent('download');
  await press(page, button);
  const file = await download;
  return { name: file.suggestedFilename(), pages: readPdfPages(readFileSync(await file.path())) };
}

test('nine charges get their targets, first without a run and then with codes', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const page = await openApp(address, await newPhone({ width: 360, height: 640 }));
  await signIn(page);
  await writePlan(page, 9);

  await page.getByRole('button', { name: /^3. Targets/ }).click();
  await press(page, 'OPEN OFFLINE TARGETS');
  await press(page, '6-UP');
  const plain = await shared(page, 'SHARE PDF');
  expect(plain.name).toBe('tallowvane-offline-plan-targets-rev-2-step-1-6up.pdf');
  expect(plain.pages).toHaveLength(2);
  await page.getByText(/retained as UNLINKED/).waitFor();
  await photograph(page, 'offline-targets');
  await page.getByRole('button', { name: '3. Targets, Done' }).waitFor();

  await press(page, '< BACK TO PLAN');
  await press(page, 'CREATE LINKED RUN + QR TARGETS');
  const linked = await shared(page, 'SHARE TARGET PDF');
  expect(linked.name).toMatch(/^tallowvane-load-targets-4up-[\da-f-]{36}\.pdf$/);
  expect(linked.pages).toHaveLength(3);
  await page.getByText(/^NEXT PACK LINEAGE: reprint of/).waitFor();
  await photograph(page, 'linked-targets');
});
