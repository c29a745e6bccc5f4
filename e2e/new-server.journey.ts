import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { onTestFinished, test } from 'vitest';
import { createLocalServer } from '../local-server/server';
import { root } from '../scripts/tools.mjs';
import {
  comeToFront,
  isInStep,
  newPhone,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  storeRecord,
} from './harness';
import { RECORD, writePlan } from './written-plan';

/** A server that keeps its address, whatever becomes of its data. */
async function startMachine() {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-machine-'));
  const start = (data: string) =>
    createLocalServer({ dataFolder: join(folder, data), pageFolder: join(root, 'dist'), passwordCost: 1 });
  let server = start('first');
  const address = await server.listen(0);
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true });
  });
  return {
    address,
    /** The server starts again with other data: none, or a copy's. */
    async replace(data: string) {
      await server.close();
      server = start(data);
      await server.listen(Number(new URL(address).port));
    },
    copy: (from: string, to: string) => cpSync(join(folder, from), join(folder, to), { recursive: true }),
  };
}

/** As the app offers it, over every page, once it has heard that its sign-in counts no longer. */
async function signInAgain(page: Page) {
  await comeToFront(page);
  await press(page, 'SIGN IN AGAIN');
  await signIn(page);
}

async function rename(page: Page, from: string, to: string) {
  await openTab(page, 'MY WORKSPACE');
  await press(page, `Show details for ${from}`);
  await press(page, `Edit ${from}`);
  await page.getByLabel('Equipment name, required').fill(to);
  await press(page, 'Save item changes');
  await page.getByLabel(`Hide details for ${to}`).waitFor();
}

async function addTool(page: Page, name: string) {
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Equipment' }).click();
  await page.getByRole('radio', { name: 'Equipment type: Press' }).click();
  await page.getByLabel('Name', { exact: true }).fill(name);
  await press(page, 'ADD EQUIPMENT');
}

async function hasEverything(page: Page) {
  await comeToFront(page);
  await isInStep(page);
  await openTab(page, 'MY WORKSPACE');
  for (const name of ['Old press', 'Scale', 'Trimmer']) {
    await page.getByRole('button', { name: `Show details for ${name}` }).waitFor();
  }
  await openTab(page, 'LOAD DEVELOPMENT');
  // A phone that knows the plan has it open already.
  const plan = page.getByText('Summer ladder').first();
  const workspace = page.getByRole('button', { name: 'OPEN THIS WORKSPACE' });
  await plan.or(workspace).waitFor();
  if (await workspace.isVisible()) await workspace.click();
  await plan.waitFor();
}

const PRESS = { id: 'press', name: 'Press', category: 'Press', updatedAt: '2026-05-01T06:00:00.000Z' };
const SCALE = { ...PRESS, id: 'scale', name: 'Scale', category: 'Scale' };

test('whatever becomes of the server, each phone has everything again', async () => {
  const machine = await startMachine();
  const { address } = machine;
  await storeRecord(address, { ...RECORD, reloadingEquipment: [PRESS, SCALE] });
  const phone = await openApp(address, await newPhone());
  await signIn(phone);
  await writePlan(phone, 4);
  await isInStep(phone);
  const ownTablet = await newPhone();
  const tablet = await openApp(address, ownTablet);
  await signIn(tablet);
  await isInStep(tablet);
  await ownTablet.setOffline(true);
  await rename(tablet, 'Press', 'Old press');

  // The owner sets the server up anew, and makes the first account in the browser beside it.
  await machine.replace('second');
  const browser = await openApp(address, await newPhone());
  async function allHaveEverything() {
    const pages = [phone, tablet, browser];
    // Nobody finds what another one has yet to send.
    for (const page of pages) await isInStep(page);
    for (const page of pages) await hasEverything(page);
  }
  await signIn(browser);
  await addTool(browser, 'Trimmer');
  await isInStep(browser);
  await signInAgain(phone);
  await isInStep(phone);
  await ownTablet.setOffline(false);
  await signInAgain(tablet);
  // Somebody else may have renamed the press before the sign-in: the others get it once that has been read.
  await press(tablet, 'I HAVE READ THIS');
  await signInAgain(browser);
  await allHaveEverything();

  // The old data is found again.
  await machine.replace('first');
  for (const page of [tablet, browser, phone]) await signInAgain(page);
  await allHaveEverything();
});

test('what was developed on a phone comes to a new server, also where another phone has begun anew', async () => {
  const machine = await startMachine();
  const { address } = machine;
  await storeRecord(address, RECORD);
  const phone = await openApp(address, await newPhone());
  await signIn(phone);
  await writePlan(phone, 4, 'Years of ladders');
  await isInStep(phone);

  await machine.replace('second');
  await storeRecord(address, RECORD);
  const newcomer = await openApp(address, await newPhone());
  await signIn(newcomer);
  await writePlan(newcomer, 4, 'First ladder');
  await isInStep(newcomer);
  await signInAgain(phone);
  await isInStep(phone);
  for (const page of [phone, newcomer]) {
    await page.reload();
    await openTab(page, 'LOAD DEVELOPMENT');
    const workspace = page.getByRole('button', { name: /^(OPEN THIS|←) WORKSPACE$/ });
    await workspace.click();
    for (const plan of ['Years of ladders', 'First ladder']) await page.getByText(plan).first().waitFor();
    await isInStep(page);
    await photograph(page, 'server-both-plans');
  }
});
