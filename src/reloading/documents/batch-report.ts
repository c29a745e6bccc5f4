import { element, escapeHtml } from '../../paper/markup';
import { reportDocument } from '../../paper/report-pages';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { writtenAbove } from '../../records/charges/words';
import { paperTime } from '../../shared/times';
import { weighed } from '../../shared/units';
import { spaced } from '../../shared/words';
import type { ReloadArtifactReference, ReloadRecordBatch } from '../batch/batch-types';
import { toldReview } from '../batch/cell';
import { loadedChargeText, unreviewedText } from '../batch/charge';
import { STATISTICS, shownFigures } from '../batch/statistics-table';
import { type BatchValue, valuesOnSheet } from '../batch/whole-batch';
import { otherNumberOnSheet } from '../editor/inputs';
import { mostHeld } from '../editor/powder-by-weight';
import { labelWithUnit } from '../worksheet/fields';
import { type LongTexts, longTexts } from './long-texts';
import { REPORT_STYLE } from './report-style';
import { orDash, reviewSummary, shownValue } from './report-texts';
import { fieldHeading, roundsTable } from './rounds-table';

/** Who and what a report is for; whatever isn't known is left out. */
export interface ReloadBatchReportContext {
  rifleName?: string;
  loadName?: string;
  cartridgeName?: string;
  /** In its rounds, whatever the load says by now. */
  powderName?: string;
  bulletName?: string;
  primerName?: string;
  brassName?: string;
  /** By its name alone: the notes are read beside it. */
  powder?: string;
  /** Measured of the whole batch, though its worksheet has no column for it. */
  besideSheet?: readonly BatchValue[];
  generatedAt?: string;
  generatedBy?: string;
  /** Published for the powder of the load, in grains, where a development plan says so. */
  publishedMaxGrains?: number;
  bulletWeightGrains?: number;
  /** What the app says of its charge, as a sentence. */
  chargeNotice?: string;
  /** What another phone's version of the batch says in place of this one. */
  toldByOthers?: string;
}

interface Report {
  batch: ReloadRecordBatch;
  context: ReloadBatchReportContext;
  long: LongTexts;
}

const MOST_ARTIFACTS = 8;

const box = (look: string, ...content: string[]): string => element('div', { class: look }, ...content);
const paragraph = (...content: string[]): string => element('p', {}, ...content);
const bold = (value: string | number): string => element('b', {}, escapeHtml(value));
const plural = (count: number): string => (count === 1 ? '' : 's');
const automaticNumber = ({ displayNumber, id }: ReloadRecordBatch): string => displayNumber.trim() || id;

/** The printable record of one batch: a summary, then a page for each page of rounds. */
export function createReloadBatchReportHtml(
  batch: ReloadRecordBatch,
  context: ReloadBatchReportContext = {},
): string {
  const report: Report = { batch, context, long: longTexts() };
  const hasRounds = batch.template.layout === 'individual_rounds';
  const summary = { title: 'BATCH REPORT', body: summaryPage(report) };
  const rounds = (hasRounds ? batch.pages : []).map((page) => {
    const { pageIndex, handwrittenPageNumber } = page;
    const written = otherNumberOnSheet(pageIndex, handwrittenPageNumber);
    const onSheet = written && ` (ON THE SHEET: ${written})`;
    return {
      title: `PER-ROUND RECORD - WORKSHEET ${pageIndex}${onSheet}`,
      body: roundsTable(batch, page, report.long),
    };
  });
  const continued = report.long.pages(CONTINUED_ROOM).map((text) => ({
    title: 'COMPLETE TEXTS',
    body: box('continued', escapeHtml(text)),
  }));
  return reportDocument({
    ...reportHeader(batch, context),
    title: `Batch ${automaticNumber(batch)}`,
    footer: 'Private reloading record - verify all measurements before use.',
    style: REPORT_STYLE,
    pages: [summary, ...rounds, ...continued],
  });
}

const CONTINUED_ROOM = { widthMm: 281, heightMm: 160 };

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

const summaryPage = (report: Report): string =>
  box('cards', identityCard(report), profileCard(report), evidenceCard(report.batch)) +
  box('notes', bold('Batch notes'), noticeText(report), box('text', notesText(report))) +
  box('tables', valuesTable(report), box('table', statisticsTable(report.batch), besideSheetTable(report))) +
  provenance(report.batch);

const NOTES = { widthMm: 275, lines: 4 };

/** The header only has room for a few words. */
const noticeText = ({ context: { chargeNotice: notice }, long }: Report): string =>
  notice
    ? box('warning', escapeHtml(long.fit(notice, { ...NOTES, lines: NOTES.lines / 2 }, 'Powder charge')))
    : '';

const notesText = ({ batch, context: { chargeNotice: notice }, long }: Report): string =>
  escapeHtml(
    long.fit(orDash(batch.notes), { ...NOTES, lines: notice ? NOTES.lines / 2 : NOTES.lines }, 'Batch notes'),
  );

const card = (title: string, ...content: string[]): string =>
  box('card', element('h2', {}, title), ...content);

const facts = ({ long }: Report, entries: [label: string, value: unknown, lines?: number][]): string =>
  element(
    'dl',
    {},
    ...entries.map(([label, value, lines = 2]) => {
      const text = long.fit(orDash(value), { widthMm: 48, lines }, label);
      return element('dt', {}, label) + element('dd', {}, escapeHtml(text));
    }),
  );

/** Where it isn't surely above what is published, and a warning stands in the app. */
export const CHECK_FIRST = 'CHECK THIS CHARGE BEFORE YOU LOAD OR FIRE';

/** What stands beside the charge: who reads the paper doesn't see the app's warnings. */
export function chargeRemarks(
  batch: ReloadRecordBatch,
  context: Pick<
    ReloadBatchReportContext,
    'publishedMaxGrains' | 'bulletWeightGrains' | 'powder' | 'chargeNotice' | 'toldByOthers'
  >,
): string[] {
  const { toldByOthers: others, chargeNotice: notice } = context;
  const above = aboveMaximum(batch, context) || (notice ? CHECK_FIRST : '');
  const disputed = others ? `ANOTHER PHONE SAYS ${others}` : '';
  return [above, disputed, unreviewedText(batch)].filter(Boolean);
}

export const aboveText = (grains: number | null, most: number | undefined): string =>
  most !== undefined && isAboveMaximum(grains ?? 0, most) ? `ABOVE THE PUBLISHED ${weighed(most)}` : '';

function aboveMaximum(
  batch: ReloadRecordBatch,
  { publishedMaxGrains: most, ...context }: Parameters<typeof chargeRemarks>[1],
): string {
  const { grains, byWeight } = mostHeld(batch, context.bulletWeightGrains);
  const above = aboveText(grains, most);
  if (above || most === undefined) {
    return above && byWeight ? `${above} BY THE WEIGHT OF ${byWeight.toUpperCase()}` : above;
  }
  const known = { ...context, published: { mostGrains: most } };
  const written = writtenAbove([batch.lot, batch.notes], known);
  return written ? `“${written.charge}” IN LOT OR NOTES IS ABOVE THE PUBLISHED ${weighed(most)}` : '';
}

const parts = (...told: (string | undefined)[]): string => told.filter(Boolean).join(', ');

const identityCard = (report: Report): string => {
  const { batch, context } = report;
  const remarks = chargeRemarks(batch, context).map((remark) => `(${remark})`);
  return card(
    'Batch identity',
    facts(report, [
      ['Automatic batch number', automaticNumber(batch)],
      ['Handwritten batch number', batch.handwrittenBatchNumber],
      ['Loaded date', paperTime(batch.loadedAt)],
      ['Lot', batch.lot],
      ['Intended rounds', batch.intendedRoundCount],
      ['Measured rounds', batch.aggregate.measuredRoundCount],
      ['Powder charge', [`${loadedChargeText(batch) ?? '-'} gr`, ...remarks].join(' '), 3],
      ['Powder', parts(context.powderName, context.primerName && `primer ${context.primerName}`)],
      ['Bullet', parts(context.bulletName, context.brassName && `brass ${context.brassName}`)],
    ]),
  );
};

const profileCard = (report: Report): string => {
  const { template, updatedAt, createdAt } = report.batch;
  const { rifleName, loadName, cartridgeName, generatedAt, generatedBy } = report.context;
  return card(
    'Profile context',
    facts(report, [
      ['Rifle', rifleName],
      ['Load', loadName],
      ['Cartridge', cartridgeName],
      ['Template', `${template.name} (R${template.revision})`],
      ['Layout', spaced(template.layout)],
      ['Generated', paperTime(generatedAt || updatedAt || createdAt)],
      ['Generated by', generatedBy],
    ]),
  );
};

function evidenceCard(batch: ReloadRecordBatch): string {
  const { populated, unreviewed, doubtful, rejected } = reviewSummary(batch);
  const pageCount = batch.pages.length;
  return card(
    'Evidence status',
    paragraph(
      bold(populated),
      ` populated batch/per-round cells across ${pageCount} worksheet page${plural(pageCount)}.`,
    ),
    paragraph(
      bold(unreviewed),
      ` unreviewed import cell${plural(unreviewed)}; `,
      bold(doubtful),
      ' below 80% confidence; ',
      bold(rejected),
      ' rejected.',
    ),
    paragraph(
      '* = review required. A percentage marks low transcription confidence. Rejected and unreviewed numeric values are not included in the recorded aggregate.',
    ),
  );
}

const row = (...cells: string[]): string => element('tr', {}, ...cells);
const heading = (text: string): string => element('th', {}, escapeHtml(text));
const cell = (text: string, look?: string): string => element('td', { class: look }, escapeHtml(text));

const table = (title: string, headings: readonly string[], rows: readonly string[]): string =>
  box('table', element('h2', {}, title), element('table', {}, row(...headings), ...rows));

const valuesTable = ({ batch, long }: Report): string =>
  table(
    'Batch-level values',
    ['Field', 'Recorded / proposed value', 'Evidence status'].map(heading),
    valuesOnSheet(batch).map(({ field, cell: value }) => {
      const name = labelWithUnit(field);
      return row(
        cell(long.fit(name, { widthMm: 29, lines: 2 }, 'Field')),
        cell(long.fit(shownValue(value), { widthMm: 29, lines: 2 }, name)),
        cell(spaced(toldReview(value) ?? '-')),
      );
    }),
  );

const STATISTIC_NAMES = ['N', 'Average', 'Sample SD', 'ES', 'Min', 'Max'];

const statisticsTable = (batch: ReloadRecordBatch): string =>
  table(
    'Per-round statistics',
    [heading('Statistic'), ...batch.template.fields.map(fieldHeading)],
    STATISTICS.map((_, i) =>
      row(
        heading(STATISTIC_NAMES[i]!),
        ...batch.template.fields.map((field) =>
          field.kind === 'number' ? cell(shownFigures(batch, field)[i]!) : cell('-', 'none'),
        ),
      ),
    ),
  );

/** Six at most, and there is room beneath the statistics. */
const besideSheetTable = ({ context: { besideSheet = [] } }: Report): string =>
  besideSheet.length > 0
    ? table(
        'Also measured of the whole batch',
        besideSheet.map(({ field }) => fieldHeading(field)),
        [row(...besideSheet.map((value) => cell(shownValue(value.cell))))],
      )
    : '';

function artifactLine({ kind, uri, caption, createdAt }: ReloadArtifactReference): string {
  const file = uri.trim().split(/[/\\]/).at(-1) || kind;
  const label = caption ? `${caption} (${file})` : file;
  return element('li', {}, bold(kind), escapeHtml(` - ${label} ${paperTime(createdAt)}`));
}

function provenance({ artifactRefs, schemaVersion, template, createdAt, updatedAt }: ReloadRecordBatch) {
  const more = artifactRefs.length - MOST_ARTIFACTS;
  const lines = artifactRefs.slice(0, MOST_ARTIFACTS).map(artifactLine);
  if (lines.length === 0) lines.push('<li>No linked photos, worksheets, or exports.</li>');
  if (more > 0) lines.push(`<li>+ ${more} additional linked artifact${plural(more)}</li>`);
  return box(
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
}
