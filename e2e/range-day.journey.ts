import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import {
  newPhone,
  openApp,
  openTab,
  photograph,
  press,
  putClockAhead,
  signIn,
  startServer,
  storeRecord,
} from './harness';
import { applyCandidate, calculate, enterResult, fire, openDope } from './range-shots';

const PAIR = {
  rifles: [exampleRifle],
  loads: [exampleLoad],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
};
const A_YEAR_MS = 365 * 24 * 3_600_000;
/** The load says 0.3. */
const SHOOTER = { rifle: exampleRifle, load: { ...exampleLoad, bcG7: 0.26 } };

async function setDistance(page: Page, distanceM: number) {
  await page.getByRole('button', { name: /^Show Range conditions/ }).click();
  await page.getByLabel('Target distance').fill(`${distanceM}`);
}

async function syncNow(page: Page) {
  await openTab(page, 'SETTINGS');
  await page.getByRole('button', { name: /^SYNC (QUEUED CHANGES )?NOW$/ }).click();
  await press(page, 'OK');
  await openDope(page);
}

test('a range day of two phones finds how the bullets really fly, and can be taken back', async () => {
  const { address } = await startServer();
  await storeRecord(address, PAIR);
  const owns = await newPhone();
  // The server tells it the time.
  await putClockAhead(owns, A_YEAR_MS);
  const phone = await openApp(address, owns);
  const friend = await openApp(address, await newPhone());
  for (const page of [phone, friend]) {
    await signIn(page);
    await openDope(page);
  }

  await press(phone, 'LOAD OPTIONAL 300 / 400 / 500 PRESET');
  await press(phone, '+ ADD DISTANCE');
  await phone.getByRole('radio', { name: 'ROLE: CALIBRATION FIT' }).last().click();
  await press(phone, 'Move row 4 up');
  await press(phone, 'START + FREEZE RANGE DAY');
  await press(phone, 'OK');
  await phone.getByText(new RegExp(`${new Date().getFullYear()}-.* · ACTIVE$`)).waitFor();
  await photograph(phone, 'range-day-running');
  const nearClicks = await fire(phone, 300, ['IT WAS']);
  await enterResult(phone, SHOOTER, 300, nearClicks + 10);
  await enterResult(phone, SHOOTER, 300, nearClicks, 'CORRECT RESULT');

  // The friend's phone takes part, and enters what the first one has fired.
  const clicks = await fire(phone, 400);
  await phone.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(friend);
  await enterResult(friend, SHOOTER, 400, clicks);
  await friend.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(phone);

  await enterResult(phone, SHOOTER, 600, await fire(phone, 600));
  await press(phone, 'SET NEXT PLANNED DISTANCE');
  await phone.getByText('Blind row locked').waitFor();
  await press(phone, 'OK');
  await press(phone, 'PROPOSE + FREEZE CANDIDATE');
  await press(phone, 'IT HIT THERE');
  await press(phone, 'FREEZE IT');
  const [, fitted] = /→ (\S+)/.exec(await phone.getByText(/^G7 0\.3000 → /).innerText()) ?? [];
  expect(Number(fitted)).toBeCloseTo(SHOOTER.load.bcG7, 3);
  await press(phone, 'OK');

  const clicksBefore = await fire(phone, 500);
  await enterResult(phone, SHOOTER, 500, clicksBefore);
  await applyCandidate(phone);
  await photograph(phone, 'range-day-applied');

  await phone.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(friend);
  await press(friend, 'Go to Solution');
  await setDistance(friend, 500);
  expect(await calculate(friend, 500)).toBeGreaterThan(clicksBefore);
  await openDope(friend);
  await friend.getByRole('button', { name: /^Show Propose .* APPLIED · BC G7/ }).click();
  await press(friend, 'REVERT TO PREVIOUS PROFILE');
  await press(friend, 'REVERT');
  await press(friend, 'Go to Solution');
  expect(await calculate(friend, 500)).toBe(clicksBefore);
});
