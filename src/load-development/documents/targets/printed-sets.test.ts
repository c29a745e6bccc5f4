/*
 * Prints both kinds of target sheets, those of an offline plan and those linked to a run, and
 * measures what stands on the paper. Plans come from the fixtures, go through the functions that
 * make a set or a pack, then through the HTML, and end in a press that gives back boxes, the edges
 * of texts or a code that was read. All tests share one press, which is started before the first
 * and closed after the last. Lengths are in millimetres from the top left of the page.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Box } from '../../../paper/testing/pdf-pages';
import { startPress } from '../../../paper/testing/press';
import { getTargetPageSpec } from '../../../targets/page-specs';
import { createReadyPlan, createRun, ladder } from '../../model/testing/plan-fixture';
import { createOfflinePlanTargetHtml } from './offline-document';
import { createOfflinePlanTargetSet } from './offline-set';
import { createDevelopmentTargetPack } from './pack';
import { createDevelopmentTargetHtml } from './pack-document';

const tallowVaneLogoDataUri = `data:image/png;base64,${readFileSync('assets/tallowvane-logo.png', 'base64')}`;
const { widthPoints, heightPoints } = getTargetPageSpec('a4');

let press: Awaited<ReturnType<typeof startPress>>;
beforeAll(async () => {
  press = await startPress();
});
// If the start failed there is no press, and the `?.` keeps a second error from hiding the first.
afterAll(() => press?.close());

/**
 * Charges from 40 to 42 in steps of 0.25. Nine fill the first page at every density and leave
 * cells unused on the last one: 1 with 2 to a page, 3 with 4 or 6.
 */
const NINE = Array.from({ length: 9 }, (_, i) => `${40 + i / 4}`);
const plan = createReadyPlan([ladder(NINE)]);
const run = createRun(plan);

/**
 * Shots land 8 to the right of the aim and 4 above it, so the mark is drawn that much to the left
 * and below the middle. With one column the middle of A4 is 105, which puts the mark at 97.
 */
const offset = { poaToPoiOffsetXmm: 8, poaToPoiOffsetYmm: 4 };

/** The size of the ring that is aimed at, from the middle of its line, and where its centre stands in the first cell and in the last. */
const SHEETS = [
  {
    density: 2,
    pages: 5,
    ringMm: 68.4,
    offline: [
      [97, 100.8],
      [97, 230.8],
    ],
    linked: [
      [97, 90],
      [97, 220],
    ],
  },
  {
    density: 4,
    pages: 3,
    ringMm: 45.6,
    offline: [
      [47.25, 100.8],
      [146.75, 230.8],
    ],
    linked: [
      [47.25, 90],
      [146.75, 220],
    ],
  },
  {
    density: 6,
    pages: 2,
    ringMm: 32.3,
    offline: [
      [47.25, 79.13],
      [146.75, 252.47],
    ],
    linked: [
      [47.25, 68.33],
      [146.75, 241.67],
    ],
  },
] as const;

/**
 * Boxes are left, top, right, bottom, and each edge may be off by less than 0.02.
 */
const isDrawn = (boxes: readonly Box[], box: Box) =>
  boxes.some((drawn) => drawn.every((edge, i) => Math.abs(edge - box[i]!) < 0.02));

test.each(SHEETS)('$density to a page stand in their places, with 20 mm to check', async (sheet) => {
  const { density, pages, ringMm } = sheet;
  const set = createOfflinePlanTargetSet({ ...plan, stepId: run.stepId, density, visualSettings: offset });
  const pack = createDevelopmentTargetPack({ ...plan, run, density, visualSettings: offset });
  const documents = [
    [createOfflinePlanTargetHtml(set, { tallowVaneLogoDataUri }), sheet.offline],
    [createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri }), sheet.linked],
  ] as const;
  for (const [html, centres] of documents) {
    const printed = await press.print(html, widthPoints, heightPoints);
    expect(printed).toHaveLength(pages);
    const { boxes } = printed[0]!;
    for (const [x, y] of centres) {
      // With 2 to a page the ring reaches 34.2 to each side, so the first linked one must span
      // 62.8 to 131.2 across and 55.8 to 124.2 down.
      const reach = ringMm / 2;
      expect(isDrawn(boxes, [x - reach, y - reach, x + reach, y + reach])).toBe(true);
    }
    // The check's line is 0.4 mm wide, and its outer edges are measured.
    const checks = boxes.filter(
      ([left, top, right, bottom]) => Math.abs(right - left - 19.6) < 0.02 && bottom > top,
    );
    // One check in each cell: the first page is full, and an unused cell would have none.
    expect(checks).toHaveLength(density);
    // The footer begins 6.3 mm above the edge.
    const cells = boxes.filter(([, top, , bottom]) => top > 20 && bottom - top > 70);
    // More boxes than cells are fine, since a cell draws its frame twice, as paper and as outline.
    expect(cells.length).toBeGreaterThanOrEqual(density);
    expect(Math.max(...cells.map(([, , , bottom]) => bottom))).toBeLessThan(289);
  }

  const codes = pack.printInstances.map(({ qrPayload }) => qrPayload);
  const photos = [
    { turnedDegrees: 0, blurPixels: 0 },
    { turnedDegrees: 187, blurPixels: 1 },
  ];
  // With one column the first cell reaches the right side of the page; with two, the second cell
  // does.
  const firstAtTheRight = codes[density === 2 ? 0 : 1]!;
  // Rows are 130 apart with 2 or 4 to a page, but only 86.67 with 6.
  const belowTopMm = density === 6 ? 40 : 80;
  expect(await press.readCode(documents[1][0], photos, belowTopMm)).toEqual(
    photos.map(() => firstAtTheRight),
  );
});

test('the charge stands above the owner’s own words, which are in quotes; a long one is drawn smaller, and loses nothing', async () => {
  // The label looks like a charge although the primer is what varies, so it must be printed as the
  // owner's words and not be taken for the powder.
  const planned = createReadyPlan([ladder(['41½ gr'], { variable: 'primer' })]);
  const fixedRecipe = { ...planned.revision.fixedRecipe, powderName: 'WWWWWWWWWWWWWW' };
  const wide = { ...planned, revision: { ...planned.revision, fixedRecipe } };
  const set = createOfflinePlanTargetSet({ ...wide, stepId: 'step-1', density: 4 });
  const pack = createDevelopmentTargetPack({ ...wide, run: createRun(planned), density: 4 });
  const offline = await press.textEdges(createOfflinePlanTargetHtml(set, { tallowVaneLogoDataUri }));
  const linked = await press.textEdges(createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri }));
  // The first cell ends at 103.5. Taking off 2.95 and the column at its right, which is 23 wide in
  // a linked cell, leaves 88.55 and 77.55.
  const roomFor = { offline: 103.5 - 2.95 - 12, linked: 103.5 - 2.95 - 23 };
  const charge = 'POWDER 41.5 gr Kestrel WWWWWWWWWWWWWW';
  expect(offline.get(charge)![2]).toBeLessThan(roomFor.offline);
  expect(linked.get(charge)![2]).toBeLessThan(roomFor.linked);
  // Not made smaller than needed, either: the text must still reach past 62.04, which is 80% of
  // its room.
  expect(linked.get(charge)![2]).toBeGreaterThan(roomFor.linked * 0.8);
  for (const edges of [offline, linked]) {
    expect([edges.has('“41½ gr”'), edges.has('41½ gr')]).toEqual([true, false]);
  }
});

test('a warning stands right beneath the charge, and what else is tested in the small text', async () => {
  const planned = createReadyPlan([ladder(['CCI 450'], { variable: 'primer' })]);
  const warnings = { 'point-1': 'ABOVE THE PUBLISHED 40.9 gr' };
  const set = createOfflinePlanTargetSet({ ...planned, stepId: 'step-1', density: 4, warnings });
  const pack = createDevelopmentTargetPack({ ...planned, run: createRun(planned), density: 4, warnings });
  for (const html of [
    createOfflinePlanTargetHtml(set, { tallowVaneLogoDataUri }),
    createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri }),
  ]) {
    const texts = [...(await press.textEdges(html)).keys()];
    expect(texts).toEqual(
      expect.arrayContaining(['POWDER 41.5 gr Kestrel N 150', 'ABOVE THE PUBLISHED 40.9 gr']),
    );
    // The warning has taken the place beside the charge, so the label must turn up once elsewhere,
    // together with the shots.
    expect(texts.filter((text) => text.includes('“CCI 450” · 5 SHOTS'))).toHaveLength(1);
    expect(texts.filter((text) => text.startsWith('REV 2 · '))).toHaveLength(1);
  }
});

test.each([2, 4, 6] as const)(
  'with %i to a page, the eye first meets that rounds are not to be fired, and finds no mark to aim at',
  async (density) => {
    const planned = createReadyPlan([ladder(['41.5'])]);
    const danger = 'ABOVE THE PUBLISHED 42.44 gr';
    const run = createRun(planned);
    // The results now hold a charge other than the planned 41.5, as rounds do that were loaded too
    // hot.
    const results = run.results.map((result) => ({ ...result, heldGrains: 42.8 }));
    const said = {
      notToFire: { 'point-1': danger },
      noted: { 'point-1': `LOADED WITH 42.8 gr, ${danger}` },
    };
    const pack = createDevelopmentTargetPack({ ...planned, run: { ...run, results }, density, ...said });
    const set = createOfflinePlanTargetSet({ ...planned, stepId: 'step-1', density, ...said });
    for (const html of [
      createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri }),
      createOfflinePlanTargetHtml(set, { tallowVaneLogoDataUri }),
    ]) {
      const edges = await press.textEdges(html);
      const heightOf = (text: string) => edges.get(text)![3] - edges.get(text)![1];
      // One test point leaves the other cells unused, and their large word says nothing about the
      // cell that is tested.
      const others = [...edges.keys()].filter((text) => !['DO NOT FIRE', 'UNUSED'].includes(text));
      expect(heightOf('DO NOT FIRE')).toBeGreaterThan(1.3 * Math.max(...others.map(heightOf)));
      expect(heightOf(danger)).toBeGreaterThan(3);
      // The closing quote ties this to the end of the mark's aria-label, so other text with these
      // words doesn't count.
      expect(html).not.toContain('aiming mark"');
    }
  },
);

test.each([2, 4, 6] as const)(
  'with %i to a page, no note makes a warning smaller than the eye reads at arm’s length',
  async (density) => {
    const planned = createReadyPlan([ladder(['41.5', '41.8'])]);
    const warning = '“42.35 gr” IS ABOVE THE PUBLISHED 40.95 gr';
    const note = 'NOTED: “dropped 41.6 gr twice, trickled back, and weighed each of them again”';
    const printed = { ...planned, run: createRun(planned), density, warnings: { 'point-1': warning } };
    // Gives the heights of the warning and of the note; a text that isn't on the page has height
    // 0.
    const heights = async (noted?: Record<string, string>) => {
      const pack = createDevelopmentTargetPack({ ...printed, noted });
      const edges = await press.textEdges(createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri }));
      return [warning, note].map((text) => {
        const [, top, , bottom] = edges.get(text) ?? [0, 0, 0, 0];
        return bottom - top;
      });
    };
    const [alone] = await heights();
    const [besideNote, ofNote] = await heights({ 'point-1': note });
    expect(alone).toBeGreaterThan(2.5);
    // Exactly equal: the note must not cost the warning any size at all.
    expect(besideNote).toBe(alone);
    expect(ofNote).toBeGreaterThan(1.5);
  },
);
