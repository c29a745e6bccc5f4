/*
 * Lays out the per-round tables of a batch report, one for each worksheet page that has something
 * written on it, followed by a legend. Heights are reckoned here together with the markup, since
 * the page flow decides by them where a table breaks. Control runs from roundsParts through
 * printedRow to roundCell, which picks a value, its mark and its remarks. What doesn't fit a cell
 * is handed to the LongTexts that the caller passes in and that all the tables share.
 */
import { element, escapeHtml } from '../../paper/markup';
import { block, type Part } from '../../paper/page-flow';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import type { ReloadRecordBatch, ReloadRoundRow } from '../batch/batch-types';
import { isCounted, isRead, type ReloadCell, type ReloadReview, writtenDecimals } from '../batch/cell';
import { otherNumberOnSheet, roundNumber } from '../editor/inputs';
import { readNumberOrNull } from '../reading';
import type { ReloadWorksheetField } from '../worksheet/fields';
import type { LongTexts } from './long-texts';
import { BODY_MM, GAP_MM, LINE_HEIGHT, TEXT_PT, titledPart } from './report-style';
import { isDoubtful, proposedText, shownValue } from './report-texts';

/** The heading of a field's column. */
const fieldHeading = ({ label, unit }: ReloadWorksheetField): string =>
  element('th', {}, escapeHtml(label), unit ? element('small', {}, escapeHtml(`(${unit})`)) : '');

/** Bold letters are wider. */
const headingMm = ({ label, unit }: ReloadWorksheetField, widthMm: number): number =>
  ROW_PADDING_MM +
  heightMm(label.toUpperCase(), widthMm, TEXT_PT) +
  (unit ? heightMm(`(${unit})`, widthMm, 6) : 0);

/**
 * Serves for a whole row and for a single cell. A cell's height is without the row's padding,
 * which printedRow adds once.
 */
interface PrintedRow {
  html: string;
  heightMm: number;
}

const ORDER =
  'Rows are kept in their original worksheet order. Printed values show the retained proposal; * means review required.';
const LEGEND =
  '<p class="legend"><b>Review legend:</b> * unreviewed import; percentage low confidence; <span class="rejected">rejected</span> retained for audit but excluded from aggregate statistics. Numeric statistics are calculated from reviewed final values only.</p>';

/** The rounds and measurements that anything was recorded of, with what a reviewer has to know of each value. */
export function roundsParts(batch: ReloadRecordBatch, long: LongTexts): Part[] {
  const cellsOfAll = batch.pages.flatMap(({ rows }) => rows.flatMap(({ cells }) => cells)).filter(isRead);
  // A field gets a column if at least one read cell on any page belongs to it. The columns are
  // chosen for the whole batch, so the tables of all pages have the same ones.
  const fields = batch.template.fields.filter(({ key }) => cellsOfAll.some((cell) => cell.fieldKey === key));
  const headings = element('tr', {}, '<th class="round">Round</th>', ...fields.map(fieldHeading));
  // Six fields share 267 mm, which is 44.5 mm each and 42.2 mm without padding. Without any field
  // the division gives Infinity, but then no heading or cell is measured with it.
  const columnMm = COLUMNS_MM / fields.length - PADDING_MM;
  // The highest heading decides, and the "Round" heading needs at least one line.
  const headerMm = Math.max(ROW_PADDING_MM + lineMm, ...fields.map((field) => headingMm(field, columnMm)));
  const tables = batch.pages.flatMap((page) => {
    const rows = page.rows.filter(isWrittenOn).map((row) => printedRow(fields, row, long));
    // A page without a written row gives no table and no title, rather than an empty table.
    if (rows.length === 0) return [];
    const { pageIndex, handwrittenPageNumber } = page;
    const written = otherNumberOnSheet(pageIndex, handwrittenPageNumber);
    const onSheet = written && ` (ON THE SHEET: ${written})`;
    const table: Part<PrintedRow> = {
      items: rows,
      // The row height was reckoned with the markup, so breaking the table over pages measures
      // nothing again.
      heightMm: ({ heightMm }) => heightMm,
      aroundMm: headerMm,
      // Called with the rows that go on one page, so the headings are repeated wherever the table
      // goes on.
      html: (shown) => element('table', { class: 'rounds' }, headings, ...shown.map(({ html }) => html)),
    };
    return [titledPart(`PER-ROUND RECORD - WORKSHEET ${pageIndex}${onSheet}`, table)];
  });
  // The legend explains marks in the tables, so without tables it is left out as well. Its height
  // is two paragraphs, each of one line below a gap of 3 mm.
  return tables.length > 0
    ? [...tables, block(element('p', { class: 'legend' }, ORDER) + LEGEND, 2 * (GAP_MM + lineMm))]
    : [];
}

/**
 * A row on which just the round's number was written by hand is printed, too; blanks alone don't
 * count as a number.
 */
const isWrittenOn = ({ cells, handwrittenRoundNumber }: ReloadRoundRow): boolean =>
  cells.some(isRead) || Boolean(handwrittenRoundNumber?.trim());

/** What a row has room for, and the columns beside the round's. */
const ROW_MM = 9.4;
/**
 * 14 mm are the width that the style sheet gives the round column; both have to change together.
 */
const COLUMNS_MM = BODY_MM.widthMm - 14;
const PADDING_MM = 2.3;
/** Above and below what stands in a row, with its border. */
const ROW_PADDING_MM = 1.7;

const heightMm = (text: string, widthMm: number, sizePt: number): number =>
  linesHeightMm(lineCount(text, widthMm, { sizePt }), sizePt, LINE_HEIGHT);

/**
 * Reckoned while the module loads, so it has to stay below heightMm, a const that can't be called
 * before its own line.
 */
const lineMm = heightMm('', 0, TEXT_PT);

function printedRow(
  fields: readonly ReloadWorksheetField[],
  row: ReloadRoundRow,
  long: LongTexts,
): PrintedRow {
  const label = String(roundNumber(row));
  const written = otherNumberOnSheet(roundNumber(row), row.handwrittenRoundNumber);
  const onSheet = written && element('small', {}, escapeHtml(`sheet: ${written}`));
  const cells = fields.map((field) => roundCell(field, row, label, fields.length, long));
  const html = element('td', { class: 'round' }, label, onSheet);
  // The tallest cell makes the row. A number that stands differently on the sheet is printed small
  // below the label, and then the row gets the full 9.4 mm, or 11.1 mm with padding, however short
  // its values are.
  return {
    html: element('tr', {}, html, ...cells.map((cell) => cell.html)),
    heightMm: ROW_PADDING_MM + Math.max(written ? ROW_MM : 0, ...cells.map((cell) => cell.heightMm)),
  };
}

function roundCell(
  { key, label }: ReloadWorksheetField,
  { cells }: ReloadRoundRow,
  round: string,
  columns: number,
  long: LongTexts,
): PrintedRow {
  const cell = cells.find(({ fieldKey }) => fieldKey === key);
  // A field without a read cell still needs its td, or the values after it would slip one column
  // to the left.
  if (!cell || !isRead(cell)) return { html: '<td class="none">-</td>', heightMm: lineMm };

  const value = shownValue(cell);
  const remarks = remarksOn(cell);
  const widthMm = COLUMNS_MM / columns - PADDING_MM;
  // Value and mark are measured as one text at 7 pt, and the remarks below them at 6 pt, one under
  // the other.
  const neededMm = remarks.reduce(
    (sum, remark) => sum + heightMm(remark, widthMm, 6),
    heightMm(`${value} ${markOn(cell)}`, widthMm, TEXT_PT),
  );
  // Value and remarks stay together: if they need more than 9.4 mm, they go to long.fit as one
  // text, with the place "Round 3, COAL" to find it by, and the remarks aren't printed a second
  // time below. The mark stays in the cell either way.
  const fits = neededMm <= ROW_MM;
  const place = `Round ${round}, ${label}`;
  const shown = fits ? value : long.fit([value, ...remarks].join('\n'), { widthMm, lines: 2 }, place);
  const html = element(
    'td',
    {},
    element('span', { class: look(cell) }, escapeHtml(shown)),
    element('sup', {}, markOn(cell)),
    ...(fits ? remarks : []).map((remark) => element('small', {}, escapeHtml(remark))),
  );
  // A text that was too long is printed in the lines that long.fit was given, so its full height
  // must not count here.
  return { html, heightMm: Math.min(neededMm, ROW_MM) };
}

/** What somebody has put right mustn't pass for the value. */
function sourceName(review: ReloadReview, isSame: boolean): string {
  if (review === 'manual') return 'Typed text';
  // A correction that reads as the same number as the proposal misread nothing, and its source is
  // named as plain OCR.
  return review === 'corrected' && !isSame ? 'Corrected. Misread as' : 'OCR';
}

/** What was read or typed, where it isn't the value itself, and the warnings that nobody has settled. */
function remarksOn(cell: ReloadCell): string[] {
  const { raw, proposed, review, warnings } = cell;
  const source = raw?.trim();
  const value = proposedText(proposed);
  // The source is left out where it equals the printed value, or where shownValue prints the
  // number with its written decimals, as the remark would only say the same again.
  const isToldByValue = source === value || writtenDecimals(cell) !== null;
  // A counted cell has been dealt with and its warnings are dropped, but not where the value was
  // typed by hand.
  const isSettled = isCounted(cell) && review !== 'manual';
  // If 712 was read, the proposal was corrected to 71.2 and no written decimals are known, this
  // gives "Corrected. Misread as: 712". An empty source or value gives no such remark.
  return [
    source && value && !isToldByValue
      ? `${sourceName(review, readNumberOrNull(source) === proposed)}: ${source}`
      : '',
    warnings.length > 0 && !isSettled ? `Warning: ${warnings.join(' ')}` : '',
  ].filter(Boolean);
}

/**
 * These are class names of the report's style sheet. An unreviewed cell may get two of them,
 * "unreviewed doubtful"; a rejected one can't be doubtful.
 */
const look = (cell: ReloadCell): string =>
  [
    cell.review === 'unreviewed' || cell.review === 'rejected' ? cell.review : '',
    isDoubtful(cell) && 'doubtful',
  ]
    .filter(Boolean)
    .join(' ');

function markOn(cell: ReloadCell): string {
  const { review, confidence } = cell;
  // An unreviewed reading with a confidence of 0.62 that counts as low gets "* 62%". The
  // percentage comes only with the star, since isDoubtful asks for an unreviewed cell, and the !
  // relies on such a cell having a confidence.
  return (
    (review === 'unreviewed' ? '*' : '') +
    (review === 'rejected' ? ' rejected' : '') +
    (isDoubtful(cell) ? ` ${Math.round(confidence! * 100)}%` : '')
  );
}
