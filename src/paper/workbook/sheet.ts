import { element } from '../markup';
import { dayNumber } from './day-number';
import { type CellKind, type DateKind, plainStyle, styleNumbers, type WorkbookLook } from './look';
import { RELATIONSHIPS, SPREADSHEET } from './part';
import { xmlPart, xmlText } from './xml';

/** A measured number, which is shown with all the decimals that it was written with. */
export interface WrittenNumber {
  value: number;
  decimals: number;
}

/** A stored time, which becomes a date to be calculated with. What is no time stays a text. */
export interface WrittenTime {
  time: string | null | undefined;
}

type PlainValue = string | number | boolean | null | undefined;

/** An absent value and the empty text leave their cell empty. */
export type CellValue = PlainValue | WrittenNumber | WrittenTime;

type Row = readonly CellValue[];

/** Rows are counted from 1, as the spreadsheet shows them. */
export interface WorkbookSheet {
  name: string;
  rows: readonly Row[];
  /** In characters, from column A. */
  widths?: readonly number[];
  /** How many rows at the top are titles. */
  titleRows?: number;
  headerRows?: readonly number[];
  /** How many rows stay in view. */
  freezeRows?: number;
  autoFilterRow?: number;
  /** Column A names what column B says. */
  hasLabels?: boolean;
  chart?: SheetChart;
}

/** A chart over the sheet, with its top left corner in this cell (from 0). */
export interface SheetChart {
  anchorColumn: number;
  anchorRow: number;
  xml: string;
}

const LONGEST_TEXT = 32_767;
const CUT_MARK = '… [truncated at XLSX cell limit]';
/** Leaves room for the mark, whatever its length will be. */
const KEPT_OF_LONG_TEXT = 32_715;

function cellText(text: string): string {
  if (text.length <= LONGEST_TEXT) return xmlText(text);
  return xmlText(text.slice(0, KEPT_OF_LONG_TEXT) + CUT_MARK);
}

/** A to Z, then AA. */
export function columnLetters(column: number): string {
  let letters = '';
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  }
  return letters;
}

const lengthOf = (rows: WorkbookSheet['rows']): number =>
  rows.reduce((longest, { length }) => Math.max(longest, length), 1);

/** One worksheet. Without a look nothing but the texts and the numbers is written. */
export function worksheetXml(sheet: WorkbookSheet, look?: WorkbookLook): Generator<string> {
  return look ? styledWorksheet(sheet, look) : plainWorksheet(sheet);
}

const NO_ROWS = '<sheetData></sheetData>';
const ROWS_A_PIECE = 20;

export const pieceCountOf = ({ rows }: WorkbookSheet): number => 2 + Math.ceil(rows.length / ROWS_A_PIECE);

/** The sheet with its rows, in pieces. */
function* withRows(
  emptySheet: string,
  rows: readonly Row[],
  rowXml: (values: Row, row: number) => string,
): Generator<string> {
  const [before, after] = emptySheet.split(NO_ROWS);
  yield `${before}<sheetData>`;
  for (let at = 0; at < rows.length; at += ROWS_A_PIECE) {
    const piece = rows.slice(at, at + ROWS_A_PIECE);
    yield piece.map((values, i) => rowXml(values, at + i + 1)).join('');
  }
  yield `</sheetData>${after}`;
}

function plainWorksheet({ rows }: WorkbookSheet): Generator<string> {
  const rowXml = (values: Row, row: number): string => {
    const cells = values.map((value) => {
      const { content, format } = contentOf(value);
      if (isNumber(content)) return `<c s="${plainStyle(format)}"><v>${numberText(content, format)}</v></c>`;
      const text = cellText(String(content ?? ''));
      return text ? `<c t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>` : '<c/>';
    });
    return `<row r="${row}">${cells.join('')}</row>`;
  };
  const emptySheet = xmlPart(
    element(
      'worksheet',
      { xmlns: SPREADSHEET },
      '<sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/>',
      columns(lengthOf(rows), [], 18),
      NO_ROWS,
    ),
  );
  return withRows(emptySheet, rows, rowXml);
}

const columns = (count: number, widths: readonly number[], otherwise: number): string =>
  element(
    'cols',
    {},
    ...Array.from(
      { length: count },
      (_, i) => `<col min="${i + 1}" max="${i + 1}" width="${widths[i] || otherwise}" customWidth="1"/>`,
    ),
  );

function styledWorksheet(sheet: WorkbookSheet, look: WorkbookLook): Generator<string> {
  const { rows, widths = [], autoFilterRow, chart } = sheet;
  const columnCount = Math.max(lengthOf(rows), widths.length);
  const letters = Array.from({ length: columnCount }, (_, i) => columnLetters(i + 1));
  const { titleRows = 0, headerRows = [], freezeRows = 0, hasLabels = false } = sheet;
  const styles = styleNumbers(look);
  const kindOf = (row: number, column: number): CellKind => {
    if (row <= titleRows) return 'title';
    if (headerRows.includes(row)) return 'header';
    return hasLabels && column === 0 ? 'label' : 'body';
  };
  const heightOf = (values: Row, row: number): string => {
    if (row <= titleRows) return ` ht="${look.titleHeightPt ?? look.rowHeightPt}" customHeight="1"`;
    const lines = values.map((value, column) => lineCount(value, widths[column] || look.columnWidth));
    const heightPt = Math.min(HIGHEST_ROW_PT, Math.max(...lines) * look.font.sizePt * LINE_HEIGHT);
    return heightPt > look.rowHeightPt ? ` ht="${heightPt}"` : '';
  };
  const rowXml = (values: Row, row: number): string => {
    const cells = letters.map((letter, column) =>
      cellXml(values[column], `${letter}${row}`, styles[kindOf(row, column)], styles),
    );
    return `<row r="${row}"${heightOf(values, row)}>${cells.join('')}</row>`;
  };
  const pane = `<pane ySplit="${freezeRows}" topLeftCell="A${freezeRows + 1}" activePane="bottomLeft" state="frozen"/>`;
  const emptySheet = xmlPart(
    element(
      'worksheet',
      { xmlns: SPREADSHEET, 'xmlns:r': RELATIONSHIPS },
      element(
        'sheetViews',
        {},
        element(
          'sheetView',
          { showGridLines: look.hidesGridlines ? 0 : undefined, workbookViewId: 0 },
          freezeRows > 0 ? pane : '',
        ),
      ),
      `<sheetFormatPr defaultRowHeight="${look.rowHeightPt}"/>`,
      columns(columnCount, widths, look.columnWidth),
      NO_ROWS,
      autoFilterRow
        ? `<autoFilter ref="A${autoFilterRow}:${letters.at(-1)}${Math.max(1, rows.length)}"/>`
        : '',
      chart ? '<drawing r:id="rId1"/>' : '',
    ),
  );
  return withRows(emptySheet, rows, rowXml);
}

const HIGHEST_ROW_PT = 409;
const LINE_HEIGHT = 1.3;

/** Not every program makes room by itself for a text that wraps. */
function lineCount(value: CellValue, width: number): number {
  if (typeof value !== 'string') return 1;
  return value.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / width)), 0);
}

/** What a cell holds, and how a number in it is shown: with so many decimals, or as a date. */
function contentOf(cell: CellValue): { content: PlainValue; format?: number | DateKind } {
  if (typeof cell !== 'object' || !cell) return { content: cell };
  if ('value' in cell) return { content: cell.value, format: cell.decimals };
  const day = dayNumber(cell.time ?? '');
  return day ? { content: day.days, format: day.isWhole ? 'date' : 'time' } : { content: cell.time };
}

/** 41.7 − 41 is 0.7, not 0.7000000000000028: spreadsheets show every digit. Of a time, the last ones make the minute. */
function numberText(number: number, format?: number | DateKind): string {
  const text = String(number);
  return text.length > 15 && typeof format !== 'string' ? String(Number(number.toPrecision(12))) : text;
}

const isNumber = (content: PlainValue): content is number =>
  typeof content === 'number' && Number.isFinite(content);

function cellXml(
  value: CellValue,
  place: string,
  style: number,
  styles: ReturnType<typeof styleNumbers>,
): string {
  const { content, format } = contentOf(value);
  if (isNumber(content)) {
    const kind = typeof format === 'string' ? format : 'number';
    return `<c r="${place}" s="${styles[kind]}"><v>${numberText(content, format)}</v></c>`;
  }
  if (typeof content === 'boolean') return `<c r="${place}" s="${style}" t="b"><v>${Number(content)}</v></c>`;
  if (typeof content !== 'string' || content === '') return `<c r="${place}" s="${style}"/>`;
  const text = cellText(content);
  return `<c r="${place}" s="${style}" t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`;
}
