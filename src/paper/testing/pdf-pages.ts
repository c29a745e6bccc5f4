/*
 * Measures what is drawn on PDF pages: readPdfPages finds the page objects in the file's text,
 * inflates the commands each one points to and has boxesOf follow them. It relies on page objects
 * that stand uncompressed, with type, MediaBox and contents in that order.
 */
import { inflateSync } from 'node:zlib';

type Matrix = [number, number, number, number, number, number];

/** The edges of a drawn line or shape, without its stroke, in millimetres from the page's top left corner. */
export type Box = [left: number, top: number, right: number, bottom: number];

export interface PdfPage {
  widthPt: number;
  heightPt: number;
  boxes: Box[];
}

const MM_PER_POINT = 25.4 / 72;

/**
 * The first matrix acts before the second, so their order matters: a shift by 10, then a doubling,
 * shifts by 20.
 */
const combine = ([a, b, c, d, e, f]: Matrix, [A, B, C, D, E, F]: Matrix): Matrix => [
  a * A + b * C,
  a * B + b * D,
  c * A + d * C,
  c * B + d * D,
  e * A + f * C + E,
  e * B + f * D + F,
];

/**
 * -0.001 rounds to -0, which || 0 turns into 0.
 */
const hundredths = (mm: number) => Math.round(mm * 100) / 100 || 0;

/** Follows a page's drawing commands; texts and pictures are passed over. */
function boxesOf(commands: string, toMm: Matrix): Box[] {
  const boxes: Box[] = [];
  const outer: Matrix[] = [];
  let matrix = toMm;
  let xs: number[] = [];
  let ys: number[] = [];
  const pass = (x: number, y: number) => {
    const [, , , , pageX, pageY] = combine([1, 0, 0, 1, x, y], matrix);
    xs.push(pageX);
    ys.push(pageY);
  };
  const end = () => {
    xs = [];
    ys = [];
  };
  const draw = () => {
    boxes.push([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(hundredths) as Box);
    end();
  };
  const follow: Record<string, (...values: number[]) => void> = {
    q: () => outer.push(matrix),
    Q: () => {
      matrix = outer.pop()!;
    },
    cm: (...values) => {
      matrix = combine(values as Matrix, matrix);
    },
    m: (x, y) => pass(x!, y!),
    l: (x, y) => pass(x!, y!),
    // Of a curve only the end point enters the box.
    c: (_x1, _y1, _x2, _y2, x, y) => pass(x!, y!),
    re(x, y, width, height) {
      pass(x!, y!);
      pass(x! + width!, y! + height!);
    },
    S: draw,
    f: draw,
    n: end,
  };
  let operands: number[] = [];
  for (const word of commands.trim().split(/\s+/)) {
    if (Number.isFinite(Number(word))) {
      operands.push(Number(word));
    } else {
      // Unknown operators do nothing, but their operands must still go, or the next command would
      // get them.
      follow[word]?.(...operands);
      operands = [];
    }
  }
  return boxes;
}

/** Reads back what Chromium drew into a PDF file, so that it can be measured. */
export function readPdfPages(pdf: Uint8Array): PdfPage[] {
  // latin1 makes one character of each byte, so packed data survives the way back into a buffer.
  const text = Buffer.from(pdf).toString('latin1');
  const commandsOf = (id: string) => {
    // The line break in front keeps object 1 from being found inside the header of object 11.
    const start = text.indexOf('stream\n', text.indexOf(`\n${id} 0 obj\n`)) + 'stream\n'.length;
    return inflateSync(Buffer.from(text.slice(start, text.indexOf('endstream', start)), 'latin1'));
  };
  const pages = text.matchAll(/\/Type \/Page\b.*?\/MediaBox \[(.*?)\].*?\/Contents (\d+) 0 R/gs);
  return Array.from(pages, ([, mediaBox, contents]) => {
    const [left, bottom, right, top] = mediaBox!.split(' ').map(Number) as Box;
    // PDF counts y upwards: with top at 720, y = 648 lands 72 points, or 25.4 mm, below the top
    // edge.
    const toMm: Matrix = [MM_PER_POINT, 0, 0, -MM_PER_POINT, -left * MM_PER_POINT, top * MM_PER_POINT];
    return {
      widthPt: right - left,
      heightPt: top - bottom,
      boxes: boxesOf(commandsOf(contents!).toString('latin1'), toMm),
    };
  });
}
