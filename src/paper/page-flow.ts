/** Content that goes on on the next page where it must, but never inside an item. */
export interface Part<Item = unknown> {
  items: readonly Item[];
  heightMm(item: Item): number;
  /** Of what stands around the items on each page that has some: a heading, or a table's header. */
  aroundMm: number;
  /** No page has more of them, however low they are. */
  mostItems?: number;
  html(items: readonly Item[]): string;
}

/** What stands on every page, whatever flows between it. */
interface OnEveryPage {
  above?: readonly Part[];
  below?: readonly Part[];
}

/** How much room a part takes that isn't divided. */
export const wholeMm = ({ items, heightMm, aroundMm }: Part): number =>
  items.length > 0 ? items.reduce<number>((sum, item) => sum + heightMm(item), aroundMm) : 0;

export const heightOf = (parts: readonly Part[]): number =>
  parts.reduce((sum, part) => sum + wholeMm(part), 0);

const wholeHtml = (parts: readonly Part[]): string =>
  parts.map(({ items, html }) => (items.length > 0 ? html(items) : '')).join('');

/** The bodies of as many pages as the parts take, one below the other; there is always one. */
export function flowing(
  parts: readonly Part[],
  heightMm: number,
  { above = [], below = [] }: OnEveryPage = {},
): string[] {
  return flowed(parts, heightMm - heightOf([...above, ...below])).map(
    (body) => wholeHtml(above) + body + wholeHtml(below),
  );
}

function flowed(parts: readonly Part[], roomMm: number): string[] {
  const pages = [''];
  let leftMm = roomMm;
  for (const { items, heightMm, aroundMm, mostItems = Number.POSITIVE_INFINITY, html } of parts) {
    let onPage: unknown[] = [];
    const place = () => {
      if (onPage.length > 0) pages[pages.length - 1] += html(onPage);
      onPage = [];
    };
    for (const item of items) {
      const neededMm = heightMm(item) + (onPage.length > 0 ? 0 : aroundMm);
      const isBlank = onPage.length === 0 && pages.at(-1) === '';
      if ((neededMm > leftMm && !isBlank) || onPage.length >= mostItems) {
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

/** A part with its heading on each page that it goes on to. */
export const headed = <Item>(heading: string, headingMm: number, part: Part<Item>): Part<Item> => ({
  ...part,
  aroundMm: part.aroundMm + headingMm,
  html: (items) => heading + part.html(items),
});

/** What is never divided. */
export const block = (html: string, heightMm: number): Part<string> => ({
  items: [html],
  heightMm: () => heightMm,
  aroundMm: 0,
  html: ([only = '']) => only,
});

/** No piece of a text has more; so many fit on any page. */
export const MOST_LINES = 40;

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
