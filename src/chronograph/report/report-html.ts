import { A4_LANDSCAPE_MM } from '../../paper/a4-landscape';
import { fixedDocument, fixedPage } from '../../paper/fixed-pages';
import { element, escapeHtml } from '../../paper/markup';
import { type PrintedColumn, pagesThatFit, printedTable, tableHeights } from '../../paper/printed-table';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import { createLabradarResidualSvg, createLabradarVelocitySvg } from './report-charts';
import { distanceColumns, rawTraceRows } from './report-facts';
import type { LabradarReportModel } from './report-model';
import { BODY_MM, REPORT_STYLE } from './report-style';
import { summary } from './report-summary';
import {
  CALIBRATION_COLUMNS,
  linkColumns,
  RESIDUAL_COLUMNS,
  ROUND_FIT_COLUMNS,
  roundColumns,
  SOURCE_COLUMNS,
  STATISTIC_COLUMNS,
  TRACE_COLUMNS,
  traceLines,
} from './report-tables';

interface ReportPage {
  title: string;
  body: string;
}

/** The whole report on pages of fixed size. What doesn't fit on one goes on on the next: nothing is cut off. */
export function createLabradarReportHtml(model: LabradarReportModel): string {
  const pages = reportPages(model);
  return fixedDocument({
    ...A4_LANDSCAPE_MM,
    title: `TallowVane LabRadar ${model.sessionId}`,
    style: REPORT_STYLE,
    pages: pages.map(({ title, body }, i) =>
      fixedPage(
        {},
        header(model, title),
        element('div', { class: 'body' }, body),
        element(
          'div',
          { class: 'footer' },
          `<span>Report SHA-256 ${model.reportModelSha256}</span>`,
          `<span>Page ${i + 1} of ${pages.length}</span>`,
        ),
      ),
    ),
  });
}

const header = ({ sourceFileName, loadName, sessionId }: LabradarReportModel, title: string): string =>
  element(
    'header',
    { class: 'header' },
    element(
      'div',
      { class: 'identity' },
      '<div class="kicker">TALLOWVANE / LABRADAR IMMUTABLE REPORT</div>',
      element('h1', {}, escapeHtml(title)),
      element(
        'div',
        { class: 'names' },
        escapeHtml(`${sourceFileName} | ${loadName ?? 'Load not supplied'}`),
      ),
    ),
    element('div', { class: 'top' }, '<b>RECORD ONLY</b>', escapeHtml(sessionId)),
  );

const legend = (text: string, lead = ''): string =>
  element('p', { class: 'legend' }, lead && `<b>${lead}</b> `, escapeHtml(text));

/** Room for the legend below a table, and for a heading above one. */
const LEGEND_MM = 9;
const HEADING_MM = 8;

interface PagedTable<Row> {
  title: string;
  columns: readonly PrintedColumn<Row>[];
  rows: readonly Row[];
  none: string;
  mostRows?: number;
  legend?: string;
  /** Also counts a single page. */
  isCounted?: boolean;
}

function tablePages<Row>({ title, columns, rows, none, mostRows, ...rest }: PagedTable<Row>): ReportPage[] {
  const { headerMm, rowMm } = tableHeights(columns, BODY_MM.width);
  const heightMm = BODY_MM.height - headerMm - (rest.legend ? LEGEND_MM : 0);
  const slices = pagesThatFit(rows, rowMm, { heightMm, mostItems: mostRows });
  return slices.map((slice, i) => ({
    title: rest.isCounted || slices.length > 1 ? `${title} ${i + 1} / ${slices.length}` : title,
    body: printedTable(columns, slice, none) + (rest.legend ?? ''),
  }));
}

const DISTANCES_A_PAGE = 8;

function reportPages(model: LabradarReportModel): ReportPage[] {
  const { completeImport } = model;
  return [
    { title: 'SESSION SUMMARY', body: summary(model) },
    ...roundPages(model),
    {
      title: 'VELOCITY VS DISTANCE',
      body:
        createLabradarVelocitySvg(model) +
        legend(
          'Every series is linked to one physical Report round. Standard-distance points retain R/T/I provenance; unknown values are omitted rather than rendered as zero.',
        ),
    },
    ...tablePages({
      title: 'PER-DISTANCE STATISTICS',
      columns: STATISTIC_COLUMNS,
      rows: completeImport?.distanceStatistics ?? [],
      none: 'Legacy record: re-import originals to generate audited distance statistics.',
    }),
    {
      title: 'FIT RESIDUAL GRAPH',
      body:
        createLabradarResidualSvg(model) +
        legend('Residual = measured - predicted. Marker size follows the retained robust fit weight.'),
    },
    ...fitPages(model),
    ...sourcePages(model),
    ...tablePages({
      title: 'RANGE DAY SHOT / DOPE / PHOTO LINKS',
      columns: linkColumns(model),
      rows: model.evidenceLinkEvents,
      none: 'No Range Day evidence links. Links are created only from a user-selected compatible historical shot.',
      legend: legend(
        'Every link validates the immutable saved rifle, load, ballistic profile version and profile fingerprint. No current profile is reconstructed and no chronograph round is paired to a Range Day shot by row order.',
      ),
    }),
    ...tablePages({
      title: 'CALIBRATION APPLY / REVERT AUDIT',
      columns: CALIBRATION_COLUMNS,
      rows: model.calibrationEvents,
      none: 'No Apply/Revert event. Record-only evidence has not changed the load.',
    }),
    ...notePages(model),
    // Nobody reads it for the results, and it is the longest.
    ...tablePages({
      title: 'RAW TRACK TRACE',
      columns: TRACE_COLUMNS,
      rows: traceLines(rawTraceRows(model, '')),
      none: 'No raw trace rows.',
      isCounted: true,
    }),
  ];
}

function roundPages(model: LabradarReportModel): ReportPage[] {
  const distancesM = distanceColumns(model);
  const count = Math.ceil(distancesM.length / DISTANCES_A_PAGE);
  const groups = Array.from({ length: count }, (_, i) =>
    distancesM.slice(i * DISTANCES_A_PAGE, (i + 1) * DISTANCES_A_PAGE),
  );
  return groups.flatMap((group) => {
    const title = `PER-ROUND VELOCITY TABLE / V${group[0]}-V${group.at(-1)}`;
    const pages = tablePages({
      title,
      columns: roundColumns(group),
      rows: model.importData.shots,
      none: 'No physical rounds.',
      mostRows: 16,
      legend: legend(
        'R = exact Report V0; T = exact Track gate; I = linear interpolation between the printed lower/upper Track distances; U = unavailable. No value is extrapolated.',
        'Source codes:',
      ),
    });
    return pages.map(({ body }) => ({ title, body }));
  });
}

const heading = (text: string): string => element('h2', {}, text);

/** The fits and blockers stand on every page beside their residuals, as long as they leave them room. */
function fitPages({ fitEvidence }: LabradarReportModel): ReportPage[] {
  const title = 'FIT EVIDENCE';
  const fit = fitEvidence?.result;
  if (!fit) return [{ title, body: '<p>No apparent-G7 evidence is attached.</p>' }];

  const fits = tableHeights(ROUND_FIT_COLUMNS, BODY_MM.width);
  const residuals = tableHeights(RESIDUAL_COLUMNS, BODY_MM.width);
  const blockers = fit.blockers.map(({ code, message }) => ({
    list: 'Fit blockers',
    lead: `${code}: `,
    text: message,
  }));
  const sum = (heights: number[]) => heights.reduce((total, height) => total + height, 0);
  const fitsMm = HEADING_MM + fits.headerMm + sum(fit.perShotFits.map(fits.rowMm));
  const blockersMm = blockers.length > 0 ? HEADING_MM + sum(blockers.map(itemMm)) : 0;
  const wholeMm = BODY_MM.height - HEADING_MM - residuals.headerMm;
  const besideMm = wholeMm - fitsMm - blockersMm;
  const isBeside = besideMm >= LEAST_RESIDUALS_MM;

  const fitTable = (rows: typeof fit.perShotFits) =>
    heading('Per-round fits') + printedTable(ROUND_FIT_COLUMNS, rows, 'No per-round fits.');
  const residualPages = pagesThatFit(fit.residuals, residuals.rowMm, {
    heightMm: isBeside ? besideMm : wholeMm,
    mostItems: 22,
  }).map(
    (rows) =>
      heading('Every retained fit residual') + printedTable(RESIDUAL_COLUMNS, rows, 'No residual rows.'),
  );
  const bodies = isBeside
    ? residualPages.map((body) => fitTable(fit.perShotFits) + body + listsHtml(blockers))
    : [
        ...pagesThatFit(fit.perShotFits, fits.rowMm, {
          heightMm: BODY_MM.height - HEADING_MM - fits.headerMm,
        }).map(fitTable),
        ...residualPages,
        ...(blockers.length > 0 ? listPages(blockers) : []),
      ];
  return bodies.map((body, i) => ({ title: `${title} ${i + 1} / ${bodies.length}`, body }));
}

/** About ten rows: fewer aren't worth the repetition. */
const LEAST_RESIDUALS_MM = 42;

function sourcePages({ completeImport }: LabradarReportModel): ReportPage[] {
  const title = 'SOURCE MANIFEST';
  if (!completeImport) {
    const text =
      'Legacy structured record retained. Original source-file hashes are unavailable; re-import the original ZIP/CSV files before calibration use.';
    return [{ title: `${title} 1 / 1`, body: element('p', {}, text) }];
  }
  return tablePages({
    title,
    columns: SOURCE_COLUMNS,
    rows: completeImport.parserManifest.sourceFiles,
    none: 'No source files.',
    mostRows: 14,
    isCounted: true,
  });
}

function notePages({ reportNotes, importData }: LabradarReportModel): ReportPage[] {
  if (reportNotes.length + importData.warnings.length === 0) return [];
  const listed = (list: string, texts: readonly string[]): ListItem[] =>
    (texts.length > 0 ? texts : ['None'])
      .flatMap((text) => text.match(LESS_THAN_A_PAGE) ?? [])
      .map((text) => ({ list, text }));
  const items = [
    ...listed('Session report notes', reportNotes),
    ...listed('Parser warnings', importData.warnings),
  ];
  return listPages(items).map((body) => ({ title: 'PARSER NOTES AND WARNINGS', body }));
}

const LESS_THAN_A_PAGE = /.{1,4000}/gs;

interface ListItem {
  /** The heading of the list that it stands in. */
  list: string;
  /** Bold, before the text. */
  lead?: string;
  text: string;
}

const ITEM_PT = 6.5;
const itemMm = ({ lead = '', text }: ListItem): number =>
  linesHeightMm(lineCount(lead + text, BODY_MM.width - 6, { sizePt: ITEM_PT }), ITEM_PT, 1.4);

const itemHtml = ({ lead, text }: ListItem): string =>
  element('li', {}, lead ? element('b', {}, escapeHtml(lead)) : '', escapeHtml(text));

const listPages = (items: readonly ListItem[]): string[] =>
  pagesThatFit(items, itemMm, { heightMm: BODY_MM.height - 2 * HEADING_MM }).map(listsHtml);

function listsHtml(items: readonly ListItem[]): string {
  const lists = [...new Set(items.map(({ list }) => list))];
  return lists
    .map((name) => {
      const entries = items.filter(({ list }) => list === name);
      return heading(name) + element('ul', {}, ...entries.map(itemHtml));
    })
    .join('');
}
