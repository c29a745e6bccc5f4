/*
 * Lays out the rows of a photographed table as an HTML document of A4 landscape pages. The columns
 * come from the shared column list and get their widths by shares; flowing then divides the table
 * among pages by height, and each page gets the same heading. That heading has to stay within the
 * room that the table leaves free.
 */
import { A4_LANDSCAPE_MM } from '../../paper/a4-landscape';
import { fixedDocument, fixedPage } from '../../paper/fixed-pages';
import { element, escapeHtml } from '../../paper/markup';
import { flowing } from '../../paper/page-flow';
import { type PrintedColumn, printedTableStyle, tablePart } from '../../paper/printed-table';
import { nowIso, paperTime } from '../../shared/times';
import {
  RELOAD_PHOTO_TABLE_COLUMNS,
  type ReloadPhotoColumn,
  type ReloadPhotoTableRow,
} from '../photo/table-rows';

export interface ReloadPhotoExportOptions {
  title?: string;
  rifleName?: string;
  loadName?: string;
  sourcePhotoTakenAt?: string;
  exportedAt?: string;
}

const MARGIN_MM = 12;
/**
 * The width is 297 - 2 × 12 = 273 mm. Of the 186 mm between the upper and lower margin, 170 go to
 * the table and 16 remain for the heading, which needs about 11 when its facts fit on one line.
 */
const TABLE_MM = { widthMm: A4_LANDSCAPE_MM.widthMm - 2 * MARGIN_MM, heightMm: 170 };

/** Columns with longer words in them are wider. */
const SHARES: Partial<Record<ReloadPhotoColumn, number>> = {
  loadedAt: 1.3,
  lot: 1.3,
  sourceShoulderBump: 1.2,
  shoulderBumpMm: 1.2,
  notes: 2.2,
  rowWarning: 2.2,
};

/**
 * A column without a share of its own counts as 1, so notes at 2.2 are more than twice as wide as
 * it.
 */
const COLUMNS = RELOAD_PHOTO_TABLE_COLUMNS.map(({ key, header }): PrintedColumn<ReloadPhotoTableRow> => {
  return { header, share: SHARES[key] ?? 1, cell: (row) => row[key] ?? '' };
});

/** A photographed table as it was corrected; a long one goes on on further pages. */
export function createReloadPhotoPdfHtml(
  rows: readonly ReloadPhotoTableRow[],
  options: ReloadPhotoExportOptions = {},
): string {
  const title = options.title || 'TallowVane photo-extracted reloading table';
  // A missing name or time stays falsy and is dropped below; the export time is always there.
  const facts: [label: string, value: string | undefined][] = [
    ['Rifle', options.rifleName],
    ['Load', options.loadName],
    ['Photo captured', options.sourcePhotoTakenAt && paperTime(options.sourcePhotoTakenAt)],
    ['Exported', paperTime(options.exportedAt || nowIso())],
  ];
  const known = facts.filter(([, value]) => value).map(([label, value]) => escapeHtml(`${label}: ${value}`));
  // The facts are escaped one by one before this, so the separators between them remain markup.
  const heading = element('h1', {}, escapeHtml(title)) + element('p', {}, known.join(' &nbsp;|&nbsp; '));
  const table = tablePart(COLUMNS, rows, { widthMm: TABLE_MM.widthMm, none: '' });
  return fixedDocument({
    ...A4_LANDSCAPE_MM,
    title,
    style: STYLE,
    pages: flowing([table], TABLE_MM.heightMm).map((body) => fixedPage({}, heading, body)),
  });
}

/**
 * The title is held to one line and cut with an ellipsis, because a second line would take height
 * reserved for the table.
 */
const STYLE = `${printedTableStyle('#b8c7d3', '#506579')}
  .page { padding: ${MARGIN_MM}mm; color: #142536 }
  h1 { margin: 0; font-size: 13.5pt; line-height: 1; white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  p { margin: 1.5mm 0; font-size: 7.5pt; line-height: 1.2; color: #506579 }
  th { background: #10263e; color: #fff }
  tr:nth-child(odd) td { background: #f2f6f8 }`;
