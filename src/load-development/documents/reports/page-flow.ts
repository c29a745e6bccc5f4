import { type PrintedColumn, printedTable, tableHeights } from '../../../paper/printed-table';

/** Content that goes on on the next page where it must, but never inside an item. */
export interface Part<Item = unknown> {
  items: readonly Item[];
  heightMm(item: Item): number;
  /** Of what stands around the items on each page that has some: a heading, or a table's header. */
  aroundMm: number;
  html(items: readonly Item[]): string;
}

/** The bodies of as many pages as the parts take, one below the other; there is always one. */
export function flowing(parts: readonly Part[], roomMm: number): string[] {
  const pages = [''];
  let leftMm = roomMm;
  for (const { items, heightMm, aroundMm, html } of parts) {
    let onPage: unknown[] = [];
    const place = () => {
      if (onPage.length > 0) pages[pages.length - 1] += html(onPage);
      onPage = [];
    };
    for (const item of items) {
      const neededMm = heightMm(item) + (onPage.length > 0 ? 0 : aroundMm);
      const isBlank = onPage.length === 0 && pages.at(-1) === '';
      if (neededMm > leftMm && !isBlank) {
        place();
        pages.push('');
        leftMm = roomMm - aroundMm - heightMm(item);
      } else {
        leftMm -= neededMm;
      }
      onPage.push(item);
    }
    place();
  }
  return pages;
}

/** What is never divided. */
export const block = (html: string, heightMm: number): Part<string> => ({
  items: [html],
  heightMm: () => heightMm,
  aroundMm: 0,
  html: ([only = '']) => only,
});

/** No piece of a text has more; so many fit on any page. */
const MOST_LINES = 40;

/** So many letters fit on any page. */
const MOST_LETTERS = 2500;

/** A text in pieces that each fit on a page: so many letters, of which a line break takes those of a line. */
export function pieces(text: string, letters = MOST_LETTERS): string[] {
  const found = [''];
  let room = letters;
  for (const letter of text) {
    const taken = letter === '\n' ? letters / MOST_LINES : 1;
    if (taken > room) {
      found.push('');
      room = letters;
    }
    found[found.length - 1] += letter;
    room -= taken;
  }
  return found;
}

/** Texts that stand side by side; where one is too long, all go on below. */
export function piecesSideBySide(texts: readonly string[], letters: (column: number) => number): string[][] {
  const columns = texts.map((text, i) => pieces(text, letters(i)));
  const rowCount = Math.max(...columns.map(({ length }) => length));
  return Array.from({ length: rowCount }, (_, row) => columns.map((column) => column[row] ?? ''));
}

export interface TextColumn<Row> {
  header: string;
  /** Its part of the width, next to those of the others; 1 unless told otherwise. */
  share?: number;
  text(row: Row): string | number;
}

interface TableLook {
  widthMm: number;
  /** Stands across the table when there are no rows. */
  none: string;
}

/** The widest letters, in the size that tables are printed in. */
const WIDEST_LETTER_MM = 2.6;
const CELL_PADDING_MM = 2.5;
const NO_ROW_MM = 5;

export function tablePart<Row>(
  columns: readonly TextColumn<Row>[],
  rows: readonly Row[],
  { widthMm, none }: TableLook,
): Part<readonly string[]> {
  const total = columns.reduce((sum, { share = 1 }) => sum + share, 0);
  const lettersOf = (column: number): number => {
    const cellMm = ((columns[column]!.share ?? 1) / total) * widthMm - CELL_PADDING_MM;
    return MOST_LINES * Math.floor(cellMm / WIDEST_LETTER_MM);
  };
  const printed = columns.map(
    ({ header, share = 1 }, i): PrintedColumn<readonly string[]> => ({
      header,
      share,
      cell: (texts) => texts[i]!,
    }),
  );
  const { headerMm, rowMm } = tableHeights(printed, widthMm);
  const texts = rows.flatMap((row) =>
    piecesSideBySide(
      columns.map(({ text }) => String(text(row))),
      lettersOf,
    ),
  );
  const noRow: readonly string[] = [];
  return {
    items: texts.length > 0 ? texts : [noRow],
    heightMm: (row) => (row === noRow ? NO_ROW_MM : rowMm(row)),
    aroundMm: headerMm,
    html: (shown) =>
      printedTable(
        printed,
        shown.filter((row) => row !== noRow),
        none,
      ),
  };
}
