/*
 * Builds the printable HTML report of one batch. Each section gives parts for the page flow, which
 * spreads them over pages of a fixed height. Cards, notes and provenance reckon their own height
 * in millimetres from their text, so a change to their markup needs the same change in that sum.
 * Texts too long for their room are shortened by a store that the sections share, and stand
 * complete on pages at the end. Those pages may be asked for only after all sections are built,
 * since the sections fill the store.
 */
import { element, escapeHtml } from '../../paper/markup';
import { block, flowing, type Part } from '../../paper/page-flow';
import { longTextTablePart, type PrintedColumn, type TextColumn, tablePart } from '../../paper/printed-table';
import { reportDocument, titled } from '../../paper/report-pages';
import { textOf } from '../../shared/stored-values';
import { paperTime } from '../../shared/times';
import { weighed } from '../../shared/units';
import { spaced } from '../../shared/words';
import type { ReloadArtifactReference, ReloadRecordBatch } from '../batch/batch-types';
import { isRead, toldReview } from '../batch/cell';
import { chargeWithinRange, loadedChargeText } from '../batch/charge';
import { numberFields, STATISTICS, shownFigures, statisticsOf } from '../batch/statistics-table';
import { type BatchValue, valuesOnSheet } from '../batch/whole-batch';
import { labelWithUnit } from '../worksheet/fields';
import { chargeRemarks, type KnownOfCharge } from './charge-remarks';
import { type LongTexts, longTexts } from './long-texts';
import {
  BODY_MM,
  CARD_MM,
  FACT_GAP_MM,
  FRAME_MM,
  GAP_MM,
  HEADING_MM,
  PARAGRAPH_GAP_MM,
  REPORT_STYLE,
  TABLE_LOOK,
  textMm,
  titledPart,
} from './report-style';
import { reviewSummary, shownValue } from './report-texts';
import { roundsParts } from './rounds-table';

/** Who and what a report is for; whatever isn't known is left out. */
export interface ReloadBatchReportContext extends KnownOfCharge {
  rifleName?: string;
  loadName?: string;
  cartridgeName?: string;
  /** In its rounds, whatever the load says by now. */
  powderName?: string;
  bulletName?: string;
  primerName?: string;
  brassName?: string;
  /** Measured of the whole batch, though its worksheet has no column for it. */
  besideSheet?: readonly BatchValue[];
  generatedAt?: string;
  generatedBy?: string;
}

interface Report {
  batch: ReloadRecordBatch;
  context: ReloadBatchReportContext;
  long: LongTexts;
}

const MOST_ARTIFACTS = 8;

/**
 * Content is taken as markup here and in paragraph. Words from a batch or its context have to pass
 * through escapeHtml first, which bold does by itself.
 */
const box = (look: string, ...content: string[]): string => element('div', { class: look }, ...content);
const paragraph = (...content: string[]): string => element('p', {}, ...content);
const bold = (value: string | number): string => element('b', {}, escapeHtml(value));
const plural = (count: number): string => (count === 1 ? '' : 's');
/**
 * A display number of nothing but blanks counts as missing, and the id takes its place.
 */
const automaticNumber = ({ displayNumber, id }: ReloadRecordBatch): string => displayNumber.trim() || id;

/** The printable record of one batch: what is known of it, then its rounds, on as few pages as they take. */
export function createReloadBatchReportHtml(
  batch: ReloadRecordBatch,
  context: ReloadBatchReportContext = {},
): string {
  // Every report gets a new store, or the long texts of one batch would turn up behind another.
  const report: Report = { batch, context, long: longTexts() };
  // Within this function the list hides the helper of the same name, which joins texts for the
  // identity card.
  const parts = [
    cards(report),
    ...notes(report),
    ...valuesTable(report),
    ...statisticsTable(batch),
    ...roundsParts(batch, report.long),
    provenance(batch),
  ];
  const continued = report.long
    .pages(BODY_MM)
    .map((text) => ({ title: 'COMPLETE TEXTS', body: box('continued', escapeHtml(text)) }));
  return reportDocument({
    ...reportHeader(batch, context),
    title: `Batch ${automaticNumber(batch)}`,
    footer: 'Private reloading record - verify all measurements before use.',
    style: REPORT_STYLE,
    pages: [...titled('BATCH REPORT', flowing(parts, BODY_MM.heightMm)), ...continued],
  });
}

/**
 * Rifle and load get words of their own where they are missing, unlike on the cards, so the line
 * of names keeps its three places.
 */
const reportHeader = (batch: ReloadRecordBatch, context: ReloadBatchReportContext) => ({
  kicker: 'TALLOWVANE / RELOADING RECORD',
  warnings: chargeRemarks(batch, context),
  names: [
    automaticNumber(batch),
    context.rifleName?.trim() || 'Rifle not supplied',
    context.loadName?.trim() || 'Load not supplied',
  ].join(' | '),
  corner: bold('BO / TOP') + box('caret', '^'),
});

/**
 * One width serves both for shortening a text and for its height. With two, the block could turn
 * out higher than the page flow reckons.
 */
const NOTES_MM = BODY_MM.widthMm - 6;
const MOST_NOTE_LINES = 4;

/** The header only has room for a few words of the warning. */
function notes({ batch, context: { chargeNotice: notice = '' }, long }: Report): Part[] {
  // Beside a warning, warning and notes get two lines each instead of four for the notes, so both
  // together take no more lines than long notes alone.
  const room = { widthMm: NOTES_MM, lines: notice ? MOST_NOTE_LINES / 2 : MOST_NOTE_LINES };
  const warning = notice && long.fit(notice, room, 'Powder charge');
  const noted = batch.notes.trim() && long.fit(batch.notes.trim(), room, 'Batch notes');
  if (!warning && !noted) return [];
  const html = box(
    'notes',
    bold('Batch notes'),
    warning && box('warning', escapeHtml(warning)),
    noted && box('text', escapeHtml(noted)),
  );
  // The height of an empty text is that of one line, here the heading’s.
  return [block(html, FRAME_MM + textMm('', 0) + textMm(warning, NOTES_MM) + textMm(noted, NOTES_MM))];
}

interface Card {
  title: string;
  html: string;
  heightMm: number;
}

/** Side by side, and as high as the highest. */
function cards(report: Report): Part {
  const all = [identityCard(report), profileCard(report), evidenceCard(report.batch)];
  // A card’s own height covers its content only. Frame and heading are the same for all three and
  // are added once, below.
  const html = all.map((card) => box('card', element('h2', {}, card.title), card.html));
  return block(
    box('cards', ...html),
    FRAME_MM + HEADING_MM + Math.max(...all.map(({ heightMm }) => heightMm)),
  );
}

const FACT_MM = 48;

/** What isn't known is left out. */
function factsCard(
  { long }: Report,
  title: string,
  entries: [label: string, value: unknown, lines?: number][],
): Card {
  // A fact has room for two lines unless its entry says otherwise, as the powder charge does with
  // three. The shortened text is what goes on to the markup and to the height, so that the two
  // agree.
  const known = entries.flatMap(([label, value, lines = 2]) => {
    const told = textOf(value).trim();
    return told ? [[label, long.fit(told, { widthMm: FACT_MM, lines }, label)] as const] : [];
  });
  // Labels are fixed words and go in as they are; the text beside them may come from a user and is
  // escaped.
  const html = known.map(([label, text]) => element('dt', {}, label) + element('dd', {}, escapeHtml(text)));
  return {
    title,
    html: element('dl', {}, ...html),
    heightMm: known.reduce((sum, [, text]) => sum + textMm(text, FACT_MM) + FACT_GAP_MM, 0),
  };
}

/**
 * Leaves out a missing text together with its comma: powder and primer give “Kestrel N 150, primer
 * BR2”, a primer alone “primer BR2”.
 */
const parts = (...told: (string | undefined)[]): string => told.filter(Boolean).join(', ');

function identityCard(report: Report): Card {
  const { batch, context } = report;
  // The header shows the same remarks as warnings. Here they follow the charge in brackets, so the
  // number isn’t read without them.
  const remarks = chargeRemarks(batch, context).map((remark) => `(${remark})`);
  const charge = loadedChargeText(batch);
  // Empty unless the batch’s charge fits what its rounds hold: 43 is told beside rounds of 42.9 to
  // 43.1, but 41 is not.
  const ofBatch = chargeWithinRange(batch);
  return factsCard(report, 'Batch identity', [
    ['Automatic batch number', automaticNumber(batch)],
    ['Handwritten batch number', batch.handwrittenBatchNumber],
    ['Loaded date', batch.loadedAt && paperTime(batch.loadedAt)],
    ['Lot', batch.lot],
    ['Intended rounds', batch.intendedRoundCount],
    ['Measured rounds', batch.aggregate.measuredRoundCount],
    // Whoever loads or fires by the paper has to see that nobody knows it.
    ['Powder charge', [`${charge ?? '-'} gr`, ...remarks].join(' '), 3],
    ['Batch charge', ofBatch && weighed(ofBatch)],
    ['Powder', parts(context.powderName, context.primerName && `primer ${context.primerName}`)],
    ['Bullet', parts(context.bulletName, context.brassName && `brass ${context.brassName}`)],
  ]);
}

function profileCard(report: Report): Card {
  const { template, updatedAt, createdAt } = report.batch;
  const { rifleName, loadName, cartridgeName, generatedAt, generatedBy } = report.context;
  // Without a time of generation the report goes by the last change of the batch, and failing that
  // by its creation.
  return factsCard(report, 'Profile context', [
    ['Rifle', rifleName],
    ['Load', loadName],
    ['Cartridge', cartridgeName],
    ['Template', `${template.name} (R${template.revision})`],
    ['Layout', spaced(template.layout)],
    ['Generated', paperTime(generatedAt || updatedAt || createdAt)],
    ['Generated by', generatedBy],
  ]);
}

/**
 * Stands apart because it is both printed and measured for the height of its card.
 */
const REVIEW_LEGEND =
  '* = review required. A percentage marks low transcription confidence. Rejected and unreviewed numeric values are not included in the recorded aggregate.';

/**
 * Doesn’t use factsCard, as a count of zero is worth telling here and is printed like others: “0
 * unreviewed import cells”.
 */
function evidenceCard(batch: ReloadRecordBatch): Card {
  const { populated, unreviewed, doubtful, rejected } = reviewSummary(batch);
  const pageCount = batch.pages.length;
  return {
    title: 'Evidence status',
    html:
      paragraph(
        bold(populated),
        ` populated batch/per-round cells across ${pageCount} worksheet page${plural(pageCount)}.`,
      ) +
      paragraph(
        bold(unreviewed),
        ` unreviewed import cell${plural(unreviewed)}; `,
        bold(doubtful),
        ' below 80% confidence; ',
        bold(rejected),
        ' rejected.',
      ) +
      paragraph(REVIEW_LEGEND),
    // The first two take a line each.
    heightMm: 3 * PARAGRAPH_GAP_MM + 2 * textMm('', 0) + textMm(REVIEW_LEGEND, CARD_MM),
  };
}

/** What was recorded of the whole batch, also where its worksheet has no column for it. */
function valuesTable({ batch, context: { besideSheet = [] } }: Report): Part[] {
  // Values that were never read are dropped, and those from beside the sheet follow the ones on
  // it. If none is left, the table and its title are left out together.
  const known = [...valuesOnSheet(batch), ...besideSheet].filter(({ cell }) => cell && isRead(cell));
  const columns: TextColumn<BatchValue>[] = [
    { header: 'Field', text: ({ field }) => labelWithUnit(field) },
    { header: 'Recorded / proposed value', text: ({ cell }) => shownValue(cell) },
    { header: 'Evidence status', text: ({ cell }) => spaced(toldReview(cell) ?? '') },
  ];
  return known.length > 0
    ? [titledPart('Batch-level values', longTextTablePart(columns, known, TABLE_LOOK))]
    : [];
}

/**
 * Runs parallel to STATISTICS and to the figures of each field: index 3 is ES in all of them.
 * Whatever is added or moved there has to be added or moved here, since the exclamation mark keeps
 * the compiler from noticing a missing name.
 */
const STATISTIC_NAMES = ['N', 'Average', 'Sample SD', 'ES', 'Min', 'Max'];

/** Of what was measured in single rounds. */
function statisticsTable(batch: ReloadRecordBatch): Part[] {
  // A field without a single measured number gets no column, as there is nothing to average.
  const measured = numberFields(batch).filter((field) => statisticsOf(batch, field).n > 0);
  const columns: PrintedColumn<number>[] = [
    { header: 'Statistic', share: 1, cell: (i) => STATISTIC_NAMES[i]! },
    ...measured.map((field) => ({
      header: field.label,
      headerNote: field.unit ? `(${field.unit})` : undefined,
      share: 1,
      // The figures come by field, with all statistics at once, while the table runs by statistic.
      // So each row is just an index, which picks one figure from every field.
      cell: (i: number) => shownFigures(batch, field)[i]!,
    })),
  ];
  const rows = STATISTICS.map((_, i) => i);
  return measured.length > 0
    ? [titledPart('Per-round statistics', tablePart(columns, rows, TABLE_LOOK))]
    : [];
}

function artifactLine({ kind, uri, caption, createdAt }: ReloadArtifactReference): string {
  // Takes what follows the last slash of either kind: “photos/box-7.jpg” gives “box-7.jpg”. An
  // empty address, or one that ends with a slash, leaves nothing there, and the kind stands in.
  const file = uri.trim().split(/[/\\]/).at(-1) || kind;
  const label = caption ? `${caption} (${file})` : file;
  return element('li', {}, bold(kind), escapeHtml(` - ${label} ${paperTime(createdAt)}`));
}

function provenance({
  artifactRefs,
  schemaVersion,
  template,
  createdAt,
  updatedAt,
}: ReloadRecordBatch): Part {
  // Zero or less while all artifacts fit, and then no line about more is added. Ten artifacts give
  // eight lines and “+ 2 additional linked artifacts”.
  const more = artifactRefs.length - MOST_ARTIFACTS;
  const lines = artifactRefs.slice(0, MOST_ARTIFACTS).map(artifactLine);
  if (lines.length === 0) lines.push('<li>No linked photos, worksheets, or exports.</li>');
  if (more > 0) lines.push(`<li>+ ${more} additional linked artifact${plural(more)}</li>`);
  // The height has to follow this content. The nine lines of ten artifacts fill five rows in two
  // columns, and with two more for the paragraphs that makes seven line heights, besides the
  // heading and the gaps.
  const html = box(
    'provenance',
    element('h2', {}, 'Artifacts and provenance'),
    element('ul', {}, ...lines),
    paragraph(
      escapeHtml(
        `Record schema ${schemaVersion}; template ID ${template.id}; created ${paperTime(createdAt)}; last updated ${paperTime(updatedAt)}.`,
      ),
    ),
    paragraph(
      'This report is a reloading record only. Creating, sharing, or printing it does not change calculator inputs, ballistic calibration, or a ballistic solution.',
    ),
  );
  // Two columns of files, and two paragraphs.
  return block(html, GAP_MM + 3 + HEADING_MM + (Math.ceil(lines.length / 2) + 2) * textMm('', 0));
}
