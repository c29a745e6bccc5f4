import { MM_PER_INCH } from '../shared/units';

export const MM_PER_POINT = MM_PER_INCH / 72;

/** Other typefaces than the usual one are a little wider. */
const MARGIN = 1.08;

/** The width of a letter as a part of the type size; generous, so that a text never takes more room than it was given. */
function letterWidth(letter: string): number {
  if (/[ijl.,:;'|!]/.test(letter)) return 0.25;
  if (/[\s()[\]/frtI-]/.test(letter)) return 0.34;
  if (/[mwMW%@—…]/.test(letter)) return 0.95;
  if (/[A-Z]/.test(letter)) return 0.73;
  return letter > '\u2e7f' ? 1 : 0.56;
}

const CODE_WIDTH = 0.61;

export interface Lettering {
  sizePt: number;
  /** All letters are equally wide. */
  isCode?: boolean;
}

/** As a part of the type size. */
function widthOf(text: string, isCode = false): number {
  if (isCode) return text.length * CODE_WIDTH;
  let width = 0;
  for (const letter of text) width += letterWidth(letter);
  return width;
}

/** The most room that a text takes on one line. */
export const lineWidthMm = (text: string, { sizePt, isCode }: Lettering): number =>
  widthOf(text, isCode) * sizePt * MM_PER_POINT * MARGIN;

/** How many lines a text takes in a column; what is longer than a line is broken anywhere. */
export function lineCount(text: string, widthMm: number, { sizePt, isCode }: Lettering): number {
  const room = widthMm / (sizePt * MM_PER_POINT * MARGIN);
  let lines = 0;
  for (const paragraph of text.split('\n')) {
    lines += 1;
    let used = 0;
    for (const [, word = '', blank = ''] of paragraph.matchAll(/(\S+)(\s*)/g)) {
      const width = widthOf(word, isCode);
      if (used > 0 && used + width > room) {
        lines += 1;
        used = 0;
      }
      const furtherLines = Math.max(0, Math.ceil(width / room) - 1);
      lines += furtherLines;
      // A blank at the end of a line takes no room.
      used += width - furtherLines * room + widthOf(blank, isCode);
    }
  }
  return lines;
}

export const linesHeightMm = (lines: number, sizePt: number, lineHeight: number): number =>
  lines * sizePt * lineHeight * MM_PER_POINT;
