import { element, escapeHtml } from './markup';
import { MOST_LINES, type Part, piecesSideBySide } from './page-flow';
import { lineCount, linesHeightMm } from './text-lines';

const TEXT_PT = 7;
/** For digests and notes; the phone's printer enlarges anything smaller. */
const SMALL_PT = 6;
const LINE_HEIGHT = 1.2;
/** For what is read at arm's length. `wider`: heavy letters take more room than the usual ones. */
const LARGE = { sizePt: 8, lineHeight: 1.1, wider: 1.06 };
const PADDING_MM = { side: 1, above: 0.7 };
/** Browsers draw nothing thinner than their pixel. */
const BORDER_MM = 0.265;

export const printedTableStyle = (line: string, muted: string) => `
  table { width: 100%; border-collapse: collapse; table-layout: fixed; font-size: ${TEXT_PT}pt; line-height: ${LINE_HEIGHT} }
  th, td { padding: ${PADDING_MM.above}mm ${PADDING_MM.side}mm; border: ${BORDER_MM}mm solid ${line}; text-align: left; vertical-align: top; overflow-wrap: anywhere; white-space: pre-line }
  th { background: #e5edf3 }
  td.large { font-size: ${LARGE.sizePt}pt; line-height: ${LARGE.lineHeight}; font-weight: 900; color: #000 }
  td small, th small { display: block; font-size: ${SMALL_PT}pt; font-weight: normal; color: ${muted} }
  .code { font-family: Consolas, monospace; font-size: ${SMALL_PT}pt }`;

export interface PrintedCell {
  text: string | number;
  /** Bold, behind the text. */
  mark?: string;
  /** Below the text, on lines of its own. */
  note?: string;
  isCode?: boolean;
  isLarge?: boolean;
}

export interface PrintedColumn<Row> {
  header: string;
  headerNote?: string;
  /** Its part of the table's width, next to those of the others. */
  share: number;
  cell(row: Row): string | number | PrintedCell;
}

const asCell = (value: string | number | PrintedCell): PrintedCell =>
  typeof value === 'object' ? value : { text: value };

const noteHtml = (note?: string): string => (note ? element('small', {}, escapeHtml(note)) : '');

/** `none` stands across the whole table when there are no rows. */
function printedTable<Row>(
  columns: readonly PrintedColumn<Row>[],
  rows: readonly Row[],
  none: string,
): string {
  const total = columns.reduce((sum, { share }) => sum + share, 0);
  const widths = columns.map(({ share }) => `<col style="width:${((share / total) * 100).toFixed(2)}%">`);
  const headers = columns.map(({ header, headerNote }) =>
    element('th', {}, escapeHtml(header), noteHtml(headerNote)),
  );
  const body = rows.map((row) => {
    const cells = columns.map((column) => {
      const { text, mark, note, isCode, isLarge } = asCell(column.cell(row));
      const content = escapeHtml(text) + (mark ? ` <b>${escapeHtml(mark)}</b>` : '') + noteHtml(note);
      return element('td', { class: isCode ? 'code' : isLarge ? 'large' : undefined }, content);
    });
    return element('tr', {}, ...cells);
  });
  const empty = element('tr', {}, element('td', { colspan: columns.length }, escapeHtml(none)));
  return element(
    'table',
    {},
    element('colgroup', {}, ...widths),
    element('tr', {}, ...headers),
    ...(body.length > 0 ? body : [empty]),
  );
}

/** How high each row of such a table will be at most, and its header. */
function tableHeights<Row>(columns: readonly PrintedColumn<Row>[], tableWidthMm: number) {
  const total = columns.reduce((sum, { share }) => sum + share, 0);
  const heightOf = (cells: readonly PrintedCell[]): number => {
    const heightsMm = cells.map(({ text, mark = '', note = '', isCode, isLarge }, i) => {
      const widthMm = (columns[i]!.share / total) * tableWidthMm - 2 * PADDING_MM.side - BORDER_MM;
      const linesMm = (content: string, sizePt: number) =>
        linesHeightMm(lineCount(content, widthMm, { sizePt, isCode }), sizePt, LINE_HEIGHT);
      const { sizePt, lineHeight, wider } = LARGE;
      const textMm = isLarge
        ? linesHeightMm(lineCount(`${text} ${mark}`, widthMm / wider, { sizePt }), sizePt, lineHeight)
        : linesMm(`${text} ${mark}`, isCode ? SMALL_PT : TEXT_PT);
      return textMm + (note ? linesMm(note, SMALL_PT) : 0);
    });
    return Math.max(...heightsMm) + 2 * PADDING_MM.above + BORDER_MM;
  };
  return {
    headerMm: heightOf(
      columns.map(({ header, headerNote }) => ({ text: header.toUpperCase(), note: headerNote })),
    ),
    rowMm: (row: Row) => heightOf(columns.map((column) => asCell(column.cell(row)))),
  };
}

interface TableLook {
  widthMm: number;
  /** Stands across the table when there are no rows. */
  none: string;
  /** No page has more. */
  mostRows?: number;
}

const NO_ROW_MM = 5;
const NO_ROW = Symbol('no row');

/** A table that goes on on the next page, below its header once more. */
export function tablePart<Row>(
  columns: readonly PrintedColumn<Row>[],
  rows: readonly Row[],
  { widthMm, none, mostRows }: TableLook,
): Part<Row | typeof NO_ROW> {
  const { headerMm, rowMm } = tableHeights(columns, widthMm);
  return {
    items: rows.length > 0 ? rows : [NO_ROW],
    heightMm: (row) => (row === NO_ROW ? NO_ROW_MM : rowMm(row)),
    aroundMm: headerMm,
    mostItems: mostRows,
    html: (shown) =>
      printedTable(
        columns,
        shown.filter((row) => row !== NO_ROW),
        none,
      ),
  };
}

export interface TextColumn<Row> {
  header: string;
  /** Its part of the width, next to those of the others; 1 unless told otherwise. */
  share?: number;
  isLarge?: boolean;
  text(row: Row): string | number;
}

/** The widest letters, in the size that tables are printed in. */
const WIDEST_LETTER_MM = 2.6;
const CELL_PADDING_MM = 2.5;

/** A table whose texts may be longer than a page. */
export function longTextTablePart<Row>(
  columns: readonly TextColumn<Row>[],
  rows: readonly Row[],
  look: TableLook,
) {
  const total = columns.reduce((sum, { share = 1 }) => sum + share, 0);
  const lettersOf = (column: number): number => {
    const cellMm = ((columns[column]!.share ?? 1) / total) * look.widthMm - CELL_PADDING_MM;
    return MOST_LINES * Math.floor(cellMm / WIDEST_LETTER_MM);
  };
  const texts = rows.flatMap((row) =>
    piecesSideBySide(
      columns.map(({ text }) => String(text(row))),
      lettersOf,
    ),
  );
  const printed = columns.map(
    ({ header, share = 1, isLarge }, i): PrintedColumn<readonly string[]> => ({
      header,
      share,
      cell: (row) => ({ text: row[i]!, isLarge }),
    }),
  );
  return tablePart(printed, texts, look);
}
