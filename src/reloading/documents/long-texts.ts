import { flowing } from '../../paper/page-flow';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import { LINE_HEIGHT, TEXT_PT } from './report-style';

interface Room {
  widthMm: number;
  lines: number;
}

const LONGEST_PIECE = /.{1,1000}(?:\s|$)|.{1,1000}/g;

/**
 * Collects what is too long for its place on a page of fixed size. The place shows the beginning and a number, and the
 * whole text follows under that number on further pages: a printed record loses nothing.
 */
export function longTexts() {
  const collected: string[] = [];
  return {
    fit(text: string, { widthMm, lines }: Room, place: string): string {
      const fits = (shown: string) => lineCount(shown, widthMm, { sizePt: TEXT_PT }) <= lines;
      if (fits(text)) return text;
      const reference = ` … [${collected.push(`${place}\n${text}\n`)}]`;
      let shown = text.slice(0, 1000);
      while (shown && !fits(shown + reference)) shown = shown.slice(0, Math.floor(shown.length * 0.95));
      return shown.trimEnd() + reference;
    },

    /** The collected texts, numbered and divided among pages. */
    pages(room: { widthMm: number; heightMm: number }): string[] {
      const pieces = collected.flatMap((text, i) =>
        `[${i + 1}] ${text}`.split('\n').flatMap((line) => line.match(LONGEST_PIECE) ?? ['']),
      );
      if (pieces.length === 0) return [];
      const part = {
        items: pieces,
        heightMm: (piece: string) =>
          linesHeightMm(lineCount(piece, room.widthMm, { sizePt: TEXT_PT }), TEXT_PT, LINE_HEIGHT),
        aroundMm: 0,
        html: (shown: readonly string[]) => shown.join('\n').trimEnd(),
      };
      return flowing([part], room.heightMm);
    },
  };
}

export type LongTexts = ReturnType<typeof longTexts>;
