import type { BrowserContext, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import {
  isInStep,
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  signIn,
  startServer,
  storeRecord,
  takePicture,
} from './harness';
import { acceptLoad, completeLoad, shootTwice, solve, stage } from './shot-ladder';
import { RECORD, writePlan } from './written-plan';

async function openPhotos(page: Page) {
  await stage(page, '1. Plan');
  await stage(page, '4. Results');
  await page.getByRole('button', { name: 'OPEN THIS EXACT RUN' }).first().click();
  await press(page, 'Show OPTIONAL MANUAL PHOTO');
}

/** Gives the clicks of the solution for the load that was developed. */
async function useFirstPhone(address: string): Promise<string> {
  const page = await openApp(address, await newPhone());
  await signIn(page);
  await writePlan(page, 4);
  await shootTwice(page);
  await openPhotos(page);
  await page.getByRole('button', { name: /^(?!Show).* - run 1$/ }).click();
  await press(page, '41 gr');
  await pickFiles(page, 'Choose manual target photo to save on this device', await takePicture(page));
  await page.getByText(/^Manual photo saved on this device/).waitFor();
  await acceptLoad(page);
  const clicks = await completeLoad(page);
  await isInStep(page);
  return clicks;
}

/** Keeps one answer of the server's from the phone, until the test lets it go or breaks the connection. */
async function holdBack(phone: BrowserContext, address: RegExp) {
  let go = (_: 'continue' | 'abort') => {};
  const decided = new Promise<'continue' | 'abort'>((resolve) => {
    go = resolve;
  });
  await phone.route(address, async (route) => route[await decided](), { times: 1 });
  return go;
}

test('a new phone gets all that was developed on the old one, also over a connection that breaks', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const clicks = await useFirstPhone(address);

  const phone = await newPhone({ width: 360, height: 640 });
  const records = await holdBack(phone, /\/load-development\/workspace/);
  const photos = await holdBack(phone, /\/media\//);
  const page = await openApp(address, phone);
  await signIn(page);
  await openTab(page, 'LOAD DEVELOPMENT');
  await page.getByText('FETCHING YOUR LOAD DEVELOPMENT…').waitFor();
  expect(await page.getByRole('button', { name: 'START THIS WORKSPACE' }).isDisabled()).toBe(true);
  await photograph(page, 'restore-fetching');
  records('abort');
  await page.getByText(/The server could not be reached\./).waitFor();
  await photograph(page, 'restore-failed');
  await press(page, 'RETRY');
  await page.getByText('PHOTOS AND FILES · 1 OF 1…').waitFor();
  await photograph(page, 'restore-files');

  await press(page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await press(page, '140 gr match');
  await press(page, 'OPEN THIS WORKSPACE');
  await press(page, 'OPEN CURRENT PLAN');
  await openPhotos(page);
  await page.getByText(/image bytes are not available on this device yet/).waitFor();
  photos('continue');
  await page.getByRole('button', { name: /^Open saved photo/ }).click();
  await photograph(page, 'restore-photo');
  await press(page, 'CLOSE PHOTO');
  expect(await solve(page)).toBe(clicks);
  await isInStep(page);
});
