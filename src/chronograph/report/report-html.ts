/*
 * Turns a report model into one HTML document of fixed-size pages. Each section becomes either
 * finished pages or a title with the reason why it has none; the reasons are gathered on one page,
 * so no section vanishes silently. Tables and lists are parts with a reckoned height in
 * millimetres, which are flowed into page bodies, titled and measured before short pages are
 * joined. The breaks therefore rest on reckoned heights, and the constants here have to agree with
 * the style that prints them.
 */
import { element, escapeHtml } from '../../paper/markup';
import { block, flowing, heightOf, type Part, pieces } from '../../paper/page-flow';
import { type PrintedColumn, tablePart } from '../../paper/printed-table';
import { measured, numbered, type ReportPage, reportDocument, sharingPages } from '../../paper/report-pages';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import type { AllUnits } from '../../shared/units';
import { activeChronographCalibrationEvents } from '../session/calibration-events';
import { STORED_UNITS } from './chosen-velocities';
import { createLabradarResidualSvg, createLabradarVelocitySvg } from './report-charts';
import { distanceColumns, rawTraceRows } from './report-facts';
import { formatReportNumber } from './report-format';
import type { LabradarReportModel } from './report-model';
import { BODY_MM, REPORT_STYLE } from './report-style';
import { summary } from './report-summary';
import {
  CALIBRATION_COLUMNS,
  deviceVelocities,
  linkColumns,
  RESIDUAL_COLUMNS,
  ROUND_FIT_COLUMNS,
  roundColumns,
  SOURCE_COLUMNS,
  statisticColumns,
  TRACE_COLUMNS,
  traceLines,
} from './report-tables';

/** The whole report on pages of fixed size. What doesn't fit on one goes on on the next: nothing is cut off. */
export const createLabradarReportHtml = (model: LabradarReportModel, units = STORED_UNITS): string =>
  reportDocument({
    title: `TallowVane LabRadar ${model.sessionId}`,
    kicker: 'TALLOWVANE / LABRADAR IMMUTABLE REPORT',
    names: `${model.sourceFileName} | ${model.loadName ?? 'Load not supplied'}`,
    corner: `<b>${appliedText(model)}</b>${escapeHtml(model.sessionId)}`,
    footer: `Report SHA-256 ${model.reportModelSha256}`,
    style: REPORT_STYLE,
    pages: reportPages(model, units),
  });

const APPLIED = { mean_v0: 'MEAN V0', apparent_g7: 'APPARENT G7' } as const;

/** What became of the session, on every page. */
function appliedText(model: LabradarReportModel): string {
  // Only events still in force count, so a reverted one leaves no trace here. The set names a
  // metric once however many events apply it; with both in force the corner reads "MEAN V0 +
  // APPARENT G7 APPLIED".
  const metrics = new Set(activeChronographCalibrationEvents(model).map(({ to }) => to.metric));
  const applied = [...metrics].map((metric) => APPLIED[metric]);
  return applied.length > 0 ? `${applied.join(' + ')} APPLIED` : 'RECORD ONLY';
}

/** Why a part of the report has no pages; all of these share one. */
interface EmptySection {
  title: string;
  /**
   * Printed after the title in the list of what wasn't recorded.
   */
  none: string;
}

type Section = readonly ReportPage[] | EmptySection;

/**
 * A list of pages has no such member, so its presence alone tells the two apart. An empty page
 * list is not an empty section in this sense: it would print nothing and give no reason.
 */
const isEmpty = (section: Section): section is EmptySection => 'none' in section;

/**
 * Reckoned for every legend whatever its length. A longer text or larger type has to be checked
 * against it, or the page holds more than was counted.
 */
const LEGEND_MM = 9;

/**
 * The text is escaped, but the lead goes in as markup, so it may only be a fixed text of this
 * code.
 */
const legend = (text: string, lead = ''): Part<string> =>
  block(element('p', { class: 'legend' }, lead && `<b>${lead}</b> `, escapeHtml(text)), LEGEND_MM);

/** A graph fills its page, with the legend below. */
const graphSection = (title: string, graph: string, explained: string, none: string): Section =>
  graph ? [{ title, body: graph + legend(explained).items.join('') }] : { title, none };

interface PagedTable<Row> {
  title: string;
  columns: readonly PrintedColumn<Row>[];
  rows: readonly Row[];
  /**
   * Required, because a table without rows is itself handed on as the empty section.
   */
  none: string;
  /**
   * A cap besides the height: with 16, a 17th row starts a new page even if there were room for
   * it.
   */
  mostRows?: number;
  legend?: Part<string>;
  /** Also counts a single page. */
  isCounted?: boolean;
}

function tablePages<Row>({
  title,
  columns,
  rows,
  isCounted,
  ...look
}: PagedTable<Row>): readonly ReportPage[] {
  // The legend is handed to the flow as a part below the table, so that its height is taken off
  // the room for rows. Drawn afterwards, it would push the last rows off the page.
  const table = tablePart(columns, rows, { widthMm: BODY_MM.width, ...look });
  const below = look.legend ? [look.legend] : [];
  const bodies = flowing([table], BODY_MM.height, { below });
  const pages =
    isCounted || bodies.length > 1 ? numbered(title, bodies) : bodies.map((body) => ({ title, body }));
  return measured(pages, [table, ...below]);
}

/**
 * Without rows the table object itself is returned: it has a title and a reason, which is all an
 * empty section needs.
 */
const tableSection = <Row>(table: PagedTable<Row>): Section =>
  table.rows.length > 0 ? tablePages(table) : table;

/**
 * Columns for distances in one table of rounds; further ones go to a table of their own.
 */
const DISTANCES_A_PAGE = 8;

/**
 * The order of the list is the order in the report. Sections without content are taken out and
 * told of on the notes page, and the trace comes after that page. The trace is kept apart until
 * then, but its reason, if it is empty, still has to reach the notes.
 */
function reportPages(model: LabradarReportModel, units: AllUnits): ReportPage[] {
  // Read once for all sections here, because each read of this getter puts the trace rows back
  // anew.
  const { completeImport } = model;
  const sections: Section[] = [
    [{ title: 'SESSION SUMMARY', body: summary(model) }],
    roundPages(model, units),
    graphSection(
      'VELOCITY VS DISTANCE',
      createLabradarVelocitySvg(model),
      `Every series is linked to one physical Report round. Standard-distance points retain R/T/I provenance; unknown values are omitted rather than rendered as zero. ${countedOutliers(model)}`,
      'No downrange graph data.',
    ),
    tableSection({
      title: 'PER-DISTANCE STATISTICS',
      columns: statisticColumns(units),
      rows: completeImport?.distanceStatistics ?? [],
      none: 'Legacy record: re-import originals to generate audited distance statistics.',
      legend: model.rejectedVelocitiesFps.length > 0 ? legend(countedOutliers(model)) : undefined,
    }),
    graphSection(
      'FIT RESIDUAL GRAPH',
      createLabradarResidualSvg(model),
      'Residual = measured - predicted. Marker size follows the retained robust fit weight.',
      'No retained fit residuals.',
    ),
    fitSection(model),
    sourceSection(model),
    tableSection({
      title: 'RANGE DAY SHOT / DOPE / PHOTO LINKS',
      columns: linkColumns(model),
      rows: model.evidenceLinkEvents,
      none: 'No Range Day evidence links. Links are created only from a user-selected compatible historical shot.',
      legend: legend(
        'Every link validates the immutable saved rifle, load, ballistic profile version and profile fingerprint. No current profile is reconstructed and no chronograph round is paired to a Range Day shot by row order.',
      ),
    }),
    tableSection({
      title: 'CALIBRATION APPLY / REVERT AUDIT',
      columns: CALIBRATION_COLUMNS,
      rows: model.calibrationEvents,
      none: 'No Apply/Revert event. Record-only evidence has not changed the load.',
    }),
  ];
  // Nobody reads it for the results, and it is the longest.
  const trace = tableSection({
    title: 'RAW TRACK TRACE',
    columns: TRACE_COLUMNS,
    rows: traceLines(rawTraceRows(model, '')),
    none: 'No raw trace rows.',
    isCounted: true,
  });
  const pagesOf = (section: Section) => (isEmpty(section) ? [] : section);
  // Joining comes last, since it needs all pages in their final order to see which neighbours fit
  // on one. The room for a heading is passed along because a section that joins a page brings its
  // own.
  const pages = [
    ...sections.flatMap(pagesOf),
    ...notePages(model, [...sections, trace].filter(isEmpty)),
    ...pagesOf(trace),
  ];
  return sharingPages(pages, { roomMm: BODY_MM.height, headingMm: HEADING_MM });
}

/** Otherwise the mean at 0 m contradicts that of the first page. */
const countedOutliers = ({ rejectedVelocitiesFps: rejected }: LabradarReportModel): string =>
  rejected.length > 0
    ? `The means are of all rounds, also of those whose V0 was rejected as an outlier: ${rejected.map((fps) => formatReportNumber(fps, 1)).join(', ')} fps.`
    : '';

/**
 * Splits the table by distance first and by round second. Ten distances from 0 to 90 m give V0-V70
 * and V80-V90, and 17 rounds then take two pages for each group. It calls the page maker directly,
 * so even an import without rounds gets its table with "No physical rounds."
 */
function roundPages(model: LabradarReportModel, units: AllUnits): ReportPage[] {
  const distancesM = distanceColumns(model);
  const count = Math.ceil(distancesM.length / DISTANCES_A_PAGE);
  const groups = Array.from({ length: count }, (_, i) =>
    distancesM.slice(i * DISTANCES_A_PAGE, (i + 1) * DISTANCES_A_PAGE),
  );
  return groups.flatMap((group) => {
    const title = `PER-ROUND VELOCITY TABLE / V${group[0]}-V${group.at(-1)}`;
    const pages = tablePages({
      title,
      columns: roundColumns(group, units),
      rows: model.importData.shots,
      none: 'No physical rounds.',
      mostRows: 16,
      legend: legend(
        `R = exact Report V0; T = exact Track gate; I = linear interpolation between the printed lower/upper Track distances; U = unavailable. No value is extrapolated. ${deviceVelocities(model)}`.trim(),
        'Source codes:',
      ),
    });
    // Only the body is kept: every page of a group bears the plain title, without the count that a
    // table of several pages is given.
    return pages.map(({ body }) => ({ title, body }));
  });
}

/** Room for the heading of a table or list. */
const HEADING_MM = 8;

/**
 * Adds a heading to a part and its height to what the part takes up besides its items. Both have
 * to change together, or the reckoned page is shorter than the printed one. The heading is made
 * along with the items, so a part that is split repeats it with each portion.
 */
const headed = <Item>(title: string, part: Part<Item>): Part<Item> => ({
  ...part,
  aroundMm: HEADING_MM + part.aroundMm,
  html: (items) => element('h2', {}, title) + part.html(items),
});

/** About ten rows below their heading: fewer aren't worth the repetition. */
const LEAST_RESIDUALS_MM = 55;

/** The fits and blockers stand on every page beside their residuals, as long as they leave them room. */
function fitSection({ fitEvidence }: LabradarReportModel): Section {
  const title = 'FIT EVIDENCE';
  const fit = fitEvidence?.result;
  if (!fit) return { title, none: 'No apparent-G7 evidence is attached.' };

  const { width: widthMm, height } = BODY_MM;
  const fits = headed(
    'Per-round fits',
    tablePart(ROUND_FIT_COLUMNS, fit.perShotFits, { widthMm, none: 'No per-round fits.' }),
  );
  const residuals = headed(
    'Every retained fit residual',
    tablePart(RESIDUAL_COLUMNS, fit.residuals, { widthMm, none: 'No residual rows.', mostRows: 22 }),
  );
  const blockers = fit.blockers.map(({ code, message }) => ({ lead: `${code}: `, text: message }));
  // No blockers means no part at all, rather than a heading with nothing beneath it.
  const below = blockers.length > 0 ? [listPart('Fit blockers', blockers)] : [];
  // If a page had 180 mm, fits and blockers of 120 mm would leave 60 and be repeated on each page.
  // At 130 mm only 50 would be left, below the least of 55, and each part would then flow over
  // pages of its own.
  const isBeside = height - heightOf([fits, ...below]) >= LEAST_RESIDUALS_MM;
  const bodies = isBeside
    ? flowing([residuals], height, { above: [fits], below })
    : [fits, residuals, ...below].flatMap((part) => flowing([part], height));
  return measured(numbered(title, bodies), [fits, residuals, ...below]);
}

function sourceSection({ completeImport }: LabradarReportModel): Section {
  const title = 'SOURCE MANIFEST';
  // An import without the full record gets a reason of its own that tells the reader what to do,
  // not the one for an empty list of files.
  if (!completeImport) {
    const none =
      'Legacy structured record retained. Original source-file hashes are unavailable; re-import the original ZIP/CSV files before calibration use.';
    return { title, none };
  }
  return tableSection({
    title,
    columns: SOURCE_COLUMNS,
    rows: completeImport.parserManifest.sourceFiles,
    none: 'No source files.',
    mostRows: 14,
    isCounted: true,
  });
}

/** With what the report has nothing to tell of. */
function notePages(
  { reportNotes, importData }: LabradarReportModel,
  empty: readonly EmptySection[],
): readonly ReportPage[] {
  const nothing = listPart(
    'Nothing recorded',
    empty.map(({ title, none }) => ({ lead: `${title}: `, text: none })),
  );
  if (reportNotes.length + importData.warnings.length === 0) {
    return empty.length > 0 ? listPages('SECTIONS WITHOUT ENTRIES', [nothing]) : [];
  }
  // Long texts are cut into pieces first, because the height of an item is reckoned as a whole. A
  // list without texts says "None", so that the reader sees it wasn't forgotten.
  const listed = (title: string, texts: readonly string[]) =>
    listPart(
      title,
      (texts.length > 0 ? texts : ['None'])
        .flatMap((text) => pieces(text, LETTERS_OF_ITEM))
        .map((text) => ({ text })),
    );
  const lists = [
    listed('Session report notes', reportNotes),
    listed('Parser warnings', importData.warnings),
    nothing,
  ];
  return listPages('PARSER NOTES AND WARNINGS', lists);
}

const listPages = (title: string, lists: readonly Part<ListItem>[]): readonly ReportPage[] =>
  measured(
    flowing(lists, BODY_MM.height).map((body) => ({ title, body })),
    lists,
  );

/** Less than a page. */
const LETTERS_OF_ITEM = 4000;

interface ListItem {
  /** Bold, before the text. */
  lead?: string;
  text: string;
}

/**
 * Lines are counted at this size. The style has to print list items no larger, or they grow beyond
 * their reckoned height.
 */
const ITEM_PT = 6.5;

const listPart = (title: string, items: readonly ListItem[]): Part<ListItem> =>
  headed(title, {
    items,
    // Lead and text are counted together because they run on in the same line. Counted without a
    // long lead, an item could turn out a line higher than reckoned.
    heightMm: ({ lead = '', text }) =>
      linesHeightMm(lineCount(lead + text, BODY_MM.width - 6, { sizePt: ITEM_PT }), ITEM_PT, 1.4),
    aroundMm: 0,
    // Escaping happens here and only here, so items have to carry plain text; one escaped
    // beforehand would show its entities in print.
    html: (shown) =>
      element(
        'ul',
        {},
        ...shown.map(({ lead, text }) =>
          element('li', {}, lead ? element('b', {}, escapeHtml(lead)) : '', escapeHtml(text)),
        ),
      ),
  });
