/*
 * Follows a load from a written plan through two shoots, the analysis and an optional audit to its
 * acceptance and completion. Each step starts on the screen where the last one ended.
 */
import { test } from 'vitest';
import { newPhone, openApp, photograph, press, signIn, startServer, storeRecord } from './harness';
import { acceptLoad, completeLoad, shootTwice } from './shot-ladder';
import { RECORD, writePlan } from './written-plan';

test('a ladder that was shot twice ends as a load that the solution calculates with', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const page = await openApp(address, await newPhone());
  await signIn(page);
  await writePlan(page, 4);

  await shootTwice(page);
  await photograph(page, 'development-analysis');

  await press(page, 'OPEN OPTIONAL AI AUDIT');
  await press(page, 'REVIEW AND CONFIRM DATA SHARING');
  await press(page, 'GENERATE OPTIONAL AI AUDIT');
  // The audit's text arrives some time after the press, so the photograph has to wait for its
  // first sentence.
  await page.getByText(/^Average group size: lowest 8.25 mm at Point 3/).waitFor();
  await photograph(page, 'development-ai-audit');
  await press(page, '← ANALYSIS');

  await acceptLoad(page);
  await photograph(page, 'development-accepted-load');
  await completeLoad(page);
});
