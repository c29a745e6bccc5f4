import type { Page } from 'playwright-core';
import { exampleLoad, exampleRifle } from '../src/ballistics/firing-solution-examples';
import { openTab, press } from './harness';

/** What the account must hold for it. */
export const RECORD = { rifles: [exampleRifle], loads: [exampleLoad] };

/** Writes a plan with a ladder of so many charges that may be loaded. */
export async function writePlan(page: Page, charges: number): Promise<void> {
  const enter = (label: string, text: string) => page.getByLabel(label, { exact: true }).first().fill(text);
  await openTab(page, 'LOAD DEVELOPMENT');
  await press(page, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await press(page, 'User recorded 140 gr match 140 gr');
  await press(page, 'START THIS WORKSPACE');
  await page.getByLabel('Plan name').fill('Summer ladder');
  await press(page, 'CREATE ADAPTABLE PLAN');
  await enter('Start', '41');
  await enter('Increment', '0.2');
  await enter('Number of points', `${charges}`);
  await press(page, 'APPLY PROGRESSION TO THIS STEP');
  await press(page, 'Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  await enter('Published source / edition / page', 'Manual, page 212');
  await enter('Published start (gr)', '40');
  await enter('Published maximum (gr)', '43');
  await press(page, 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE');
  await page.getByText(/ACCEPTED · SAVE REVISION/).waitFor();
  await press(page, 'SAVE PLAN & CONTINUE');
  await page.getByRole('button', { name: 'PLAN SAVED' }).waitFor();
}
