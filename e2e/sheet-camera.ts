/*
 * Makes a phone photo of a printed calibration sheet without a camera, so that the true place of
 * every hole is known. The geometry is a chain of 3 × 3 matrices, from millimetres on the sheet to
 * pixels of the photo. The browser draws the sheet's HTML through that chain as a CSS transform
 * and takes a screenshot, which is then marked as lying on its side. The same projection answers
 * pixelOf, so picture and expected places can't drift apart.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import { root } from '../scripts/tools.mjs';
import { createPrintableTarget } from '../src/targets/calibration/printable-target';
import { createPrintableTargetHtml } from '../src/targets/calibration/target-document';
import { printableTargetTemplateIdentity } from '../src/targets/calibration/template';

type Point = readonly [x: number, y: number];
type Matrix = readonly (readonly number[])[];

/** How the camera stands to the sheet, in degrees. */
interface View {
  /** The sheet lies turned clockwise on the photo. */
  turned: number;
  /** Its top leans away. */
  tilted: number;
  /** Its right side leans away. */
  aside: number;
}

/** The photo as it is displayed, in pixels. */
const SIZE = { width: 3000, height: 4000 };
/**
 * In pixels, like SIZE. Seen straight on from 340 mm, a millimetre covers 3600 / 340 ≈ 10.6
 * pixels, so the sheet takes about 2224 × 3145 of the 3000 × 4000.
 */
const FOCAL_PX = 3600;
const DISTANCE_MM = 340;
const SHEET_MM = { width: 210, height: 297 };
/**
 * CSS counts 96 pixels to the inch of 25.4 mm.
 */
const CSS_PIXEL_MM = 25.4 / 96;
const PIXEL_RATIO = 2;

/** A phone that was held upright stores its photo on its side, marked "turn me clockwise". */
const TURN_CLOCKWISE = Buffer.from(
  'ffe1 0022 457869660000 49492a0008000000 0100 1201 0300 01000000 06000000 00000000'.replaceAll(' ', ''),
  'hex',
);
/**
 * Takes a displayed point (x, y) to (y, 3000 - x) in the stored file, a quarter turn
 * counterclockwise. The top right corner (3000, 0) becomes (0, 0), and the viewer's clockwise turn
 * undoes it.
 */
const onItsSide: Matrix = [
  [0, 1, 0],
  [-1, 0, SIZE.width],
  [0, 0, 1],
];

/**
 * The rightmost factor acts on a point first. A point may itself be the last factor, as a matrix
 * of one column.
 */
const product = (...factors: Matrix[]): Matrix =>
  factors.reduce((a, b) =>
    a.map((row) => b[0]!.map((_, column) => row.reduce((sum, value, i) => sum + value * b[i]![column]!, 0))),
  );

const scaled = (factor: number): Matrix => [
  [factor, 0, 0],
  [0, factor, 0],
  [0, 0, 1],
];

/** Turns the first axis toward the second. */
function rotation(degrees: number, from: number, to: number): Matrix {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
  return [0, 1, 2].map((row) =>
    [0, 1, 2].map((column) => {
      // The axis that takes no part keeps its length. With 90 degrees from 0 to 1, (1, 0) becomes
      // (0, 1); as y runs downward on a photo, that is a clockwise turn.
      if (row === column) return row === from || row === to ? cos : 1;
      if (row === to && column === from) return sin;
      return row === from && column === to ? -sin : 0;
    }),
  );
}

/** From the sheet's millimetres to the photo's pixels. */
function projection({ turned, tilted, aside }: View): Matrix {
  const [x, y] = [SHEET_MM.width / 2, SHEET_MM.height / 2];
  const centred: Matrix = [
    [1, 0, -x],
    [0, 1, -y],
    [0, 0, 0],
  ];
  // Read from the right: the sheet is centred, turned in its own plane, tilted, then leaned aside,
  // so it pivots about its middle. The top has a negative y there, so the minus before the tilt is
  // what moves it away from the camera.
  const leaning = product(rotation(aside, 0, 2), rotation(-tilted, 1, 2), rotation(turned, 0, 1), centred);
  const [across, down, away] = leaning as [number[], number[], number[]];
  // Moves the sheet in front of the lens. Its middle, 105 and 148.5 mm, ends at depth 340 and so
  // at pixel (1500, 2000), whatever the angles.
  const inFront = [across, down, [away[0]!, away[1]!, away[2]! + DISTANCE_MM]];
  const lens = [
    [FOCAL_PX, 0, SIZE.width / 2],
    [0, FOCAL_PX, SIZE.height / 2],
    [0, 0, 1],
  ];
  return product(lens, inFront);
}

function sheetHtml(targetId: string): string {
  const target = createPrintableTarget({ targetId, mode: 'zero-group', paperSize: 'a4' });
  const logo = readFileSync(join(root, 'assets/tallowvane-logo.png'), 'base64');
  return createPrintableTargetHtml(target, {
    template: printableTargetTemplateIdentity(target),
    tallowVaneLogoDataUri: `data:image/png;base64,${logo}`,
  });
}

/** Prints a calibration sheet, shoots holes into it and photographs it; every place on the photo is known. */
export async function photographSheet(browser: Browser, targetId: string, holes: Point[], view: View) {
  const onPhoto = projection(view);
  // From the right: CSS pixels become millimetres, then pixels of the upright photo, then pixels
  // of the file on its side, then CSS pixels of the window. The last step halves them because the
  // screenshot doubles them again.
  const inFile = product(scaled(1 / PIXEL_RATIO), onItsSide, onPhoto, scaled(CSS_PIXEL_MM));
  // matrix3d wants a 4 × 4 matrix column by column, so the nine numbers are spread around an
  // untouched depth axis. g, h and i land in the last row, which makes the browser divide by
  // depth.
  const [[a, b, c], [d, e, f], [g, h, i]] = inFile as [number[], number[], number[]];
  const camera = await browser.newPage({
    deviceScaleFactor: PIXEL_RATIO,
    viewport: { width: SIZE.height / PIXEL_RATIO, height: SIZE.width / PIXEL_RATIO },
  });
  try {
    await camera.setContent(sheetHtml(targetId));
    // The function is sent to the page as text, so it can't use this module's constants; all it
    // needs goes in as the argument.
    await camera.evaluate(shootAndPlace, {
      holes,
      transform: `matrix3d(${[a, d, 0, g, b, e, 0, h, 0, 0, 1, 0, c, f, 0, i].join()})`,
    });
    const picture = await camera.screenshot({ type: 'jpeg', quality: 92 });
    // A JPEG opens with a two-byte start marker, and the orientation segment has to stand right
    // behind it.
    const buffer = Buffer.concat([picture.subarray(0, 2), TURN_CLOCKWISE, picture.subarray(2)]);
    return {
      file: { name: 'IMG_2041.JPEG', mimeType: 'image/jpeg', buffer },
      size: SIZE,
      // Takes millimetres on the sheet and answers in the upright photo as displayed, not in the
      // stored file on its side. The division by depth is what shortens the parts that lean away.
      pixelOf([x, y]: Point): Point {
        const [[across], [down], [depth]] = product(onPhoto, [[x], [y], [1]]) as [
          number[],
          number[],
          number[],
        ];
        return [across! / depth!, down! / depth!];
      },
    };
  } finally {
    await camera.close();
  }
}

/** Runs inside the browser. */
function shootAndPlace({ holes, transform }: { holes: Point[]; transform: string }) {
  const sheet = document.querySelector<HTMLElement>('.page')!;
  // Each hole is 6.6 mm wide and is placed by its centre: one at (50, 80) starts at 46.7 and 76.7.
  // Being a child of the sheet, it is moved and distorted with it.
  for (const [x, y] of holes) {
    const hole = document.createElement('div');
    hole.style.cssText = `position:absolute;left:${x - 3.3}mm;top:${y - 3.3}mm;width:6.6mm;height:6.6mm;border-radius:50%;background:radial-gradient(#241f18 65%,#6b6458)`;
    sheet.append(hole);
  }
  document.documentElement.style.background = '#8a8172';
  // The matrix counts from the top left corner of the window and of the sheet. A margin or another
  // transform origin would shift the picture against pixelOf.
  document.body.style.cssText = 'margin:0;overflow:hidden';
  sheet.style.cssText += `;position:absolute;left:0;top:0;margin:0;background:#fdfcf8;transform-origin:0 0;transform:${transform}`;
}
