import readCode, { type QRCode } from 'jsqr';
import { inTurns, type Steps } from '../shared/in-turns';
import { systemTimers } from '../shared/timers';
import type { CodeScanner } from './code-scanner';
import { files } from './files';
import { middleOf, type PhotoPoint } from './photo-point';

/** What the reader takes at once, and quickly. */
const SIDE = 1600;
/** How far one piece is from the next, as a share of its side: a code that one cuts stands whole in the other. */
const STEP = 0.75;
/** How much of the photo's length a large piece takes. */
const LARGE = 0.4;
/** As codes are printed. To look for light ones, too, takes twice as long. */
const DARK_ON_LIGHT = { inversionAttempts: 'dontInvert' } as const;

type View = readonly [x: number, y: number, side: number];

/** The pieces of this size that together hold the whole photo. */
function pieces({ width, height }: ImageBitmap, side: number): View[] {
  const beginnings = (length: number) => {
    const count = Math.max(1, Math.ceil((length - side) / (side * STEP)) + 1);
    return Array.from({ length: count }, (_, i) => Math.max(0, Math.min(i * side * STEP, length - side)));
  };
  return beginnings(height).flatMap((y) => beginnings(width).map((x): View => [x, y, side]));
}

/**
 * First the whole photo and its large pieces: of several codes in one view, the reader may find only one. Then piece by
 * piece as it was taken, for a small code on a large sheet.
 */
function views(photo: ImageBitmap): View[][] {
  const whole = Math.max(photo.width, photo.height);
  const large = LARGE * whole;
  return [[[0, 0, whole], ...pieces(photo, large)], large > SIDE ? pieces(photo, SIDE) : []];
}

const cornersOf = ({ location }: QRCode) => [
  location.topLeftCorner,
  location.topRightCorner,
  location.bottomLeftCorner,
  location.bottomRightCorner,
];

/** Paints a code over, so that the next one is found. */
function blot(pixels: Uint8ClampedArray, code: QRCode): void {
  const corners = cornersOf(code);
  const within = (at: number) => Math.min(Math.max(Math.round(at), 0), SIDE);
  const [left, right] = [Math.min, Math.max].map((most) => within(most(...corners.map(({ x }) => x))));
  const [top, bottom] = [Math.min, Math.max].map((most) => within(most(...corners.map(({ y }) => y))));
  for (let y = top!; y < bottom!; y += 1) pixels.fill(255, (y * SIDE + left!) * 4, (y * SIDE + right!) * 4);
}

interface SeenCode {
  text: string;
  middle: PhotoPoint;
  /** From corner to corner, in pixels of the photo: so near lies no second copy. */
  across: number;
}

function seenCode(code: QRCode, [left, top, side]: View): SeenCode {
  const scale = side / SIDE;
  const { x, y } = middleOf(cornersOf(code));
  const { topLeftCorner, bottomRightCorner } = code.location;
  return {
    text: code.data,
    middle: { x: left + x * scale, y: top + y * scale },
    across: distance(topLeftCorner, bottomRightCorner) * scale,
  };
}

const distance = (a: PhotoPoint, b: PhotoPoint) => Math.hypot(a.x - b.x, a.y - b.y);

/** Whether two views show one code, and not two copies of it. */
const isSameCode = (a: SeenCode, b: SeenCode) =>
  a.text === b.text && distance(a.middle, b.middle) < a.across / 2;

/** All codes with their places. Where a code was found, nobody looks for smaller ones. */
function* search(photo: ImageBitmap): Steps<SeenCode[]> {
  const pen = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  const found: SeenCode[] = [];
  for (const sameSize of views(photo)) {
    for (const view of sameSize) {
      const [x, y, side] = view;
      pen.clearRect(0, 0, SIDE, SIDE);
      pen.drawImage(photo, x, y, side, side, 0, 0, SIDE, SIDE);
      const { data } = pen.getImageData(0, 0, SIDE, SIDE);
      const seenHere: SeenCode[] = [];
      let code = readCode(data, SIDE, SIDE, DARK_ON_LIGHT);
      yield;
      // Noise can pass for a code that says nothing.
      while (code?.data) {
        const seen = seenCode(code, view);
        if (seenHere.some((other) => isSameCode(other, seen))) break;
        seenHere.push(seen);
        if (!found.some((other) => isSameCode(other, seen))) found.push(seen);
        blot(data, code);
        code = readCode(data, SIDE, SIDE, DARK_ON_LIGHT);
        yield;
      }
    }
    if (found.length > 0) break;
  }
  return found;
}

async function findCodes(uri: string): Promise<SeenCode[]> {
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
  readCodes: async (uri) => [...new Set((await findCodes(uri)).map(({ text }) => text))],
  findCodes: async (uri) => (await findCodes(uri)).map(({ text, middle }) => ({ text, middle })),
};
