import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import {
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
  storeRecord,
} from './harness';
import { shootAsSolved } from './range-shots';
import { photographSheet } from './sheet-camera';

type Point = readonly [x: number, y: number];

/** In millimetres of the sheet. */
const MARKS: Readonly<Record<string, Point>> = {
  'TL ●': [9, 9],
  'TR ▲': [201, 9],
  'BL ✕': [9, 288],
  'BR ▣': [201, 288],
  AIM: [100, 155],
};
const PAPER_CORNERS: Readonly<Record<string, Point>> = {
  'TL ●': [0, 0],
  'TR ▲': [210, 0],
  'BL ✕': [0, 297],
  'BR ▣': [210, 297],
};
const HOLES: Point[] = [
  [103.2, 146.4],
  [110.9, 149.8],
  [106.6, 153.1],
];
const HIGH_MM = 5.23;
const RIGHT_MM = 6.9;

const openRecords = (page: Page, records: string) =>
  page.getByRole('tab', { name: `Show ${records}` }).click();
const takeTool = (page: Page, name: string) => page.getByRole('radio', { name: `Tool: ${name}` }).click();

/** Where the screen shows a pixel of the photo. */
async function placeOnScreen(page: Page, size: { width: number; height: number }, [x, y]: Point) {
  const surface = page.getByLabel('Target photo annotation surface');
  await surface.scrollIntoViewIfNeeded();
  const frame = (await surface.boundingBox())!;
  const scale = Math.min(frame.width / size.width, frame.height / size.height);
  return [
    frame.x + (frame.width - size.width * scale) / 2 + x * scale,
    frame.y + (frame.height - size.height * scale) / 2 + y * scale,
  ] as const;
}

const SAVE_DELAY_MS = 1000;
const SWIPE_PX = 200;
const FINGER_STEPS = 10;
const STEP_MS = 16;
const HOLD_MS = 400;

/** A finger that has touched the screen; it goes on at its own pace, however busy the computer is. */
async function putFinger(page: Page, [fromX, fromY]: Point) {
  const input = await page.context().newCDPSession(page);
  let atMs = Date.now();
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...touchPoints: { x: number; y: number }[]
  ) => {
    atMs += STEP_MS;
    return input.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: atMs / 1000 });
  };
  await touch('touchStart', { x: fromX, y: fromY });
  return {
    async moveTo([x, y]: Point) {
      for (let step = 1; step <= FINGER_STEPS; step += 1) {
        const share = step / FINGER_STEPS;
        await touch('touchMove', { x: fromX + (x - fromX) * share, y: fromY + (y - fromY) * share });
      }
    },
    async rest(ms: number) {
      await page.waitForTimeout(ms);
      atMs += ms;
    },
    lift: () => touch('touchEnd'),
  };
}

/** Goes up over the photo at once, as a finger does that wants to scroll; gives how far the page went along. */
async function swipeUpPhoto(page: Page): Promise<number> {
  const surface = page.getByLabel('Target photo annotation surface');
  const { x, y, height } = (await surface.boundingBox())!;
  const [touchedX, touchedY] = [x + 60, y + height - 40];
  const finger = await putFinger(page, [touchedX, touchedY]);
  await finger.moveTo([touchedX, touchedY - SWIPE_PX]);
  await finger.lift();
  return y - (await surface.boundingBox())!.y;
}

test('a shot that was fired as calculated is measured from the photo of its sheet', async () => {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [exampleRifle], loads: [exampleLoad] });
  const phone = await newPhone();
  const page = await openApp(address, phone);
  await signIn(page);
  await openTab(page, 'MY WORKSPACE');
  await openRecords(page, 'Rifles');
  await press(page, 'USE RIFLE');
  await openRecords(page, 'DOPE');
  await page.getByText('Generate a linked evidence target').click();
  await receiveFile(page, 'EXPORT PDF TO FILES');
  await openTab(page, 'SOLUTION');
  await press(page, 'CALCULATE + ANNOUNCE');
  // The sheet is labelled for the rifle's zero, so only its shooter knows that it hangs there.
  await page.getByRole('button', { name: /^Sheet being shot/ }).click();
  await page.getByRole('button', { name: /QNT-/ }).last().click();
  await shootAsSolved(page);
  await press(page, 'YES, AS CALCULATED');
  await page.getByText('Solution used — pending result saved').waitFor();
  await press(page, 'OK');

  await openTab(page, 'MY WORKSPACE');
  await openRecords(page, 'DOPE');
  const sheetInUse = async () =>
    /Target (QNT-\w+)/.exec(await page.getByText(/\bTarget QNT-/).innerText())![1]!;
  const targetId = await sheetInUse();
  const photo = await photographSheet(phone.browser()!, targetId, HOLES, {
    turned: 8,
    tilted: 18,
    aside: 10,
  });
  await pickFiles(page, 'CHOOSE PHOTO', photo.file);
  // Its code tells which sheet it is, also once Android has ended the app.
  const review = page.getByText(/^QNT-.* review$/);
  await review.waitFor();
  await page.waitForTimeout(SAVE_DELAY_MS);
  await page.reload();
  await openTab(page, 'MY WORKSPACE');
  await openRecords(page, 'DOPE');
  expect(await review.innerText()).toContain(targetId);
  await review.scrollIntoViewIfNeeded();
  await photograph(page, 'photo-waiting');

  const placeOf = (mm: Point) => placeOnScreen(page, photo.size, photo.pixelOf(mm));
  await press(page, 'CONFIRM TOP / ROTATION / MIRROR');
  const markAll = async (marks: Readonly<Record<string, Point>>) => {
    for (const [name, mm] of Object.entries(marks)) {
      await takeTool(page, name);
      await page.touchscreen.tap(...(await placeOf(mm)));
    }
  };
  // Without a tool, the first mark is asked about, and each next one is at hand.
  const [first, ...others] = Object.values(PAPER_CORNERS);
  await page.touchscreen.tap(...(await placeOf(first!)));
  await press(page, 'YES, MARK IT');
  for (const corner of others) {
    const finger = await putFinger(page, await placeOf(corner));
    await finger.rest(HOLD_MS);
    await finger.lift();
  }
  await page.getByText('RECORD ONLY · CORNER MARKS ARE BESIDE THE PRINTED SIGNS').waitFor();
  await page.getByText('2 · MARK FOUR').scrollIntoViewIfNeeded();
  await photograph(page, 'photo-beside-signs');
  await markAll(MARKS);
  await takeTool(page, '+ SHOTS');
  for (const hole of HOLES) await page.touchscreen.tap(...(await placeOf(hole)));
  expect(await swipeUpPhoto(page)).toBeGreaterThan(SWIPE_PX / 2);
  expect(await page.getByText(/^SHOT \d/).count()).toBe(HOLES.length);
  await press(page, 'CONFIRM H + V SCALE');
  const [, high, right] = /(\S+) mm HIGH · (\S+) mm/.exec(await page.getByText(/^Centre:/).innerText()) ?? [];
  expect(Math.abs(Number(high) - HIGH_MM)).toBeLessThan(0.5);
  expect(Math.abs(Number(right) - RIGHT_MM)).toBeLessThan(0.5);

  // A corner mark is dragged away, and put back.
  await press(page, 'MOVE SHOT 1');
  await page.touchscreen.tap(...(await placeOf(HOLES[0]!)));
  const finger = await putFinger(page, await placeOf(MARKS['TL ●']!));
  await finger.moveTo(await placeOf([60, 60]));
  await photograph(page, 'photo-loupe');
  await finger.lift();
  await page.getByText(/^Centre: 5\.23 mm HIGH · 6\.90/).waitFor({ state: 'hidden' });
  await takeTool(page, 'TL ●');
  await page.touchscreen.tap(...(await placeOf(MARKS['TL ●']!)));

  await press(page, 'FINALIZE CALIBRATION CANDIDATE');
  await page.getByText('Photo evidence and confirmed DOPE saved as a CALIBRATION CANDIDATE.').waitFor();
  await photograph(page, 'photo-evidence');

  await page.reload();
  await openTab(page, 'MY WORKSPACE');
  await openRecords(page, 'DOPE');
  await page.getByText(`${targetId} · CALIBRATION CANDIDATE`).waitFor();
  expect(await sheetInUse()).toBe(targetId);
});
