/*
 * Fires an invented ladder round robin, imports it as a chronograph file and checks that each
 * velocity lands at its own charge. The constants build on each other: `LOADED` shapes `SHOTS`,
 * `MEASURED` drops the missed one, and `FILE` writes the rest as the device would. `figuresAt`
 * works out the expected statistics from `MEASURED`, apart from the app's own code. The rounds are
 * shared out, taken back and shared out again, and the figures must agree both times.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';
import { RECORD, writePlan } from './written-plan';

/**
 * The order is the firing order within a pass, and an index here is the `place` used throughout.
 * `LOADED` must stay as long as this list.
 */
const CHARGES = ['41', '41.2', '41.4', '41.6'];
/** One round of the second charge was spilled at the bench. */
const LOADED = [5, 4, 5, 5];
/** The chronograph saw nothing of the seventh shot. */
const MISSED = 6;

/** A round from each charge in turn, with what it really did. */
const SHOTS = [0, 1, 2, 3, 4].flatMap((pass) =>
  CHARGES.flatMap((_, place) =>
    LOADED[place]! > pass ? { place, fps: 2700 + 16 * place + ((pass * 7 + place * 3) % 9) } : [],
  ),
);
/**
 * Four full passes and a fifth without the second charge make 19 shots, of which 18 remain here.
 * Index 6 is the second pass at 41.4 gr. Velocities rise by 16 fps per charge and scatter by at
 * most 8, so the charges never overlap and a misplaced round shows in the figures.
 */
const MEASURED = SHOTS.filter((_, i) => i !== MISSED);

/** The device's file begins with the last shot. */
const FILE = [
  'sep=;',
  'Series No;0001',
  'Units velocity;fps',
  'Shot ID;V0;Date;Time',
  ...MEASURED.map(({ fps }, i) => `${i + 1};${fps};01-05-2026;10:${10 + i}:00`).reverse(),
].join('\r\n');

/** As anybody would work it out of a notebook. */
function figuresAt(place: number): string {
  // For place 0 these are 2700, 2707, 2705, 2703 and 2701, which gives "N 5 · AVG 2703.2 · SD 2.86
  // · ES 7". Place 2 has lost a round and gives N 4.
  const own = MEASURED.filter((shot) => shot.place === place).map(({ fps }) => fps);
  const mean = own.reduce((sum, fps) => sum + fps, 0) / own.length;
  // Divides by one less than the number of shots, as for a sample.
  const variance = own.reduce((sum, fps) => sum + (fps - mean) ** 2, 0) / (own.length - 1);
  // `Number` drops the zeros that `toFixed` leaves at the end: "2703.20" becomes 2703.2.
  const [average, deviation] = [mean, Math.sqrt(variance)].map((value) => Number(value.toFixed(2)));
  return `N ${own.length} · AVG ${average} · SD ${deviation} · ES ${Math.max(...own) - Math.min(...own)}`;
}

const seeFigures = async (page: Page) => {
  for (const place of CHARGES.keys()) {
    const point = page.getByRole('button', {
      name: new RegExp(`POINT ${place + 1} · ${CHARGES[place]} gr$`),
    });
    // `innerText` is read once, so the rounds must already be shared out when this is called.
    expect(await point.first().innerText()).toContain(figuresAt(place));
  }
};

test('each round of a ladder that was fired round robin reaches its charge, and can be taken back', async () => {
  const { address } = await startServer();
  const active = { activeRifleId: RECORD.rifles[0]!.id, activeLoadId: RECORD.loads[0]!.id };
  await storeRecord(address, { ...RECORD, ...active });
  const page = await openApp(address, await newPhone());
  await signIn(page);
  await openTab(page, 'IMPORT');
  const file = { name: 'SR0001 Report.csv', mimeType: 'text/csv', buffer: Buffer.from(FILE) };
  await pickFiles(page, 'IMPORT LEGACY REPORT/TRACK ZIP / CSV', file);
  await press(page, 'SAVE SESSION — RECORD ONLY');
  await press(page, 'OK');

  await writePlan(page, CHARGES.length);
  await press(page, 'NEW LINKED RUN');
  await press(page, 'CREATE BATCHES FOR EVERY TEST POINT');
  await press(page, 'Show POINT 2 · 41.2 gr');
  // Must agree with `LOADED`: 5 + 4 + 5 + 5 are the 19 rounds that the app sets against the 18 in
  // the file.
  await page.getByLabel('Batch 2, actual rounds loaded').fill('4');
  await page.getByRole('button', { name: /^ALL LOADED AS PLANNED/ }).click();
  await press(page, 'ALL LOADED · ENTER RESULTS');

  await press(page, 'Show ROUNDS FROM THE CHRONOGRAPH');
  await press(page, 'Show SR0001 Report.csv');
  await press(page, 'ROUND ROBIN');
  await page.getByText(/^The chronograph has 18 rounds, and 19 were loaded/).waitFor();
  await photograph(page, 'ladder-round-missed', 1800);
  // Without the gap in its right place, all rounds after the sixth would slip to the charge before
  // their own.
  await page.getByRole('button', { name: /^A ROUND OF 41.4 gr IS MISSING/ }).click();
  await press(page, 'ADD 18 ROUNDS TO THIS RUN');
  await press(page, 'FIRED, NOT MEASURED');
  await page.getByText('All of its rounds are in your runs.').waitFor();
  await press(page, 'Hide POINT 1 · 41 gr');
  await seeFigures(page);
  await photograph(page, 'ladder-shared-out', 1800);

  // Doing it all again shows that taking back leaves nothing behind: a leftover round would change
  // N.
  await press(page, 'TAKE 18 ROUNDS BACK OUT OF THIS RUN');
  await page.getByRole('button', { name: /^A ROUND OF 41.4 gr IS MISSING/ }).click();
  await press(page, 'ADD 18 ROUNDS TO THIS RUN');
  await press(page, 'FIRED, NOT MEASURED');
  await page.getByText('All of its rounds are in your runs.').waitFor();
  await seeFigures(page);

  await press(page, 'Show SHOT DISPOSITIONS');
  // Several buttons can bear this name, and `press` would fail on more than one, so the last on
  // the page is taken.
  await page.getByRole('button', { name: 'Show POINT 1 · 41 gr' }).last().click();
  await page.getByRole('button', { name: 'MOVE OR TAKE BACK' }).first().click();
  await photograph(page, 'ladder-wrong-place', 2600);
});
