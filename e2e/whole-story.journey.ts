import type { BrowserContext, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import { enterLoad, enterRifle } from './first-setup';
import {
  invite,
  isInStep,
  newPhone,
  OWNER,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
} from './harness';
import { applyCandidate, enterResult, fire, openDope } from './range-shots';
import { acceptLoad, createRun, enterGroups, loadBatches, shootAgain, solve, stage } from './shot-ladder';
import { photographCorner } from './target-camera';
import { writePlan } from './written-plan';

const ROUNDS = 50;

/** What the bullets really do; the catalogue says 0.309. */
const SHOOTER = {
  rifle: { ...exampleRifle, clickUnit: 'mil', clickValue: 0.1 },
  load: { ...exampleLoad, bcG7: 0.27, muzzleVelocityFps: 2740 },
} as const;

/** The sheets for a run whose rounds are loaded; gives the photo of the last one on the first page. */
async function printTargets(phone: BrowserContext, page: Page) {
  await press(page, 'PRINT TARGETS');
  const printing = page.waitForRequest(/\/local\/print$/);
  await receiveFile(page, 'SHARE TARGET PDF');
  return photographCorner(phone, (await printing).postDataJSON().html);
}

/** Keeps the photo of a target with the point whose group was entered last. */
async function keepPhoto(page: Page, photo: Awaited<ReturnType<typeof printTargets>>) {
  await press(page, 'Show OPTIONAL TARGET PHOTO');
  // It opens at the bottom of the screen, and what is in it comes into view.
  const isInSight = () =>
    page.getByLabel('Take target photo').evaluate((button) => {
      const { left, top, width, height } = button.getBoundingClientRect();
      return button.contains(document.elementFromPoint(left + width / 2, top + height / 2));
    });
  await expect.poll(isInSight).toBe(true);
  await photograph(page, 'target-photo-opened');
  await press(page, 'SCAN TARGET QR');
  await pickFiles(page, 'CHOOSE A PHOTO', photo);
  await page.getByText('QR VERIFIED BY USER INPUT').waitFor();
  await pickFiles(page, 'Choose target photo to save on this device', photo);
  await page.getByRole('button', { name: /^Open saved photo Point 4/ }).waitFor();
}

async function calibrate(page: Page) {
  await openDope(page);
  await press(page, 'LOAD OPTIONAL 300 / 400 / 500 PRESET');
  await press(page, 'START + FREEZE RANGE DAY');
  await press(page, 'OK');
  for (const distanceM of [300, 400]) {
    await enterResult(
      page,
      SHOOTER,
      distanceM,
      await fire(page, distanceM, distanceM === 300 ? ['IT WAS'] : []),
    );
  }
  await press(page, 'PROPOSE + FREEZE CANDIDATE');
  await press(page, 'IT HIT THERE');
  await press(page, 'FREEZE IT');
  await page.getByText(/^G7 0\.3090 → 0\.2/).waitFor();
  await press(page, 'OK');
  await enterResult(page, SHOOTER, 500, await fire(page, 500));
  await applyCandidate(page);
}

const openReloading = async (page: Page) => {
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Reloading' }).click();
};

/** Weighs the powder of every round, and types it as the scale shows it. */
async function loadRounds(page: Page) {
  await openReloading(page);
  await press(page, 'Show the measurements of the form');
  for (const other of [/^Base-to-Ogive/, /^Case length/, /^Case weight/, /^Finished round/, /^COAL/]) {
    await page.getByRole('checkbox', { name: other }).click();
  }
  await press(page, 'ENTER IN APP — INDIVIDUAL ROUNDS');
  await page.getByLabel('Quantity / intended rounds').fill(`${ROUNDS}`);
  for (let rows = 12; rows < ROUNDS; rows += 12) await press(page, 'ADD ANOTHER 12 ROUNDS');
  await page.getByLabel('Powder charge (gr)', { exact: true }).first().click();
  for (let round = 1; round <= ROUNDS; round += 1) {
    await page.keyboard.type(round % 2 ? '41.4' : '41.5');
    await page.keyboard.press('Enter');
  }
  await press(page, 'SAVE BATCH OFFLINE');
  await press(page, 'CLOSE SAVED BATCH');
}

test('a new owner develops a load, calibrates it, and loses nothing with his phone', async () => {
  const { address } = await startServer();
  const phone = await newPhone();
  const page = await openApp(address, phone);
  await signIn(page);

  // At home: a rifle and a bullet from the catalogue, a ladder of charges, and its targets.
  await enterRifle(page);
  await press(page, 'Go to Solution');
  await press(page, 'CREATE LOAD PROFILE');
  await enterLoad(page);
  await writePlan(page, 4);
  await createRun(page);
  await loadBatches(page, 4);
  const photo = await printTargets(phone, page);

  // The range has no reception, and needs none from the first group to the calibrated load.
  await phone.setOffline(true);
  await enterGroups(page, 'first');
  await keepPhoto(page, photo);
  await shootAgain(page);
  await acceptLoad(page);
  await press(page, 'COMPLETE THIS LOAD');
  await photograph(page, 'story-load');
  await press(page, 'SAVE CHANGES');
  const published = await solve(page);
  await calibrate(page);
  const calibrated = await solve(page);
  expect(calibrated).not.toBe(published);
  await phone.setOffline(false);

  // Home again: fifty rounds of it, and a friend who wants the same.
  await loadRounds(page);
  await openTab(page, 'SETTINGS');
  const friend = await openApp(address, await newPhone());
  await press(friend, 'REGISTER WITH INVITATION');
  await friend.getByLabel('Invitation code').fill(await invite(page, 'friend@example.com'));
  await signIn(friend, { ...OWNER, email: 'friend@example.com' });
  await friend.getByText('Build your first setup').waitFor();
  await isInStep(page);

  // The new phone has it all. The old one is lost, and a new password locks it.
  const second = await openApp(address, await newPhone({ width: 360, height: 640 }));
  await signIn(second);
  expect(await solve(second)).toBe(calibrated);
  await openReloading(second);
  await press(second, 'Go to the saved batches');
  await second.getByText(`${ROUNDS} rounds`).filter({ visible: true }).first().waitFor();
  await openTab(second, 'LOAD DEVELOPMENT');
  await press(second, 'OPEN THIS WORKSPACE');
  await press(second, 'OPEN CURRENT PLAN');
  await stage(second, '4. Results');
  await second.getByRole('button', { name: 'OPEN THIS EXACT RUN' }).first().click();
  await press(second, 'Show OPTIONAL MANUAL PHOTO');
  await second.getByRole('button', { name: /^Open saved photo Point 4/ }).waitFor();
  await photograph(second, 'story-second-phone');
  await openTab(second, 'SETTINGS');
  const newPassword = 'a phrase that the finder never heard';
  await second.getByLabel('New password (optional)').fill(newPassword);
  await second.getByLabel('New password again').fill(newPassword);
  await second.getByLabel('Current password').fill(OWNER.password);
  await press(second, 'UPDATE ACCOUNT');
  await second.getByText('Your sign-in details were changed.').waitFor();
  await page.reload();
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
});
