import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { clickRadians } from '../src/ballistics/angles';
import { createDefaultEnvironment } from '../src/ballistics/environment/environment';
import { exampleLoad, exampleRifle } from '../src/ballistics/firing-solution-examples';
import { impactCm } from '../src/calibration/testing/outing';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';

const PAIR = {
  rifles: [exampleRifle],
  loads: [exampleLoad],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
};
/** What the bullets really do; the load says 0.3. */
const TRUE_LOAD = { ...exampleLoad, bcG7: 0.26 };

async function openDope(page: Page) {
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show DOPE' }).click();
}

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

/** The clicks of elevation for the distance set on the solution tab. */
async function calculate(page: Page, distanceM: number): Promise<number> {
  await press(page, 'CALCULATE + ANNOUNCE');
  await page.getByText(`${distanceM} M FIRING SOLUTION`).waitFor();
  await page.getByText('CURRENT', { exact: true }).waitFor();
  return Number(await page.getByLabel('Actual elevation dial').inputValue());
}

/** Goes to the next planned distance and fires as calculated; gives the dial. */
async function fire(page: Page, distanceM: number): Promise<number> {
  await press(page, 'SET NEXT PLANNED DISTANCE');
  const clicks = await calculate(page, distanceM);
  await press(page, 'I USED / SHOT THIS SOLUTION');
  await press(page, 'OK');
  await openDope(page);
  return clicks;
}

/** Measures the hole and enters it. */
async function enterResult(page: Page, targetDistanceM: number, clicks: number, action = 'ENTER RESULT') {
  const environment = { ...createDefaultEnvironment(), targetDistanceM };
  const heightCm = impactCm(clicks * clickRadians(exampleRifle), TRUE_LOAD, environment);
  await press(page, `${action}, ${targetDistanceM} m`);
  await page.getByLabel('Impact vertical').fill(heightCm.toFixed(1));
  await page.getByRole('radio', { name: 'Confidence: HIGH' }).click();
  // Right after another save, this one would count as a double tap.
  await page.waitForTimeout(500);
  await press(page, 'SAVE AGAINST THIS HISTORICAL SOLUTION');
  await press(page, 'OK');
}

/** At the pace of a person: a decision right after another one counts as its double tap. */
async function decide(page: Page, name: string) {
  await page.waitForTimeout(500);
  await press(page, name);
}

test('a range day of two phones finds how the bullets really fly, and can be taken back', {
  timeout: 120_000,
}, async () => {
  const { address } = await startServer();
  await storeRecord(address, PAIR);
  const phone = await openApp(address, await newPhone());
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
  await photograph(phone, 'range-day-running');
  const nearClicks = await fire(phone, 300);
  await enterResult(phone, 300, nearClicks + 10);
  await enterResult(phone, 300, nearClicks, 'CORRECT RESULT');

  // The friend's phone takes part, and enters what the first one has fired.
  const clicks = await fire(phone, 400);
  await phone.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(friend);
  await enterResult(friend, 400, clicks);
  await friend.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(phone);

  await enterResult(phone, 600, await fire(phone, 600));
  await press(phone, 'SET NEXT PLANNED DISTANCE');
  await phone.getByText('Blind row locked').waitFor();
  await press(phone, 'OK');
  await press(phone, 'PROPOSE + FREEZE CANDIDATE');
  const [, fitted] = /→ (\S+)/.exec(await phone.getByText(/^G7 0\.3000 → /).innerText()) ?? [];
  expect(Number(fitted)).toBeCloseTo(TRUE_LOAD.bcG7, 3);
  await press(phone, 'OK');

  const clicksBefore = await fire(phone, 500);
  await enterResult(phone, 500, clicksBefore);
  await press(phone, 'COMPLETE RANGE DAY');
  await decide(phone, 'EVALUATE RECORDED BLIND RESULT');
  await phone.getByText('Blind validation passed').waitFor();
  await press(phone, 'OK');
  await decide(phone, 'REVIEW EVIDENCE + CHANGES');
  await decide(phone, 'APPLY');
  await phone.getByText('APPLIED', { exact: true }).waitFor();
  await photograph(phone, 'range-day-applied');

  await phone.getByLabel(/Cabinet no local edits queued/).waitFor();
  await syncNow(friend);
  await press(friend, 'Go to Solution');
  await setDistance(friend, 500);
  expect(await calculate(friend, 500)).toBeGreaterThan(clicksBefore);
  await openDope(friend);
  await friend.getByRole('button', { name: /^Show Propose .* APPLIED · BC G7/ }).click();
  await press(friend, 'REVERT TO PREVIOUS PROFILE');
  await press(friend, 'Go to Solution');
  expect(await calculate(friend, 500)).toBe(clicksBefore);
});
