import type { Page } from 'playwright-core';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import { openTab, press } from './harness';

/** What the account must hold for it. */
export const RECORD = { rifles: [exampleRifle], loads: [exampleLoad] };

/** Somebody at the app, in a browser or on a phone. */
interface Hands {
  press(name: string): Promise<void>;
  type(label: string, text: string): Promise<void>;
  see(text: string | RegExp): Promise<unknown>;
}

const inBrowser = (page: Page): Hands => ({
  press: (name) => press(page, name),
  type: (label, text) => page.getByLabel(label, { exact: true }).filter({ visible: true }).first().fill(text),
  see: (text) => page.getByText(text).first().waitFor(),
});

/** Writes a plan with a ladder of so many charges that may be loaded, from where LOAD DEVELOPMENT begins. */
export async function writeFirstPlan(
  { press, type, see }: Hands,
  charges: number,
  title = 'Summer ladder',
): Promise<void> {
  await press('START THIS WORKSPACE');
  await type('Plan name', title);
  await press('CREATE ADAPTABLE PLAN');
  await type('Start', '41');
  await type('Increment', '0.2');
  await type('Number of points', `${charges}`);
  await press('APPLY PROGRESSION TO THIS STEP');
  await press('Show FIXED RECIPE FOR THIS REVISION');
  await type('Powder', 'N 150');
  await press('Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  await type('Published source / edition / page', 'Manual, page 212');
  await type('Published start (gr)', '40');
  await type('Published maximum (gr)', '43');
  await press('ACCEPT CURRENT USER RESPONSIBILITY NOTICE');
  await see(/ACCEPTED · SAVE REVISION/);
  await press('SAVE PLAN & CONTINUE');
  await see('PLAN SAVED');
}

export async function writePlan(page: Page, charges: number, title?: string): Promise<void> {
  await openTab(page, 'LOAD DEVELOPMENT');
  await writeFirstPlan(inBrowser(page), charges, title);
}
