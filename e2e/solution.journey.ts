/*
 * Checks on a small touch screen that the clicks for a shot are quick to reach and can be seen
 * whole. Each test starts its own server with a stored record, opens the app and signs in through
 * openOnSmallPhone. solveFor then does what a shooter does: tap, type a distance, press Enter.
 * What counts as seen is measured in the browser by seenShare, which is polled where the page may
 * still be moving.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  enlargeText,
  newPhone,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';

const SMALL = { width: 360, height: 640 };
const ON_ITS_SIDE = { width: 640, height: 360 };
const KEYBOARD_HEIGHT = 270;

const RIFLE = {
  id: 'rifle',
  name: 'Long range',
  caliber: '6.5 Creedmoor',
  barrelLengthMm: 660,
  twistInches: 8,
  sightHeightMm: 50,
  zeroDistanceM: 100,
  clickUnit: 'mil',
  clickValue: 0.1,
};
const LOAD = {
  id: 'load',
  rifleId: 'rifle',
  name: '140 match',
  cartridge: '6.5 Creedmoor',
  bullet: 'Longshore',
  bulletWeightGrains: 140,
  bcG7: 0.31,
  muzzleVelocityFps: 2700,
};

/**
 * The record is spread last, so a test can bring its own rifles, loads and active ids; without
 * one, the single rifle and load are active.
 */
async function openOnSmallPhone(record: object = { rifles: [RIFLE], loads: [LOAD] }, textScale = 1) {
  const { address } = await startServer();
  await storeRecord(address, { activeRifleId: 'rifle', activeLoadId: 'load', ...record });
  const phone = await newPhone(SMALL);
  await enlargeText(phone, textScale);
  const page = await openApp(address, phone);
  await signIn(page);
  return page;
}

/** How much of it can be seen, from 0 to 1. */
const seenShare = (part: Locator) =>
  part.evaluate(
    (element) =>
      new Promise<number>((answer) => {
        // An observer reports once soon after it starts, even if nothing moves, so one answer is
        // enough and it is disconnected at once. Unlike a check of visibility, the ratio also
        // counts what is scrolled out of view or cut off.
        const observer = new IntersectionObserver(([entry]) => {
          observer.disconnect();
          answer(entry?.intersectionRatio ?? 0);
        });
        observer.observe(element);
      }),
  );

/** From the top of the solution tab: opens the conditions, which stay open, types, and presses the keyboard's own key. */
async function solveFor(page: Page, distance: string) {
  const header = page.getByText('Range conditions');
  await header.waitFor();
  const field = page.getByLabel('Target distance');
  // On the first call the conditions are closed and the header is tapped, which has to bring the
  // focus into a field too. Later the field is already there and is tapped itself.
  await ((await field.isVisible()) ? field : header).tap();
  await page.locator('input:focus').waitFor();
  // Nothing is cleared before typing, so the digits have to replace the old distance: 600 typed
  // after 850 must give the solution for 600, not for 850600.
  await page.keyboard.type(distance);
  await page.keyboard.press('Enter');
  await page.getByText(`${distance} M FIRING SOLUTION`).waitFor();
  for (const direction of ['ELEVATION CLICKS', 'WIND CLICKS']) {
    const card = page.getByText(direction).locator('..');
    // The page may still be scrolling to the clicks, hence the polling. 1 means that the whole
    // card, not just its heading, is on the screen.
    await expect.poll(() => seenShare(card)).toBe(1);
  }
}

test('the clicks for another distance are three touches and its digits away, on any side of a small phone', async () => {
  const page = await openOnSmallPhone();
  await solveFor(page, '850');
  await photograph(page, 'small-clicks');
  await page.getByLabel('Go to Solution').tap();
  await solveFor(page, '600');

  await page.setViewportSize(ON_ITS_SIDE);
  await page.getByLabel('Go to Solution').tap();
  await solveFor(page, '720');
  await photograph(page, 'small-clicks-on-side');

  // Whoever scrolls on isn't brought back when something happens around the page.
  const clicks = page.getByText('ELEVATION CLICKS');
  // The wheel scrolls what lies under the pointer, so the pointer first has to be inside the 640 ×
  // 360 window.
  await page.mouse.move(320, 250);
  await page.mouse.wheel(0, 600);
  await expect.poll(() => seenShare(clicks)).toBe(0);
  // Resizing stands for something that happens around the page. The share is already 0, so polling
  // for 0 would pass at once; the pause leaves time for an unwanted jump back before the single
  // look.
  await page.setViewportSize(SMALL);
  await page.waitForTimeout(300);
  expect(await seenShare(clicks)).toBe(0);
});

test('the clicks for another load or rifle are three touches away, with 20 rifles and larger text', async () => {
  const rifles = Array.from({ length: 20 }, (_, i) => ({
    ...RIFLE,
    id: `rifle-${i}`,
    name: `Tarnwick ${i}`,
  }));
  // Two loads for each of the 20 rifles make 40, with ids such as rifle-3-summer, the one that is
  // active at the start.
  const loads = rifles.flatMap(({ id, name }) =>
    ['summer', 'winter'].map((lot) => ({ ...LOAD, id: `${id}-${lot}`, rifleId: id, name: `${name} ${lot}` })),
  );
  const active = { activeRifleId: 'rifle-3', activeLoadId: 'rifle-3-summer' };
  const page = await openOnSmallPhone({ rifles, loads, ...active }, 1.3);
  const clicksOf = async (load: string) => {
    for (const text of ['600 M FIRING SOLUTION', 'ELEVATION CLICKS', 'WIND CLICKS']) {
      await expect.poll(() => seenShare(page.getByText(text))).toBe(1);
    }
    await page.getByText(`${load} · 2700 fps`).waitFor();
  };
  // The last name has to be the load, because its clicks are waited for. A load of the active
  // rifle takes one name; for another rifle its own name goes first, which makes three touches
  // with the one that opens the dialog.
  const choose = async (...names: string[]) => {
    await page.getByLabel('Change rifle and load').tap();
    for (const name of names) {
      // A name given as text matches any part of the button's name, so a choice need not be
      // spelled out whole.
      const choice = page.getByRole('dialog').getByRole('button', { name });
      await choice.tap();
    }
    await clicksOf(names.at(-1)!);
  };
  await choose('Tarnwick 3 winter');
  await photograph(page, 'clicks-of-another-load');
  await page.getByLabel('Go to Solution').tap();
  await choose('Tarnwick 17 6.5', 'Tarnwick 17 summer');
  await photograph(page, 'clicks-of-another-rifle');

  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Rifles' }).tap();
  // The first button belongs to Tarnwick 0, whose winter load is then picked from the solution tab
  // without opening the dialog.
  await page.getByRole('button', { name: 'USE RIFLE' }).first().tap();
  await page.getByLabel('Go to Solution').tap();
  await page.getByRole('radio', { name: 'Load: Tarnwick 0 winter' }).tap();
  await clicksOf('Tarnwick 0 winter');
});

test('what has changed since the last clicks stands right above the next ones, which stay whole on the screen', async () => {
  const page = await openOnSmallPhone(undefined, 1.15);
  await solveFor(page, '850');
  // As long as it takes to read them.
  await page.waitForTimeout(3500);
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Rifles' }).tap();
  await press(page, 'EDIT');
  // The clicks for 850 m were given with a zero of 100 m. This change is what the notice has to
  // report later, so it must come after those clicks and before the next ones.
  await page.getByLabel('Zero', { exact: true }).fill('200');
  await press(page, 'SAVE CHANGES');
  await press(page, 'IT IS ZEROED THERE');
  // Also after the app's end.
  await page.waitForTimeout(1000);
  await page.reload();
  await solveFor(page, '600');
  // solveFor has just seen both cards whole, so the notice must fit on the screen together with
  // them. It also compares with clicks from before the reload, which therefore have to be kept.
  expect(await seenShare(page.getByText('Since your last clicks: zero distance 100 m → 200 m.'))).toBe(1);
  await photograph(page, 'changed-zero');
});

test('a distance that can’t be read gives no clicks after the app’s end either', async () => {
  const page = await openOnSmallPhone();
  await page.getByText('Range conditions').tap();
  await page.locator('input:focus').waitFor();
  // Two decimal points make this no number. The text has to come back after the reload exactly as
  // typed, and not as 70 or as an older distance.
  await page.keyboard.type('70.0.0');
  // What was typed is kept a moment later.
  await page.waitForTimeout(1000);
  await page.reload();
  await page.getByText('Target distance is not a number: "70.0.0".').waitFor();
  await press(page, 'CALCULATE + ANNOUNCE');
  await page.getByText('Cannot calculate safely').waitFor();
  await photograph(page, 'unreadable-distance');
});

test('while the keyboard is up, only the header stays above the form', async () => {
  const page = await openOnSmallPhone();
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Rifles' }).tap();
  await press(page, 'EDIT');
  const ribbon = page.getByRole('tablist', { name: 'My Workspace record types' });
  await page.getByLabel('Sight height').tap();
  // The window shrinks from 640 to 370 pixels in height, as it does when a keyboard takes its 270.
  // Focusing the field alone doesn't do that here.
  await page.setViewportSize({ ...SMALL, height: SMALL.height - KEYBOARD_HEIGHT });
  // Counting to 0 asks for more than hiding: the ribbon must be gone from the page. It has to
  // return once the height does.
  await expect.poll(() => ribbon.count()).toBe(0);
  expect(await page.getByText('ACTIVE SETUP').count()).toBe(0);
  await expect.poll(() => seenShare(page.getByLabel('Sight height'))).toBe(1);
  await photograph(page, 'small-form-with-keyboard');
  await page.setViewportSize(SMALL);
  await ribbon.waitFor();
});
