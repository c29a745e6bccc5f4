import readCode from 'jsqr';
import { inTurns, type Steps } from '../shared/in-turns';
import { systemTimers } from '../shared/timers';
import type { CodeScanner } from './code-scanner';
import { files } from './files';

/** What the reader takes at once, and quickly. */
const SIDE = 1600;
/** A code that one piece cuts stands whole in the next. */
const STEP = 1200;
/** As codes are printed. To look for light ones, too, takes twice as long. */
const DARK_ON_LIGHT = { inversionAttempts: 'dontInvert' } as const;

/** Where pieces begin that together hold the whole length. */
function pieces(length: number): number[] {
  const count = Math.max(1, Math.ceil((length - SIDE) / STEP) + 1);
  return Array.from({ length: count }, (_, i) => Math.max(0, Math.min(i * STEP, length - SIDE)));
}

/** First the whole photo, made smaller; then piece by piece as it was taken, for a small code on a large sheet. */
function* views({ width, height }: ImageBitmap): Generator<readonly [x: number, y: number, side: number]> {
  yield [0, 0, Math.max(width, height)];
  for (const y of pieces(height)) for (const x of pieces(width)) yield [x, y, SIDE];
}

function* search(photo: ImageBitmap): Steps<string | null> {
  const pen = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  for (const [x, y, side] of views(photo)) {
    pen.clearRect(0, 0, SIDE, SIDE);
    pen.drawImage(photo, x, y, side, side, 0, 0, SIDE, SIDE);
    const code = readCode(pen.getImageData(0, 0, SIDE, SIDE).data, SIDE, SIDE, DARK_ON_LIGHT);
    // Noise can pass for a code that says nothing.
    if (code?.data) return code.data;
    yield;
  }
  return null;
}

async function readPhoto(uri: string): Promise<string | null> {
  const content = new Blob([(await files.readBytes(uri)) as Uint8Array<ArrayBuffer>]);
  const photo = await createImageBitmap(content).catch((cause) => {
    throw new Error('This browser can’t open that photo. Choose a JPEG or PNG picture.', { cause });
  });
  return inTurns(search(photo), systemTimers).finally(() => photo.close());
}

/** In the browser a photo of the code is taken or chosen, which needs nobody's leave. */
export const codeScanner: CodeScanner = {
  permission: async () => ({ granted: true, canAskAgain: true }),
  requestPermission: async () => ({ granted: true, canAskAgain: true }),
  Live: null,
  readPhoto,
};
