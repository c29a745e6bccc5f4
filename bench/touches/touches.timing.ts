/*
 * Starts the app several times, goes through the list of touches on one page, and prints how long
 * each took. Afterwards it leaves the page alone and counts its requests. The touches share that
 * page and run in order, since each needs the state that the last one left.
 */
import { test } from 'vitest';
import { photograph } from '../../e2e/harness';
import { openYears } from './account-of-years';
import { say } from './say';
import { business, createStopwatch, HEADING, line } from './stopwatch';
import { TOUCHES } from './touches';

const IDLE_MINUTES = 3;
/** One start says little on a machine that others use, too. The first two after a build compile the app's code. */
const STARTS = 8;

test('every touch of somebody who goes through the app', async () => {
  const { phone, open } = await openYears();
  say(`${business()}\n${HEADING}`);
  // Counting from 1 gives seven starts here; the eighth is the page that stays open. These seven
  // are printed as they happen, but the summary below has only the last stopwatch's timings.
  for (let i = 1; i < STARTS; i += 1) {
    const page = await phone.newPage();
    await (await createStopwatch(page)).start(() => open(page));
    await page.close();
  }
  const page = await phone.newPage();
  const { time, start, timings } = await createStopwatch(page);
  await start(() => open(page));
  for (const [name, touch] of TOUCHES) {
    // A failed touch is reported and photographed, and the next one still runs. It adds no timing,
    // so the totals leave it out.
    await time(name, () => touch(page)).catch(async ({ message }) => {
      say(`failed: ${name}. ${message.split('\n')[0]}`);
      await photograph(page, `touch-failed-${name.replace(/\W+/g, '-')}`);
    });
  }

  let requests = 0;
  page.on('request', () => {
    requests += 1;
  });
  await page.waitForTimeout(IDLE_MINUTES * 60_000);

  const slowest = [...timings].sort((a, b) => b.pictureMs - a.pictureMs).slice(0, 15);
  say(`\nThe slowest pictures:\n${HEADING}\n${slowest.map(line).join('\n')}\n`);
  const over = (ms: number, what: 'pressMs' | 'pictureMs') =>
    timings.filter((timing) => timing[what] > ms).length;
  say(`Of ${timings.length} touches, ${over(100, 'pressMs')} weren’t seen within 0.1 s.`);
  say(`What they led to took ${over(100, 'pictureMs')} over 0.1 s and ${over(1000, 'pictureMs')} over 1 s.`);
  say(`${(requests / IDLE_MINUTES).toFixed(1)} requests a minute while nobody touches anything.`);
  say(business());
});
