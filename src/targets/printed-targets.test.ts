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

const logo = `data:image/png;base64,${readFileSync('assets/tallowvane-logo.png', 'base64')}`;

let press: Awaited<ReturnType<typeof startPress>>;
beforeAll(async () => {
  press = await startPress();
});
afterAll(() => press?.close());

/** Prints the document and measures its pages. */
async function print(html: string, paperSize: TargetPaperSize): Promise<PdfPage[]> {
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

const around = (x: number, y: number, reachX: number, reachY = reachX) =>
  [x - reachX, y - reachY, x + reachX, y + reachY].map((mm) => Math.round(mm * 100) / 100) as Box;

test.each(SHEETS)(
  'on %s every mark stands in its place and the code can be read',
  async (paperSize, width, height, [centreX, centreY], across, up) => {
    for (const [mode, reach] of Object.entries(ARTWORK) as [PrintableTargetMode, [number, number]][]) {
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
        expect(boxes).toEqual(expect.arrayContaining(expected));
      }

      const photos = [
        { turnedDegrees: 0, blurPixels: 0 },
        { turnedDegrees: 187, blurPixels: 1.5 },
        { turnedDegrees: 33, blurPixels: 1 },
      ];
      expect(await press.readCode(html, photos)).toEqual(photos.map(() => template.qrPayload));
    }
  },
);

/** The width of one shape of each design, in hundredths of the size that it is printed at. */
const DESIGNS: [GenericTargetDesignId, number, TargetPaperSize, GenericTargetNumberUp][] = [
  ['open-circle', 60, 'a4', 4],
  ['fine-crosshair', 24, 'letter', 6],
  ['diamond', 60, 'a3', 1],
  ['square-grid', 54, 'tabloid', 2],
  ['fine-dot', 8, 'a4', 6],
  ['scope-tracking-grid', 100, 'letter', 2],
  ['trajectory-grid', 100, 'a4', 1],
];

test.each(DESIGNS)('%s is printed at its exact size', async (designId, width, paperSize, numberUp) => {
  const input = { designId, paperSize, numberUp, physicalSizeMm: 40, pageCopies: 2 };
  const pages = await print(createGenericTargetHtml(input, { tallowVaneLogoDataUri: logo }), paperSize);
  expect(pages).toHaveLength(2);
  for (const { boxes } of pages) {
    const ofWidth = (mm: number) =>
      boxes.filter(([left, top, right, bottom]) => Math.abs(right - left - mm) < 0.02 && bottom > top);
    expect(ofWidth((40 * width) / 100).length).toBeGreaterThanOrEqual(numberUp);
    // The check's line is 0.4 mm wide, and its outer edges are measured.
    expect(ofWidth(20 - 0.4)).toHaveLength(numberUp);
  }
});

test('generic targets stand in the middle of their cells', async () => {
  const input = {
    designId: 'open-circle',
    paperSize: 'a4',
    numberUp: 4,
    physicalSizeMm: 50,
    pageCopies: 1,
  } as const;
  const [page] = await print(createGenericTargetHtml(input, { tallowVaneLogoDataUri: logo }), 'a4');
  const rings = [55.25, 154.75].flatMap((x) => [85.5, 222.5].map((y) => around(x, y, 15)));
  expect(page!.boxes).toEqual(expect.arrayContaining(rings));
});
