/*
 * Lets two phones of one account work on the same run and checks how their changes meet through
 * the server. Changes in different places must merge without a question, while two values for one
 * field must be put to the shooter. Both tests begin with `twoPhonesAtOneRun`, take the range
 * phone offline, let the bench phone reach the server first, and then bring the range phone back.
 * `comeToFront` makes a page look for news, and `says` waits for the sync state in the header. A
 * last test with one phone publishes, installs and withdraws a template.
 */
import type { BrowserContext, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import {
  comeToFront,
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
import { RECORD, writePlan } from './written-plan';

/** What the header's mark says of load development. */
const says = (page: Page, state: string) =>
  page.getByLabel(new RegExp(`Load Development ${state}\\.`)).waitFor();

/**
 * A text may stand in several places at once, and waiting on more than one match would fail, hence
 * `first()`.
 */
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor();

/**
 * The phone is kept beside its page because the network is switched off for the phone, not for the
 * page.
 */
interface Shooter {
  phone: BrowserContext;
  page: Page;
}

/** Two phones of one shooter with the results of the same run open. */
async function twoPhonesAtOneRun(): Promise<{ bench: Shooter; range: Shooter }> {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  async function signedIn(viewport?: { width: number; height: number }): Promise<Shooter> {
    const phone = await newPhone(viewport);
    const page = await openApp(address, phone);
    await signIn(page);
    return { phone, page };
  }

  const bench = await signedIn();
  await writePlan(bench.page, 4);
  await press(bench.page, 'NEW LINKED RUN');
  await bench.page.getByLabel('Show results and evidence').click();
  // The run must be on the server before the second phone signs in, or that phone would have no
  // run to open.
  await says(bench.page, 'synchronized');

  const range = await signedIn({ width: 360, height: 640 });
  await openTab(range.page, 'LOAD DEVELOPMENT');
  await press(range.page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await press(range.page, '140 gr match');
  await press(range.page, 'OPEN THIS WORKSPACE');
  await press(range.page, 'OPEN CURRENT PLAN');
  await range.page.getByRole('button', { name: /^4\. Results/ }).click();
  return { bench, range };
}

async function saveRun(page: Page) {
  await press(page, 'SAVE RUN CHANGES');
  // This message speaks of the phone alone, so saving works offline too. Use `says` to wait for
  // the server.
  await see(page, /^Run saved on this phone/);
}

async function shoot(page: Page, point: string, velocities: string) {
  const field = page.getByLabel(/, new velocities in feet per second$/);
  // An open point has a "Hide" button in place of "Show", so pressing "Show" again would wait for
  // a button that never comes.
  if (!(await page.getByLabel(`Hide ${point}`).isVisible())) await press(page, `Show ${point}`);
  await field.fill(velocities);
  await saveRun(page);
}

test('what two phones write down at the same time is on both in the end, and nobody is asked', async () => {
  const { bench, range } = await twoPhonesAtOneRun();
  await range.phone.setOffline(true);
  await shoot(range.page, 'POINT 1 · 41 gr', '2701 2705');
  await says(range.page, 'offline');
  await photograph(range.page, 'sync-offline');

  await shoot(bench.page, 'POINT 2 · 41.2 gr', '2722 2726');
  await press(bench.page, 'Show OPTIONAL MANUAL PHOTO');
  // The heading that unfolds this run ends in "- run 1" too; the lookahead leaves out names
  // beginning with "Show".
  await bench.page.getByRole('button', { name: /^(?!Show).* - run 1$/ }).click();
  await press(bench.page, '41 gr');
  await pickFiles(
    bench.page,
    'Choose manual target photo to save on this device',
    await takePicture(bench.page),
  );
  await see(bench.page, /^Manual photo saved on this device/);
  // The bench phone's shots and photo must be on the server before the other phone returns, so
  // that the latter has something to merge.
  await says(bench.page, 'synchronized');

  await range.phone.setOffline(false);
  await comeToFront(range.page);
  // The mean of 2722 and 2726, which were typed on the other phone. Further down, 2703 is that of
  // 2701 and 2705 on the way back.
  await see(range.page, /N 2 · AVG 2724/);
  await says(range.page, 'synchronized');
  await press(range.page, 'Show OPTIONAL MANUAL PHOTO');
  // It may have come to the server a moment too late, and comes with the next look then.
  await range.page.getByRole('button', { name: /^Open saved photo/ }).click();
  await photograph(range.page, 'sync-photo');
  await press(range.page, 'CLOSE PHOTO');

  await comeToFront(bench.page);
  await see(bench.page, /N 2 · AVG 2703/);
  await photograph(bench.page, 'sync-both');
  // `count()` does not wait. By now both pages have shown the other's shots, so a conflict would
  // have had its chance to appear.
  for (const { page } of [bench, range]) expect(await page.getByText(/SYNC CONFLICT/).count()).toBe(0);
});

test('of two winds at one run the shooter keeps the one that is right', async () => {
  const { bench, range } = await twoPhonesAtOneRun();
  const wind = (page: Page) => page.getByLabel('Wind / conditions', { exact: true });
  async function note(page: Page, text: string) {
    await wind(page).fill(text);
    await saveRun(page);
  }
  for (const { page } of [bench, range]) await press(page, 'Show Conventional charge-weight groups - run 1');

  await range.phone.setOffline(true);
  // Both phones start from the same run and fill the same field. The bench phone syncs first, so
  // the range phone is the one that finds the difference.
  await note(range.page, 'Wind from the left, 3 m/s');
  await note(bench.page, 'No wind');
  await says(bench.page, 'synchronized');
  // Whoever is writing down shots is asked once the keyboard is away, saved or not.
  await range.page.getByLabel(/, new velocities in feet per second$/).fill('2701');
  // A browser here has no on-screen keyboard; the height falling from 640 to 400 stands in for it.
  await range.page.setViewportSize({ width: 360, height: 400 });
  await range.phone.setOffline(false);
  await comeToFront(range.page);
  await says(range.page, 'conflict');
  await range.page.getByText(/^Two phones differ: /).waitFor();
  const review = range.page.getByRole('button', { name: /^REVIEW DIFFERENCES/ });
  // The notice above is already there, so the missing button means that the question is held back,
  // not that the conflict is still unknown.
  expect(await review.count()).toBe(0);
  // The full height returns as if the keyboard had closed, and from here on the review may be
  // offered.
  await range.page.setViewportSize({ width: 360, height: 640 });
  // Whoever loads by another page must know that it may be behind.
  await press(range.page, 'Go to Solution');
  await press(range.page, 'SAVE LATER');
  await photograph(range.page, 'sync-conflict-elsewhere');
  await press(range.page, 'CHOOSE NOW');
  await review.scrollIntoViewIfNeeded();
  await photograph(range.page, 'sync-conflict');
  await review.click();
  // The phone rang, and the review is still open.
  await comeToFront(range.page);
  await photograph(range.page, 'sync-conflict-review');
  await press(range.page, 'KEEP PHONE COPY');
  await review.waitFor({ state: 'detached' });
  // The velocity typed before the conflict has not been saved yet, so the run is saved once more
  // before it can count as synchronized.
  await saveRun(range.page);
  await says(range.page, 'synchronized');
  await comeToFront(bench.page);
  // The other phone's answer arrives some time after the page comes to the front. A single read
  // could still find "No wind", so the field is polled.
  await expect.poll(() => wind(bench.page).inputValue()).toBe('Wind from the left, 3 m/s');
});

test('a way of working is shared, can be installed, and is taken back', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const page = await openApp(address, await newPhone({ width: 360, height: 640 }));
  await signIn(page);
  await writePlan(page, 4);
  await press(page, 'PUBLISH TEMPLATE DRAFT');
  await press(page, 'TEMPLATE LIBRARY');
  await press(page, 'SUBMIT RECIPE-FREE DRAFT FOR MODERATION');
  await see(page, /^Submitted/);
  await see(page, /^PERSONAL .* PUBLISHED$/);
  await photograph(page, 'templates-shared', 1500);
  // Installing has to come before the withdrawal, which leaves the library empty.
  await press(page, 'INSTALL PERSONAL COPY');
  await see(page, /is among your templates/);
  await press(page, 'WITHDRAW PUBLICATION');
  await see(page, 'No approved standard/community templates were returned.');
  await says(page, 'synchronized');
});
