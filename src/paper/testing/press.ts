import { createRequire } from 'node:module';
import type jsQR from 'jsqr';
import { chromium } from 'playwright-core';
import { exactPages } from '../../../local-server/print/exact-pages';
import { findChromium } from '../../../scripts/tools.mjs';
import { type Box, type PdfPage, readPdfPages } from './pdf-pages';

/** The phone's own renderer enlarges smaller texts, where a document lets it. */
const PHONE_TEXT_LIMITS = '--blink-settings=minimumFontSize=8,minimumLogicalFontSize=8';

const POINTS_PER_INCH = 72;
const PIXELS_PER_MM = 96 / 25.4;
/** 60 mm of the page. */
const PHOTO_PIXELS = 226;

interface Photo {
  turnedDegrees: number;
  blurPixels: number;
}

/** Prints documents and photographs the paper, with one browser for all of a test file. */
export async function startPress() {
  const executablePath = await findChromium();
  if (!executablePath) throw new Error('Chromium is missing. "npm test" installs it.');
  const browser = await chromium.launch({ executablePath, args: [PHONE_TEXT_LIMITS] });
  const paper = await browser.newPage({ deviceScaleFactor: 2 });
  const camera = await browser.newPage();
  await camera.addScriptTag({ path: createRequire(import.meta.url).resolve('jsqr') });

  return {
    async print(html: string, widthPt: number, heightPt: number): Promise<PdfPage[]> {
      await paper.setContent(html);
      const size = { width: `${widthPt / POINTS_PER_INCH}in`, height: `${heightPt / POINTS_PER_INCH}in` };
      const printed = await paper.pdf({ ...size, printBackground: true });
      return readPdfPages(exactPages(printed, widthPt, heightPt).pdf);
    },

    /** What a reader finds in photos of the first page's right edge, at its top or below; null where it finds no code. */
    async readCode(html: string, photos: Photo[], belowTopMm = 0): Promise<(string | null)[]> {
      await paper.setContent(html);
      const { width } = (await paper.locator('.page').first().boundingBox())!;
      const picture = await paper.screenshot({
        clip: {
          x: width - PHOTO_PIXELS,
          y: belowTopMm * PIXELS_PER_MM,
          width: PHOTO_PIXELS,
          height: PHOTO_PIXELS,
        },
        fullPage: true,
      });
      return camera.evaluate(readPhotos, { picture: picture.toString('base64'), photos });
    },

    /** The edges of every text of a drawing, in millimetres from the document's top left corner. */
    async textEdges(html: string): Promise<Map<string, Box>> {
      await paper.setContent(html);
      const texts = await paper.locator('svg text').evaluateAll((all) =>
        all.map((text) => {
          const { left, top, right, bottom } = text.getBoundingClientRect();
          return { content: text.textContent!, edges: [left, top, right, bottom] };
        }),
      );
      return new Map(
        texts.map(({ content, edges }) => [content, edges.map((edge) => edge / PIXELS_PER_MM) as Box]),
      );
    },

    /** The beginnings of the pages on which something reaches below its place, and wouldn't be printed. */
    async cutOff(html: string): Promise<string[]> {
      await paper.setContent(html);
      return paper
        .locator('.page')
        .evaluateAll((pages) =>
          pages
            .filter((page) =>
              [page, ...page.querySelectorAll('*')].some(
                (place) =>
                  place.scrollHeight > place.clientHeight + 1 &&
                  getComputedStyle(place).overflowY === 'hidden',
              ),
            )
            .map((page) => page.textContent!.slice(0, 100)),
        );
    },

    close: () => browser.close(),
  };
}

/** Runs inside the browser. */
async function readPhotos({ picture, photos }: { picture: string; photos: Photo[] }) {
  const image = new Image();
  image.src = `data:image/png;base64,${picture}`;
  await image.decode();
  const side = Math.ceil(Math.hypot(image.width, image.height));
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const pen = canvas.getContext('2d', { willReadFrequently: true })!;
  const { jsQR: read } = globalThis as unknown as { jsQR: typeof jsQR };
  return photos.map(({ turnedDegrees, blurPixels }) => {
    pen.resetTransform();
    pen.fillStyle = '#777';
    pen.fillRect(0, 0, side, side);
    pen.translate(side / 2, side / 2);
    pen.rotate((turnedDegrees * Math.PI) / 180);
    pen.filter = `blur(${blurPixels}px)`;
    pen.drawImage(image, -image.width / 2, -image.height / 2);
    pen.filter = 'none';
    return read(pen.getImageData(0, 0, side, side).data, side, side)?.data ?? null;
  });
}
