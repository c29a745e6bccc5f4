/*
 * Reads QR codes from a pretended photo of 4000 by 3000 pixels, with a small canvas class in place
 * of the browser's. One code is drawn twice, to check texts, places and copies; then an empty
 * photo shows that a search lets timers run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { compactTemplateQrSvg } from '../paper/qr/qr-svg';
import { memoryFiles } from '../testing/memory-files';
import { codeScanner } from './code-scanner.web';
import * as fileModule from './files';

// Test and scanner get the same files in memory. `void` matters: Vitest would call a returned
// function, such as this spy, as a cleanup.
beforeEach(() => void vi.spyOn(fileModule, 'files', 'get').mockReturnValue(memoryFiles()));
afterEach(() => void vi.restoreAllMocks());

const CODE = 'LD1|1QY3JQ9|OJ3';
/** In pixels of the photo: too small to be read once the whole photo is made smaller. */
const MODULE = 3;
const AT = { x: 3700, y: 2800 };
/** So far to the left stands a second copy. */
const COPY_MODULES = 800;

/** Draws a sheet that bears the code, or none, as a browser's canvas does. */
function canvasOf(squares: readonly (readonly [column: number, row: number])[]) {
  return class {
    pixels: Uint8ClampedArray;
    constructor(readonly side: number) {
      this.pixels = new Uint8ClampedArray(side * side * 4);
    }
    /**
     * The canvas is its own context, so drawing and reading share one array of pixels.
     */
    getContext = () => this;
    clearRect = () => this.pixels.fill(255);
    getImageData = () => ({ data: this.pixels });
    drawImage(_photo: unknown, left: number, top: number, side: number) {
      // In the view of the whole photo this is 1600 / 4000 = 0.4, which leaves a module of 3
      // pixels little more than one dot.
      const scale = this.side / side;
      // Kept within the canvas, so a square outside the view gets no dots.
      const place = (at: number) => Math.min(Math.max(Math.round(at * scale), 0), this.side);
      for (const [column, row] of squares) {
        const [x, y] = [AT.x + column * MODULE - left, AT.y + row * MODULE - top];
        for (let line = place(y); line < place(y + MODULE); line += 1) {
          for (let dot = place(x); dot < place(x + MODULE); dot += 1) {
            this.pixels.fill(0, (line * this.side + dot) * 4, (line * this.side + dot) * 4 + 3);
          }
        }
      }
    }
  };
}

test('small codes on a large photo are found, each copy in its place, and the screen moves while they are looked for', async () => {
  await fileModule.files.writeText('file:///photo.jpg', 'photo');
  const close = vi.fn();
  vi.stubGlobal('createImageBitmap', async () => ({ width: 4000, height: 3000, close }));
  const squares = [...compactTemplateQrSvg(CODE).matchAll(/M(\d+) (\d+)h1v1h-1z/g)].map(
    ([, column, row]) => [Number(column), Number(row)] as const,
  );
  // The copy begins at 3700 - 800 * 3 = 1300 pixels, where the pieces from 0 and from 1200
  // overlap: seen in both, it must still count once.
  const copy = squares.map(([column, row]) => [column - COPY_MODULES, row] as const);
  vi.stubGlobal('OffscreenCanvas', canvasOf([...squares, ...copy]));
  expect(await codeScanner.readCodes('file:///photo.jpg')).toEqual([CODE]);
  // Between the outer corners of the code's own squares, which stand within a quiet zone.
  const columns = squares.map(([column]) => column);
  // The 1 is the width of the last square: columns 4 to 20 would have their middle at 12.5. A QR
  // code is square, so this serves for rows too.
  const middle = (Math.min(...columns) + Math.max(...columns) + 1) / 2;
  const found = (await codeScanner.findCodes('file:///photo.jpg'))
    .map((code) => ({ x: (code.middle!.x - AT.x) / MODULE, y: (code.middle!.y - AT.y) / MODULE }))
    .sort((a, b) => a.x - b.x);
  expect(found).toHaveLength(2);
  [middle - COPY_MODULES, middle].forEach((x, i) => {
    expect(Math.hypot(found[i]!.x - x, found[i]!.y - middle)).toBeLessThan(1);
  });

  vi.stubGlobal('OffscreenCanvas', canvasOf([]));
  let hasMoved = false;
  // Fires only if the search gives way before it ends; `hasMoved` is read after the search.
  setTimeout(() => {
    hasMoved = true;
  });
  expect([await codeScanner.readCodes('file:///photo.jpg'), hasMoved]).toEqual([[], true]);
  // Once for each of the three searches, the one without a find included.
  expect(close).toHaveBeenCalledTimes(3);
  vi.unstubAllGlobals();
});
