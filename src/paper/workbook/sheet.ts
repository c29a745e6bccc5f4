import { element } from '../markup';
import { type CellKind, decimalsStyle, styleNumbers, type WorkbookLook } from './look';
import { RELATIONSHIPS, SPREADSHEET } from './part';
import { xmlPart, xmlText } from './xml';

/** A measured number, which is shown with all the decimals that it was written with. */
export interface WrittenNumber {
  value: number;
  decimals: number;
}

/** An absent value and the empty text leave their cell empty. */
export type CellValue = string | number | boolean | null | undefined | WrittenNumber;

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
      const { number, decimals } = numberIn(value);
      if (number !== null) return `<c s="${decimalsStyle(decimals)}"><v>${number}</v></c>`;
      const text = cellText(String(value ?? ''));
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
      cellXml(values[column], `${letter}${row}`, styles[kindOf(row, column)], styles.number),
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

/** What of a cell can be calculated with. */
function numberIn(cell: CellValue): { number: number | null; decimals?: number } {
  const { value, decimals } = typeof cell === 'object' && cell ? cell : { value: cell, decimals: undefined };
  return typeof value === 'number' && Number.isFinite(value) ? { number: value, decimals } : { number: null };
}

function cellXml(value: CellValue, place: string, style: number, numberStyle: number): string {
  const { number } = numberIn(value);
  if (number !== null) return `<c r="${place}" s="${numberStyle}"><v>${number}</v></c>`;
  if (typeof value === 'boolean') return `<c r="${place}" s="${style}" t="b"><v>${Number(value)}</v></c>`;
  if (typeof value !== 'string' || value === '') return `<c r="${place}" s="${style}"/>`;
  const text = cellText(value);
  return `<c r="${place}" s="${style}" t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`;
}
