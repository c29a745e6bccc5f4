import { element, escapeHtml } from '../../paper/markup';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { isCounted, isRead, type ReloadCell, type ReloadReview, writtenDecimals } from '../batch/cell';
import { otherNumberOnSheet, roundNumber } from '../editor/inputs';
import { readNumberOrNull } from '../reading';
import type { ReloadWorksheetField } from '../worksheet/fields';
import type { LongTexts } from './long-texts';
import { isDoubtful, proposedText, shownValue } from './report-texts';

/** The heading of a field's column. */
export const fieldHeading = ({ label, unit }: ReloadWorksheetField): string =>
  element('th', {}, escapeHtml(label), unit ? element('small', {}, escapeHtml(`(${unit})`)) : '');

/** The rounds of one worksheet page, with what a reviewer has to know of each value. */
export function roundsTable(batch: ReloadRecordBatch, page: ReloadWorksheetPage, long: LongTexts): string {
  const { fields } = batch.template;
  const headings = element('tr', {}, '<th class="round">Round</th>', ...fields.map(fieldHeading));
  const rows = page.rows.map((row) => {
    const label = String(roundNumber(row));
    const written = otherNumberOnSheet(roundNumber(row), row.handwrittenRoundNumber);
    const onSheet = written && element('small', {}, escapeHtml(`sheet: ${written}`));
    const cells = fields.map((field) => roundCell(field, row, label, fields.length, long));
    return element('tr', {}, element('td', { class: 'round' }, label, onSheet), ...cells);
  });
  const none = `<tr><td colspan="${fields.length + 1}">No individual-round rows in this batch.</td></tr>`;
  return (
    '<p class="order">Rows are kept in their original worksheet order. Printed values show the retained proposal; * means review required.</p>' +
    element('table', { class: 'rounds' }, headings, ...(rows.length > 0 ? rows : [none])) +
    '<p class="legend"><b>Review legend:</b> * unreviewed import; percentage low confidence; <span class="rejected">rejected</span> retained for audit but excluded from aggregate statistics. Numeric statistics are calculated from reviewed final values only.</p>'
  );
}

/** What a row has room for, and the columns beside the round's. */
const ROW_MM = 9.4;
const COLUMNS_MM = 267;
const PADDING_MM = 2.3;

const heightMm = (text: string, widthMm: number, sizePt: number): number =>
  linesHeightMm(lineCount(text, widthMm, { sizePt }), sizePt, 1.15);

function roundCell(
  { key, label }: ReloadWorksheetField,
  { cells }: ReloadRoundRow,
  round: string,
  columns: number,
  long: LongTexts,
): string {
  const cell = cells.find(({ fieldKey }) => fieldKey === key);
  if (!cell || !isRead(cell)) return '<td class="none">-</td>';

  const value = shownValue(cell);
  const remarks = remarksOn(cell);
  const widthMm = COLUMNS_MM / columns - PADDING_MM;
  const neededMm = remarks.reduce(
    (sum, remark) => sum + heightMm(remark, widthMm, 6),
    heightMm(`${value} ${markOn(cell)}`, widthMm, 7),
  );
  const fits = neededMm <= ROW_MM;
  const place = `Round ${round}, ${label}`;
  const shown = fits ? value : long.fit([value, ...remarks].join('\n'), { widthMm, lines: 2 }, place);
  return element(
    'td',
    {},
    element('span', { class: look(cell) }, escapeHtml(shown)),
    element('sup', {}, markOn(cell)),
    ...(fits ? remarks : []).map((remark) => element('small', {}, escapeHtml(remark))),
  );
}

/** What somebody has put right mustn't pass for the value. */
function sourceName(review: ReloadReview, isSame: boolean): string {
  if (review === 'manual') return 'Typed text';
  return review === 'corrected' && !isSame ? 'Corrected. Misread as' : 'OCR';
}

/** What was read or typed, where it isn't the value itself, and the warnings that nobody has settled. */
function remarksOn(cell: ReloadCell): string[] {
  const { raw, proposed, review, warnings } = cell;
  const source = raw?.trim();
  const value = proposedText(proposed);
  const isToldByValue = source === value || writtenDecimals(cell) !== null;
  const isSettled = isCounted(cell) && review !== 'manual';
  return [
    source && value && !isToldByValue
      ? `${sourceName(review, readNumberOrNull(source) === proposed)}: ${source}`
      : '',
    warnings.length > 0 && !isSettled ? `Warning: ${warnings.join(' ')}` : '',
  ].filter(Boolean);
}

const look = (cell: ReloadCell): string =>
  [
    cell.review === 'unreviewed' || cell.review === 'rejected' ? cell.review : '',
    isDoubtful(cell) && 'doubtful',
  ]
    .filter(Boolean)
    .join(' ');

function markOn(cell: ReloadCell): string {
  const { review, confidence } = cell;
  return (
    (review === 'unreviewed' ? '*' : '') +
    (review === 'rejected' ? ' rejected' : '') +
    (isDoubtful(cell) ? ` ${Math.round(confidence! * 100)}%` : '')
  );
}
