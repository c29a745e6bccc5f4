/*
 * Builds the blank worksheet that is printed, filled in by hand and photographed. A template is
 * first reduced to what print needs, then checked, and laid out as one A4 landscape page that is
 * repeated for the copies wanted. The two kinds of form share header, identity line and footer,
 * and differ by their entry in FORMS, which gives the words and the function that draws the body.
 * Template ID and revision go into one payload, which is drawn as the QR code and also printed in
 * the footer. Sizes and positions come from WORKSHEET_STYLE.
 */
import { A4_LANDSCAPE_MM } from '../../paper/a4-landscape';
import { fixedDocument, fixedPage } from '../../paper/fixed-pages';
import { element, escapeHtml } from '../../paper/markup';
import { compactTemplateQrSvg } from '../../paper/qr/qr-svg';
import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import { rectangle } from '../../paper/shapes';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE, type ReloadWorksheetTemplate } from '../worksheet/template';
import { WORKSHEET_STYLE } from './worksheet-style';

export type WorksheetFormKind = 'basic' | 'individual-rounds';

interface PrintableWorksheetColumn {
  id: string;
  label: string;
  unit?: string;
  kind: 'number' | 'text';
}

/** A form as it is printed. */
export interface PrintableReloadWorksheet {
  /**
   * With the revision this makes the payload of the code; title and columns aren't part of it.
   */
  id: string;
  revision: number;
  title: string;
  columns: readonly PrintableWorksheetColumn[];
}

export interface WorksheetFormOptions {
  /**
   * A whole number from 1 to 50; one copy if left out.
   */
  copies?: number;
}

/**
 * Taken from the template's own constant, so that the blank rows on paper are as many as the app
 * has for a page.
 */
export const INDIVIDUAL_ROUND_ROWS = RELOAD_WORKSHEET_ROWS_PER_PAGE;

const MOST_COLUMNS = 8;
const MOST_COPIES = 50;

/**
 * The field's key becomes the column's ID. An empty unit is left out altogether, so that no empty
 * brackets are printed.
 */
export const printableTemplate = ({
  id,
  revision,
  name,
  fields,
}: ReloadWorksheetTemplate): PrintableReloadWorksheet => ({
  id,
  revision,
  title: name,
  columns: fields.map(({ key, label, unit, kind }) => ({ id: key, label, kind, ...(unit && { unit }) })),
});

/**
 * Whatever isn't a basic summary is printed as a form for individual rounds.
 */
export const formKindOf = ({ layout }: ReloadWorksheetTemplate): WorksheetFormKind =>
  layout === 'basic_summary' ? 'basic' : 'individual-rounds';

/** The form as a document, in as many copies as wanted; fails with a sentence when it can't be printed. */
export function createReloadingWorksheetHtml(
  worksheet: PrintableReloadWorksheet,
  kind: WorksheetFormKind,
  { copies = 1 }: WorksheetFormOptions = {},
): string {
  const { id, revision, title, columns } = worksheet;
  // These checks come before anything is drawn, and their sentences are meant to be shown as they
  // are.
  if (columns.length === 0) throw new Error('A reloading worksheet needs at least one measurement column.');
  if (columns.length > MOST_COLUMNS) {
    throw new Error('A handwriting-friendly worksheet supports at most eight measurement columns.');
  }
  // Texts of nothing but blanks count as absent, too.
  if (columns.some((column) => !column.id.trim() || !column.label.trim())) {
    throw new Error('Every worksheet column needs a stable ID and a label.');
  }
  const payload = compactTemplatePayload(id, revision);
  // isInteger also turns down NaN, Infinity and 1.5, which Array.from would otherwise turn into
  // some other number of pages or fail on.
  if (!Number.isInteger(copies) || copies < 1 || copies > MOST_COPIES) {
    throw new Error(`Worksheet copies must be an integer from 1 to ${MOST_COPIES}.`);
  }

  const { subtitle, identity, body, note } = FORMS[kind];
  // Drawn once and repeated below, so the copies are alike to the last sign. Sheet and batch
  // numbers are left to be written by hand.
  const page = fixedPage(
    { form: kind },
    header(worksheet, subtitle, payload),
    box('identity', ...identity.map((name) => box('write-on', label(name)))),
    box('body', body(columns)),
    footer(note, payload),
  );
  return fixedDocument({
    ...A4_LANDSCAPE_MM,
    title: title || UNTITLED,
    style: WORKSHEET_STYLE,
    pages: Array.from({ length: copies }, () => page),
  });
}

const UNTITLED = 'RELOADING WORKSHEET';

/**
 * Its content is markup and goes in as it is. Plain text has to pass escapeHtml first, as label
 * does.
 */
const box = (look: string, ...content: string[]): string => element('div', { class: look }, ...content);
const label = (text: string): string => element('b', { class: 'label' }, escapeHtml(text));

/** The caption names the form as the app does, for whoever sorts papers, or chooses the form of a photo whose code can't be read. */
const header = ({ revision, title }: PrintableReloadWorksheet, subtitle: string, payload: string) =>
  box(
    'header',
    box(
      'brand',
      box('kicker', 'TALLOWVANE'),
      box('title', escapeHtml(title || UNTITLED)),
      box('subtitle', subtitle),
    ),
    box(
      'code',
      compactTemplateQrSvg(payload),
      box('code-caption', escapeHtml(`Template ${title || UNTITLED} - R${revision}`)),
    ),
  );

/** The heading of a column: its label, then its unit. */
const displayColumn = ({ label: name, unit }: PrintableWorksheetColumn): string =>
  element(
    'th',
    {},
    box(
      'clip',
      element('span', { class: 'name' }, escapeHtml(name)),
      unit ? element('span', { class: 'unit' }, escapeHtml(` (${unit})`)) : '',
    ),
  );

const cells = (count: number): string => '<td></td>'.repeat(count);
const row = (...content: string[]): string => element('tr', {}, ...content);
const noteBox = (name: string): string => box('note-box', label(name), box('frame'));

type Columns = readonly PrintableWorksheetColumn[];

/**
 * The order of the boxes matters: the style sheet lets the note box after the summary table grow
 * down to the footer.
 */
const basicBody = (columns: Columns): string =>
  noteBox('LOAD / COMPONENT NOTES') +
  element('table', { class: 'summary' }, row(...columns.map(displayColumn)), row(cells(columns.length))) +
  noteBox('NOTES');

/**
 * Below the headings come the blank rows, each with one cell more than there are columns, for the
 * round's number.
 */
const roundsBody = (columns: Columns): string =>
  element(
    'table',
    { class: 'rounds' },
    row('<th class="round">ROUND NO.</th>', ...columns.map(displayColumn)),
    row(cells(columns.length + 1)).repeat(INDIVIDUAL_ROUND_ROWS),
  ) + box('statistics', statisticsTable(columns));

const FIGURES = ['N', 'AVG', 'SAMPLE SD', 'ES', 'MIN', 'MAX'];

/** Each figure stands below the column that it sums up; a text has none. */
function statisticsTable(columns: Columns): string {
  // Headings and blank cells have to follow the same rule, or the figures would stand below the
  // wrong column. With a number and a text column, the second gets an empty heading and a shaded
  // cell. Without any number, a single column says so instead.
  const hasNumbers = columns.some(({ kind }) => kind === 'number');
  const headings = hasNumbers
    ? columns.map((column) => (column.kind === 'number' ? displayColumn(column) : '<th></th>')).join('')
    : '<th>MEASUREMENT</th>';
  const blank = hasNumbers
    ? columns.map(({ kind }) => (kind === 'number' ? '<td></td>' : '<td class="no-figure"></td>')).join('')
    : '<td class="muted">No numeric columns selected</td>';
  return element(
    'table',
    {},
    row('<th class="round">STATISTICS</th>', headings),
    ...FIGURES.map((figure) => row(element('th', {}, figure), blank)),
  );
}

/**
 * In millimetres. The width and height are repeated in the style sheet as the size of .ruler, so
 * that one unit of the viewBox is one millimetre on paper.
 */
const RULER = { widthMm: 100, heightMm: 3.3, endMm: 0.35, tickMm: 0.18 };

/** Drawn rather than laid out: browsers move borders to whole pixels. */
function ruler(): string {
  const { widthMm, heightMm, endMm, tickMm } = RULER;
  // The right mark begins at 100 - 0.35 = 99.65, so the outer edges of the two marks are exactly
  // 100 mm apart.
  const ends = [0, widthMm - endMm].map((x) => rectangle([x, 0], endMm, heightMm));
  // Nine ticks stand at 10 to 90 mm, each centred on its place: the first begins at 10 - 0.09 =
  // 9.91. Those at 10, 30, 50, 70 and 90 have the full height, the others 58 % of it, or about 1.9
  // mm, and stand on the lower edge.
  const ticks = Array.from({ length: 9 }, (_, index) => {
    const length = index % 2 === 0 ? heightMm : heightMm * 0.58;
    return rectangle([(index + 1) * 10 - tickMm / 2, heightMm - length], tickMm, length);
  });
  return element('svg', { class: 'ruler', viewBox: `0 0 ${widthMm} ${heightMm}` }, ...ends, ...ticks);
}

/** Shows whether the printer kept to the size. */
const PRINT_CHECK = box(
  'print-check',
  '<span>100 mm print check</span>',
  ruler(),
  '<span class="small">Measure between end marks at 100% / Actual size.</span>',
);

interface Form {
  subtitle: string;
  /** What is written by hand above the table. */
  identity: readonly string[];
  body(columns: Columns): string;
  /**
   * Markup, and a single element: the footer's style pushes the second child to the right, which
   * has to be the sentence about photographing.
   */
  note: string;
}

/**
 * Filled while the module loads, so the body functions and PRINT_CHECK have to stand above it. A
 * new WorksheetFormKind doesn't compile without an entry here.
 */
const FORMS: Readonly<Record<WorksheetFormKind, Form>> = {
  basic: {
    subtitle: 'REUSABLE BATCH RECORD',
    identity: ['BATCH NO.', 'RIFLE / LOAD', 'DATE', 'QUANTITY'],
    body: basicBody,
    note: PRINT_CHECK,
  },
  'individual-rounds': {
    subtitle: 'REUSABLE INDIVIDUAL ROUND STOCK',
    identity: ['BATCH NO.', 'RIFLE / LOAD', 'SHEET NO.', 'ROUND NO.'],
    body: roundsBody,
    note: '<span>Write batch, sheet and round numbers by hand. QR contains no batch or load data.</span>',
  },
};

/** Four shapes by which a photo can be turned and measured: in the corners of a box that is as high as the footer, each by itself. */
const MARKERS = element(
  'svg',
  { class: 'markers', viewBox: '0 0 24 9' },
  '<circle cx="2" cy="2" r="1.775"/><circle class="filled" cx="2" cy="2" r=".5"/>',
  '<path class="filled" d="M20 4h4l-2-4z"/>',
  '<path class="cross" d="M.732 5.232l3.536 3.536M4.268 5.232L.732 8.768"/>',
  '<path d="M20.225 5.225h3.55v3.55h-3.55z"/><path class="filled" d="M21.45 6.45h1.3v1.3h-1.3z"/>',
);

/**
 * The payload is printed as text besides the code, so that it can still be read off the paper by
 * eye.
 */
const footer = (note: string, payload: string): string =>
  box(
    'footer',
    note,
    '<span class="whole">Photograph the whole sheet, with its code and signs.</span>',
    '<span class="top">BO / TOP</span><span class="caret">^</span>',
    MARKERS,
    element('span', { class: 'payload' }, escapeHtml(payload)),
  );
