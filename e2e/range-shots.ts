import type { Page } from 'playwright-core';
import { clickRadians } from '../src/ballistics/angles';
import { createDefaultEnvironment } from '../src/ballistics/environment/environment';
import { impactCm } from '../src/calibration/testing/outing';
import type { LoadProfile, RifleProfile } from '../src/records/record-types';
import { sidedTextOf } from '../src/ui/form/sides';
import { openTab, press } from './harness';

/** A rifle, and what its bullets really do. */
export interface Shooter {
  rifle: RifleProfile;
  load: LoadProfile;
}

export async function openDope(page: Page): Promise<void> {
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show DOPE' }).click();
}

/** The clicks of elevation for the distance set on the solution tab. */
export async function calculate(page: Page, distanceM: number): Promise<number> {
  await press(page, 'CALCULATE + ANNOUNCE');
  await page.getByText(`${distanceM} M FIRING SOLUTION`).waitFor();
  // The air of another day is asked about once the shot is recorded.
  await page.getByText(/^(CURRENT|OLD CONDITIONS — CHECK)$/).waitFor();
  return Number(await page.getByLabel('Actual elevation dial').inputValue());
}

/** Records the large clicks as fired, also where others stand beside them. */
export const shootAsSolved = (page: Page): Promise<void> =>
  page
    .getByRole('button', { name: /^I USED/ })
    .first()
    .click();

/** Goes to the next planned distance and fires as calculated; gives the dial. The answers are those to what is asked first. */
export async function fire(page: Page, distanceM: number, answers: readonly string[] = []): Promise<number> {
  await press(page, 'SET NEXT PLANNED DISTANCE');
  const clicks = await calculate(page, distanceM);
  await shootAsSolved(page);
  for (const answer of answers) await press(page, answer);
  await press(page, 'OK');
  await openDope(page);
  return clicks;
}

/** Measures the hole and enters it. */
export async function enterResult(
  page: Page,
  { rifle, load }: Shooter,
  targetDistanceM: number,
  clicks: number,
  action = 'ENTER RESULT',
): Promise<void> {
  const environment = { ...createDefaultEnvironment(), targetDistanceM };
  const heightCm = impactCm(clicks * clickRadians(rifle), load, environment, rifle);
  await press(page, `${action}, ${targetDistanceM} m`);
  await page.getByLabel('Impact vertical', { exact: true }).fill(sidedTextOf(heightCm.toFixed(1)));
  await page.getByLabel('Shot count', { exact: true }).fill('3');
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

/** Ends the day, and lets its candidate count once the blind shots agree with it. */
export async function applyCandidate(page: Page): Promise<void> {
  await press(page, 'COMPLETE RANGE DAY');
  await decide(page, 'EVALUATE RECORDED BLIND RESULT');
  await press(page, 'EVALUATE IT');
  await page.getByText('Blind validation passed').waitFor();
  await press(page, 'OK');
  await decide(page, 'REVIEW EVIDENCE + CHANGES');
  await decide(page, 'APPLY');
  await page.getByText('APPLIED', { exact: true }).waitFor();
}
