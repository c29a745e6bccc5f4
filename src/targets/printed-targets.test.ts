/*
 * Prints target documents to PDF through one shared press and checks the boxes drawn on the pages,
 * in millimetres from the top left corner. Calibration sheets are held against a table of places
 * for each paper size, and their code is read back from turned and blurred photos. Generic designs
 * are checked for their printed reach on all four sides, and for grid lines that fall on whole
 * squares from the aim. The press must be running before the first print, and a document must be
 * printed on the paper size it was made for.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Box, PdfPage } from '../paper/testing/pdf-pages';
import { startPress } from '../paper/testing/press';
import { createPrintableTarget, type PrintableTargetMode } from './calibration/printable-target';
import { createPrintableTargetHtml } from './calibration/target-document';
import { printableTargetTemplateIdentity } from './calibration/template';
import type { GenericTargetDesignId } from './library/designs';
import { createGenericTargetHtml } from './library/generic-document';
import type { GenericTargetNumberUp } from './library/layout';
import { getTargetPageSpec, type TargetPaperSize } from './page-specs';

/**
 * Read while the module loads, by a path relative to the working directory, so the tests have to
 * start from the folder that holds assets.
 */
const logo = `data:image/png;base64,${readFileSync('assets/tallowvane-logo.png', 'base64')}`;

let press: Awaited<ReturnType<typeof startPress>>;
beforeAll(async () => {
  press = await startPress();
});
// If the press failed to start, the variable is still undefined; the optional call keeps that
// first error from being joined by a second one here.
afterAll(() => press?.close());

/** Prints the document and measures its pages. */
async function print(html: string, paperSize: TargetPaperSize): Promise<PdfPage[]> {
  // Both the page given to the press and the pages that come back are held to the same spec, to
  // within 0.0005 points. With no pages the loop checks nothing, so callers look at the count or
  // use the page themselves.
  const { widthPoints, heightPoints } = getTargetPageSpec(paperSize);
  const pages = await press.print(html, widthPoints, heightPoints);
  for (const { widthPt, heightPt } of pages) {
    expect(widthPt).toBeCloseTo(widthPoints, 3);
    expect(heightPt).toBeCloseTo(heightPoints, 3);
  }
  return pages;
}

/** The width and height in millimetres, the artwork's centre, and where both scale bars begin. */
const SHEETS: [TargetPaperSize, number, number, [number, number], [number, number], [number, number]][] = [
  ['a3', 297, 420, [143.5, 216.5], [98.5, 404], [283, 160]],
  ['a4', 210, 297, [100, 155], [55, 281], [196, 98.5]],
  ['letter', 215.9, 279.4, [102.95, 146.2], [57.95, 263.4], [201.9, 89.7]],
  ['tabloid', 279.4, 431.8, [134.7, 222.4], [89.7, 415.8], [265.4, 165.9]],
];

/** How far the largest shape of each artwork reaches from the centre. */
const ARTWORK: Record<PrintableTargetMode, [number, number]> = {
  'zero-group': [14, 14],
  'scope-tracking': [50, 50],
  'trajectory-validation': [50, 75],
};

/**
 * Turns a middle and a reach into left, top, right and bottom: (9, 9) with 3.2 gives [5.8, 5.8,
 * 12.2, 12.2]. Rounding to hundredths removes floating-point remainders, which would fail the
 * exact comparison of boxes.
 */
const around = (x: number, y: number, reachX: number, reachY = reachX) =>
  [x - reachX, y - reachY, x + reachX, y + reachY].map((mm) => Math.round(mm * 100) / 100) as Box;

test.each(SHEETS)(
  'on %s every mark stands in its place and the code can be read',
  async (paperSize, width, height, [centreX, centreY], across, up) => {
    for (const [mode, reach] of Object.entries(ARTWORK) as [PrintableTargetMode, [number, number]][]) {
      // The label is 96 wide letters long, so any mark that gives way to long text shows up as a
      // box out of place.
      const target = createPrintableTarget({ mode, paperSize, context: { loadLabel: 'W'.repeat(96) } });
      const template = printableTargetTemplateIdentity(target);
      const html = createPrintableTargetHtml(target, { template, tallowVaneLogoDataUri: logo, copies: 2 });

      const pages = await print(html, paperSize);
      expect(pages).toHaveLength(2);
      for (const { boxes } of pages) {
        const expected: Box[] = [
          around(centreX, centreY, ...reach),
          [across[0], across[1], across[0] + 100, across[1]],
          [up[0], up[1], up[0], up[1] + 100],
          around(9, 9, 3.2),
          around(width - 9, 8.65, 3.7, 3.35),
          around(9, height - 9, 3.2),
          around(width - 9, height - 9, 3.2),
          around(width - 24, 22, 10),
        ];
        // Each expected box must be there with exactly these numbers; further boxes, such as
        // smaller shapes of the artwork, are allowed. Both copies have to pass.
        expect(boxes).toEqual(expect.arrayContaining(expected));
      }

      const photos = [
        { turnedDegrees: 0, blurPixels: 0 },
        { turnedDegrees: 187, blurPixels: 1.5 },
        { turnedDegrees: 33, blurPixels: 1 },
      ];
      // One reading is expected for each photo, in the same order, and each must equal the payload
      // of the template that went into the document.
      expect(await press.readCode(html, photos)).toEqual(photos.map(() => template.qrPayload));
    }
  },
);

/** Where the targets' middles are, and how far the outermost line, 2 mm wide, reaches beyond its own middle. */
const DESIGNS: [GenericTargetDesignId, TargetPaperSize, GenericTargetNumberUp, number[], number[], number][] =
  [
    ['open-circle', 'a4', 4, [55.25, 154.75], [85.5, 222.5], 1],
    ['fine-crosshair', 'letter', 4, [56.725, 159.175], [81.1, 209.3], 0],
    ['diamond', 'a3', 1, [148.5], [215.5], Math.SQRT2],
    ['square-grid', 'tabloid', 2, [139.7], [119.2, 323.6], 0],
    ['fine-dot', 'a4', 6, [55.25, 154.75], [62.667, 154, 245.333], 0],
    ['scope-tracking-grid', 'letter', 2, [107.95], [81.1, 209.3], 0],
    ['trajectory-grid', 'a4', 1, [105], [154], 0],
  ];

// Every target is 40 mm wide, so each side must lie 20 mm from its middle. The open circle's box
// reaches 19 mm and half its line adds 1. At the diamond's corners the same line reaches √2 mm
// further, so its box ends at about 18.59 mm.
test.each(DESIGNS)('%s measures what its size says', async (...design) => {
  const [designId, paperSize, numberUp, across, down, lineMm] = design;
  const input = { designId, paperSize, numberUp, physicalSizeMm: 40, pageCopies: 2 };
  const pages = await print(createGenericTargetHtml(input, { tallowVaneLogoDataUri: logo }), paperSize);
  expect(pages).toHaveLength(2);
  for (const { boxes } of pages) {
    // Pairs every column with every row, which gives as many middles as targets on the page: two
    // columns and three rows for 6-up.
    for (const [x, y] of across.flatMap((x) => down.map((y) => [x, y] as const))) {
      const reaches = boxes
        .map(([left, top, right, bottom]) => [x - left, y - top, right - x, bottom - y])
        .filter((reach) => Math.max(...reach) < 20.1);
      // Boxes are measured without their lines.
      for (const side of [0, 1, 2, 3]) {
        // Boxes of neighbouring targets and of the sheet were dropped above, since at least one of
        // their sides lies beyond 20.1 mm. Were none left, the maximum would be -Infinity and the
        // next check would fail.
        const farthest = Math.max(...reaches.map((reach) => reach[side]!));
        expect(Math.abs(farthest + lineMm - 20)).toBeLessThan(0.02);
      }
    }
    // The check's line is 0.4 mm wide, and its outer edges are measured.
    const checks = boxes.filter(
      ([left, top, right, bottom]) => Math.abs(right - left - 19.6) < 0.02 && bottom > top,
    );
    // A 20 mm square with a 0.4 mm line measures 19.6 mm between the middles of its lines. Flat
    // lines of that length are left out by their zero height, and one square is expected for each
    // target.
    expect(checks).toHaveLength(numberUp);
  }
});

/** At 75 mm the drawing's own squares are smaller; those behind a mark stay as they are. */
const GRIDS: [GenericTargetDesignId, physicalSizeMm: number, squareMm: number][] = [
  ['trajectory-grid', 100, 10],
  ['trajectory-grid', 75, 7.5],
  ['scope-tracking-grid', 75, 7.5],
  ['square-grid', 75, 10],
];

test.each(GRIDS)(
  'squares of %s at %d mm are counted from the aim',
  async (designId, physicalSizeMm, squareMm) => {
    const input = { designId, paperSize: 'a4', numberUp: 1, physicalSizeMm, pageCopies: 1 } as const;
    const [page] = await print(createGenericTargetHtml(input, { tallowVaneLogoDataUri: logo }), 'a4');
    const boxes = page!.boxes.map(([left, top, right, bottom]) => ({
      width: right - left,
      height: bottom - top,
      middle: [(left + right) / 2, (top + bottom) / 2] as const,
    }));
    const marks = boxes.filter(({ width, height }) => width > 0 && Math.abs(width - height) < 0.02);
    // The smallest square mark is taken as the aim, and its middle is the zero from which all
    // lines are counted.
    const [aimX, aimY] = marks.sort((a, b) => a.width - b.width)[0]!.middle;
    const isAsLong = (length: number) => Math.abs(length - physicalSizeMm) < 0.02;
    // Only lines as long as the whole pattern count as grid lines: flat ones give a distance down
    // the page, upright ones a distance across it.
    const distances = boxes.flatMap(({ width, height, middle: [x, y] }) => [
      ...(height === 0 && isAsLong(width) ? [aimY - y] : []),
      ...(width === 0 && isAsLong(height) ? [aimX - x] : []),
    ]);
    // Without this the loop below would pass on an empty list. In 75 mm, squares of 10 mm leave
    // room for lines at 0, ±10, ±20 and ±30, so seven each way and fourteen in all.
    expect(distances.length).toBeGreaterThan(12);
    for (const distance of distances) {
      const squares = distance / squareMm;
      expect(Math.abs(squares - Math.round(squares))).toBeLessThan(0.005);
    }
  },
);
