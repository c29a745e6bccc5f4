/*
 * Builds the printable HTML report of what the runs of a revision showed: a summary, the history
 * of captures, tables and graphs for each analysis, and a section for each AI audit. Content is
 * first gathered as parts with a height in millimetres, then flowed into pages of body height, and
 * createDevelopmentResultsHtml lets neighbouring sections share a page before it wraps the whole.
 * Values stay in their stored units, and helpers that are handed the units add the chosen ones.
 * Runs and analyses are read against the revision that planned them, found with plannedBy, which
 * may differ from the report's own.
 */
import type { DocumentSettings } from '../../../document/local-data';
import { element, escapeHtml } from '../../../paper/markup';
import { block, flowing, headed, type Part, pieces } from '../../../paper/page-flow';
import { longTextTablePart, type TextColumn } from '../../../paper/printed-table';
import { measured, numbered, type ReportPage, sharingPages, titled } from '../../../paper/report-pages';
import { paperTime } from '../../../shared/times';
import {
  angleBeside,
  chosenUnit,
  distanceText,
  onTargetBeside,
  temperatureText,
} from '../../../shared/units';
import { onTargetInChosenUnits, withChosenUnits } from '../../../shared/units-in-text';
import { candidateCharge, candidateStatus } from '../../model/analysis/candidate-charge';
import { toldCycles } from '../../model/analysis/function-cycles';
import { distanceOf } from '../../model/analysis/input';
import { runsShot, stateOf } from '../../model/analysis/run-evidence';
import { type ToldPoint, type ToldVelocities, toldPoints } from '../../model/analysis/told-velocities';
import { runWithout, takenBackShots } from '../../model/evidence/taken-back';
import { labelText, ownWords, quoted, variedAt, variedText } from '../../model/plans/point-words';
import { revisionName } from '../../model/plans/revision-words';
import { ladderWarning, roundCharges, stepChargeText } from '../../model/plans/round-charge';
import type {
  DevelopmentAiAudit,
  DevelopmentAnalysis,
  DevelopmentNumericSummary,
} from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { PointNames } from '../../run-editor/points';
import { shownShotTime } from '../../run-editor/run-times';
import { velocityStatistics } from '../../run-editor/velocities';
import { DEVELOPMENT_CAPTURE_METRIC_LABELS, effectiveDevelopmentCaptureFields } from './captures';
import { type CaptureRow, captureRows, pointRows, recordedPoints, STORED_UNITS } from './columns';
import { graph } from './graph';
import { leftOutShots } from './left-out';
import type { DevelopmentReportModel } from './report-model';
import {
  developmentReport,
  HEADING_MM,
  heading,
  listPart,
  recipe,
  responsibility,
  textMm,
} from './report-page';
import { BODY_MM, GRAPH_MM } from './report-style';
import { groupText, twoDecimalText as shown } from './report-texts';
import { isPassedOver, namesIn, plannedBy, revisionsIn } from './revision-records';

/** What the runs of a revision showed, with the chosen units beside the stored ones. Without an analysis nothing is interpreted. */
export function createDevelopmentResultsHtml(
  model: DevelopmentReportModel,
  units: DocumentSettings = STORED_UNITS,
): string {
  // The order of this list is the order on paper. Without captures, analyses or audits their
  // entries are empty and no page is printed for them, but the summary is there even for a
  // revision that has no runs.
  const pages = [
    ...section('RESULTS SUMMARY', summaryParts(model, units)),
    ...captureHistoryPages(model, units),
    ...model.analyses.flatMap((analysis) => analysisPages(model, analysis, units)),
    ...model.aiAudits.flatMap((audit) => section('OPTIONAL AI AUDIT', auditParts(model, audit, units))),
  ];
  // The room is the same BODY_MM.height that the sections were flowed into. With another figure
  // here, sections would be joined for a page of a different size than the one they were cut for.
  return developmentReport(model, sharingPages(pages, { roomMm: BODY_MM.height, headingMm: HEADING_MM }));
}

/** The next one begins on its page where that has room. */
const section = (title: string, parts: readonly Part[]): readonly ReportPage[] =>
  measured(titled(title, flowing(parts, BODY_MM.height)), parts);

/**
 * Gathers the first section in reading order. The model may come without others and roundNotes, so
 * both fall back to something empty and the lookups below work without further checks.
 */
function summaryParts(model: DevelopmentReportModel, units: DocumentSettings): Part[] {
  const { runs, analyses, revision, others = [], roundNotes = {} } = model;
  // Looks in the revision that planned the run, not in the report's own, because a step id from
  // another revision need not exist here. It is undefined if that revision has no such step.
  const stepOf = (run: (typeof runs)[number]) =>
    plannedBy(model, run).steps.find(({ id }) => id === run.stepId);
  // Empty for a run whose revision isn't among the others. For the rest it gives the separator
  // along with the name, so it can be appended to the line as it is.
  const plannedIn = ({ revisionId }: (typeof runs)[number]) =>
    others
      .filter(({ id }) => id === revisionId)
      .map((each) => ` · ${revisionName(each, revision)}`)
      .join('');
  const rowsOf = pointRows(model);
  // Used for the time of each run: runWithout gets these shots, so the time shown comes from the
  // run without what was taken back.
  const takenBack = takenBackShots(model.dispositions);
  const leftOut = leftOutShots(model, units);
  // Compares with null instead of testing for truth, so a distance of 0 is still printed as a
  // number. This local function hides the imported distanceOf, which ofStep uses, within
  // summaryParts.
  const distanceOf = ({ distanceM }: (typeof runs)[number]) =>
    distanceM === null ? 'distance not entered' : withChosenUnits(`${shown(distanceM)} m`, units);
  // Of the points, just those with an entry in roundNotes under this run and test point are named
  // in the note, after the conditions. What gets printed is the name from pointRows; roundNotes
  // serves here to pick the points, and its own text isn't read.
  const runLines = runs.map((run) => ({
    note: [
      conditions(run, units),
      ...rowsOf(run)
        .filter(({ result }) => roundNotes[run.id]?.[result.testPointId])
        .map(({ name }) => name),
    ]
      .filter(Boolean)
      .join('; '),
    lead: run.label,
    text: `· ${stateOf(run, stepOf(run), { ...model, developmentBatches: [] })} · ${shownShotTime(runWithout(run, takenBack)) || 'date not entered'} · ${distanceOf(run)}${plannedIn(run)}${isPassedOver(run, model) ? ' · not counted in the analysis' : ''}`,
  }));
  // The box of runs is printed even when it is empty, with a sentence saying so, while the box of
  // what was left out disappears without entries. Without an analysis one paragraph stands where
  // the candidates would be.
  return [
    recipe(model),
    ...chargesOfRuns(model),
    listPart(runLines, {
      title: 'RUNS INCLUDED',
      box: 'box',
      none: 'No run results entered. The plan remains valid and may be resumed later.',
    }),
    ...shotsAndVelocities(model, units),
    ...(leftOut.length > 0
      ? [listPart(leftOut, { title: 'LEFT OUT, AND WHY', box: 'box', columns: 2 })]
      : []),
    ...(analyses.length > 0
      ? analyses.map((analysis) => candidates(model, analysis, units))
      : [paragraph('No frozen deterministic analysis selected.')]),
    responsibility(model),
  ];
}

/** The powder in the rounds of each step that varied something else. */
function chargesOfRuns({ runs, warnings, ...revisions }: DevelopmentReportModel): Part[] {
  // The ids of the steps that have a run. The set is used up below: delete answers true the first
  // time an id is asked for and false afterwards, so a step planned in two revisions is told from
  // the first one that revisionsIn lists, and a step without runs isn't told at all.
  const shot = new Set(runs.map(({ stepId }) => stepId));
  const lines = revisionsIn(revisions).flatMap((revision) =>
    revision.steps.flatMap((step) => {
      // Told once, whichever revisions have planned it.
      const text = shot.delete(step.id) && stepChargeText(revision, step, warnings);
      // An empty list makes flatMap drop the step, both when it was already told or not shot and
      // when stepChargeText has nothing to say.
      return text ? { lead: step.name, text: `· ${text}` } : [];
    }),
  );
  return lines.length > 0 ? [listPart(lines, { title: 'POWDER CHARGES', box: 'box' })] : [];
}

/** In which conditions a run was shot, and what its owner noted of it. */
function conditions(run: DevelopmentRun, units: DocumentSettings): string {
  // The temperatures are compared with null because 0 °C is a real reading that a test for truth
  // would drop. The other fields may be empty and then fall out in the filter, so no separator is
  // left standing alone.
  const { ambientTemperatureC: air, ammunitionTemperatureC: ammunition, boreState, shooter } = run;
  return [
    air !== null && temperatureText(air, units),
    ammunition !== null && `ammunition ${temperatureText(ammunition, units)}`,
    run.wind,
    boreState !== 'unknown' && `${boreState} bore`,
    run.muzzleDevice,
    shooter && `shot by ${shooter}`,
    run.notes && quoted(run.notes),
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * What was fired and measured at each test point, shot by shot: whoever keeps the paper compares it with what was written down. A
 * chronograph may have missed some.
 */
function shotsAndVelocities(model: DevelopmentReportModel, units: DocumentSettings): Part[] {
  // Makes one row of texts for each recorded point. A value that is missing becomes an empty text
  // and not a dash or a zero, because the filter for known rows below relies on it.
  const rows = recordedPoints(model, model.runs).map(({ run, name, shots, result, excludedGroup }) => {
    const measured = shots.filter(({ shot }) => shot.velocityFps !== null);
    // Maps a null velocity to an empty list, which flatMap drops. The shots handed in have a
    // velocity already, so this mostly tells the type checker that the result holds numbers.
    const velocitiesOf = (some: typeof measured) => some.flatMap(({ shot }) => shot.velocityFps ?? []);
    const listed = (some: typeof measured) =>
      some.length > 0 ? withChosenUnits(`${velocitiesOf(some).map(shown).join(', ')} fps`, units) : '';
    // Excluded shots leave the Velocities column and the statistics, but stay on paper under Left
    // out. A shot is in one of the two lists, so no velocity is printed twice.
    const counted = measured.filter(({ excluded }) => !excluded.velocity);
    const uncounted = measured.filter(({ excluded }) => excluded.velocity);
    // Under the heading Group the word would be said twice, so it is cut off here. It is put back
    // for the column Left out, where a group stands beside velocities and has to be told from
    // them.
    const group = groupText(result, units).replace(/^group /, '');
    const { functionObservations: cycles } = result;
    // With one run its label stays blank, which makes telling drop the Run column. A count of 0
    // fired becomes blank too, so a point that was planned but not shot doesn't count as known.
    return {
      point: name,
      run: model.runs.length > 1 ? run.label : '',
      fired: result.actualShotsFired || '',
      group: excludedGroup ? '' : group,
      velocities: listed(counted),
      statistics: counted.length > 0 ? velocityStatistics(velocitiesOf(counted), units) : '',
      leftOut: [excludedGroup && group && `group ${group}`, listed(uncounted)].filter(Boolean).join(', '),
      cycles: cycles.length > 0 ? toldCycles(cycles) : '',
    };
  });
  // Point and run are set aside because they are filled in for points without results as well. A
  // row stays if at least one of its other cells says something.
  const known = rows.filter(({ point: _, run: __, ...told }) => Object.values(told).some(Boolean));
  const columns: TextColumn<(typeof rows)[number]>[] = [
    { header: 'Point', share: 1.2, text: ({ point }) => point },
    { header: 'Run', share: 1.2, text: ({ run }) => run },
    { header: 'Fired', share: 0.5, text: ({ fired }) => fired },
    { header: 'Group', text: ({ group }) => group },
    { header: 'Velocities', share: 2, text: ({ velocities }) => velocities },
    { header: 'Average and spread', share: 2, text: ({ statistics }) => statistics },
    { header: 'Left out', text: ({ leftOut }) => leftOut },
    { header: 'Function', text: ({ cycles }) => cycles },
  ];
  // Columns are chosen after the rows, so a column that was filled just in a dropped row doesn't
  // survive. Without known rows this table is empty and isn't used below.
  const shownTable = table(telling(columns, known), known, { none: '' });
  return known.length > 0
    ? [headed(heading('SHOTS, GROUPS AND VELOCITIES'), HEADING_MM + 2, shownTable)]
    : [];
}

/** Whose numbers these are, where several steps have some. */
const ofStep = (
  title: string,
  model: DevelopmentReportModel,
  analysis: DevelopmentAnalysis,
  units: DocumentSettings,
): string => {
  // Adds to a section title what sets it apart from its neighbours. With a single analysis there
  // is no step and no distance; the name of the revision is added whenever it isn't the report's
  // own.
  const { revision, analyses, runs } = model;
  const planned = plannedBy(model, analysis);
  // The order of a step counts from zero, so the step with order 0 is printed as STEP 1.
  const step = analyses.length > 1 && planned.steps.find(({ id }) => id === analysis.stepId);
  const analysed = runs.filter(({ id }) => analysis.selectedRunIds.includes(id));
  // Reads the distance from the runs this analysis selected, passed through runsShot with the
  // dispositions, and not from all runs in the report, which may have been shot at other
  // distances.
  const distanceM = distanceOf(runsShot(analysed, model.dispositions));
  return [
    title,
    step && `STEP ${step.order + 1}`,
    // Sizes on a target grow with it.
    step && distanceM && distanceText(distanceM, units),
    planned.id !== revision.id && revisionName(planned, revision).toUpperCase(),
  ]
    .filter(Boolean)
    .join(' · ');
};

function candidates(
  model: DevelopmentReportModel,
  analysis: DevelopmentAnalysis,
  units: DocumentSettings,
): Part {
  const { warnings } = model;
  const revision = plannedBy(model, analysis);
  const step = revision.steps.find(({ id }) => id === analysis.stepId);
  // If the step is no longer found in its revision there are no charges to look in, and a
  // candidate is printed under its title unless candidateCharge finds a charge without them.
  const charges = step ? roundCharges(revision, step, warnings) : [];
  return listPart(
    analysis.candidates.map((candidate) => {
      const { title, finding } = candidate;
      const charge = candidateCharge(candidate, charges);
      return {
        lead: charge ? `${title} · ${charge}` : title,
        text: withChosenUnits(finding, units, ownWords(analysis.pointAnalyses)),
        note: candidateStatus(candidate, step),
      };
    }),
    {
      title: ofStep('DETERMINISTIC CANDIDATES', model, analysis, units),
      box: 'box cards',
      columns: 2,
      none: 'No candidate detected.',
    },
  );
}

/**
 * The height is reckoned from the plain text, because an escaped character such as &lt; takes the
 * room of one letter on paper and not of four.
 */
const paragraph = (text: string): Part =>
  block(element('p', {}, escapeHtml(text)), textMm(text, BODY_MM.width));

const pair = (a: number | null, b: number | null): string => `${shown(a)} / ${shown(b)}`;

/** In fps, as everything is stored, behind the unit that was chosen. */
function velocities(values: readonly (number | null)[], units: DocumentSettings): string {
  // Leaves the unit away when there is no value at all. With fps behind the dashes, telling would
  // take the cell for a statement and keep a column that has nothing in it.
  if (values.every((fps) => fps === null)) return values.map(shown).join(' / ');
  // In a list with some values, a missing one is a dash, so the places keep their meaning: null
  // and 20 read as a dash, a slash and 20 fps. The spaces are non-breaking, which keeps the
  // numbers and their unit on one line.
  const told = (tell: (fps: number) => unknown, unit: string) =>
    `${values.map((fps) => (fps === null ? '-' : tell(fps))).join('\u00a0/\u00a0')}\u00a0${unit}`;
  const [chosen, stored] = [chosenUnit('fps', units), told(shown, 'fps')];
  // With a chosen unit that one comes first and the stored fps follow in brackets; without one the
  // fps stand alone. Both are made from the same stored values, so rounding one doesn't affect the
  // other.
  return chosen ? `${told(chosen.show, chosen.name)} (${stored})` : stored;
}

/**
 * Several cells fall back to words, such as manual or No effective fields. To telling that is
 * content, so these columns remain even if no capture has a value for them.
 */
const historyColumns = (units: DocumentSettings): readonly TextColumn<CaptureRow>[] => [
  { header: 'Run', text: ({ run }) => run.label },
  { header: 'Point', text: ({ name }) => name },
  { header: '#', share: 0.4, text: ({ position }) => position },
  { header: 'Captured', share: 1.7, text: ({ capture }) => paperTime(capture.capturedAt) },
  { header: 'Source', share: 0.8, text: ({ capture }) => capture.source },
  { header: 'Reference', text: ({ capture }) => capture.sourceReference || 'manual' },
  {
    header: 'Group mm / MOA',
    // The stored millimetres and MOA come first as a pair, then whatever the chosen units add. A
    // missing angle is handed over as an empty list, since angleBeside isn't given null here.
    text: ({ capture: { groupSizeMm, groupSizeMoa } }) =>
      pair(groupSizeMm, groupSizeMoa) +
      onTargetBeside(groupSizeMm, units) +
      angleBeside(groupSizeMoa ?? [], units),
  },
  { header: 'Mean radius', share: 0.8, text: ({ capture }) => shown(capture.meanRadiusMm) },
  { header: 'Centroid X / Y', text: ({ capture }) => pair(capture.centroidXmm, capture.centroidYmm) },
  {
    header: 'Summary V',
    share: 0.8,
    text: ({ capture }) => velocities([capture.summaryAverageVelocityFps], units),
  },
  {
    header: 'ES / SD',
    // Spread first and deviation second, as the header says. The columns of the analysis have them
    // the other way round, so the two tables can't share one cell function.
    text: ({ capture }) => velocities([capture.summaryEsFps, capture.summarySdFps], units),
  },
  {
    header: 'Effective current fields',
    share: 2.2,
    text: ({ states }) =>
      effectiveDevelopmentCaptureFields(states)
        .map((field) => DEVELOPMENT_CAPTURE_METRIC_LABELS[field])
        .join(', ') || 'No effective fields',
  },
  { header: 'Notes', share: 2.2, text: ({ capture }) => capture.notes },
];

/**
 * Goes to the history table as its mostRows. The other tables in this report set no such limit.
 */
const CAPTURES_A_PAGE = 10;
const LEDGER =
  'Immutable summary-capture ledger. Effective fields are resolved independently, so a later partial capture does not supersede an older value it did not record. Mean radius is a retained reviewed scalar here; it is not recomputed from coordinates or shot dispositions.';

/**
 * The lead is written as markup and the text is escaped, so lead is meant for fixed words and
 * anything that was typed in belongs in text. The height is measured from both together in the
 * narrower width.
 */
const note = (text: string, lead = ''): Part =>
  block(
    element('p', { class: 'note' }, lead && `<b>${lead}</b> `, escapeHtml(text)),
    textMm(`${lead} ${text}`, BODY_MM.width - 3) + 2,
  );

const table = <Row>(
  columns: readonly TextColumn<Row>[],
  rows: readonly Row[],
  look: { none: string; mostRows?: number },
) => longTextTablePart(columns, rows, { widthMm: BODY_MM.width, ...look });

/** Every capture, also those that gave way to a later one. */
export function captureHistoryPages(
  model: Pick<DevelopmentReportModel, 'revision' | 'others' | 'runs' | 'warnings' | 'roundNotes'>,
  units: DocumentSettings = STORED_UNITS,
): readonly ReportPage[] {
  // Walks from runs to their points to the captures of each point, so the rows keep that order.
  // Without any capture there are no pages, not even one with the explanation.
  const rows = model.runs.flatMap(pointRows(model)).flatMap(captureRows);
  if (rows.length === 0) return [];
  const history = table(telling(historyColumns(units), rows), rows, { none: '', mostRows: CAPTURES_A_PAGE });
  const below = [note(LEDGER)];
  // The note is handed to flowing as what stands below the table, and again to measured, so pages
  // and height are reckoned from the same parts. A change to one call has to be made in the other.
  const bodies = flowing([history], BODY_MM.height, { below });
  return measured(numbered('APPEND-ONLY SUMMARY HISTORY', bodies), [history, ...below]);
}

/** Without those in which no row says anything. */
const telling = <Row>(columns: readonly TextColumn<Row>[], rows: readonly Row[]): TextColumn<Row>[] =>
  columns.filter(({ text }) => rows.some((row) => /[^-/\s]/.test(String(text(row)))));

const averageGroup = ({ n, mean }: DevelopmentNumericSummary, units: DocumentSettings): string =>
  `${n} / ${shown(mean)}${onTargetBeside(mean, units)}`;
const averageVelocity = ({ n, mean }: ToldVelocities, units: DocumentSettings): string =>
  `${n ?? '-'} / ${velocities([mean], units)}`;
/**
 * Deviation first, then extreme spread, matching the headers SD / ES. The mark is added when the
 * told spread is flagged as a lower bound.
 */
const spread = (
  { sampleStandardDeviation, extremeSpread, isSpreadAtLeast }: ToldVelocities,
  units: DocumentSettings,
): string =>
  `${velocities([sampleStandardDeviation, extremeSpread], units)}${isSpreadAtLeast ? ' (ES at least)' : ''}`;

const pointColumns = (names: PointNames, units: DocumentSettings): readonly TextColumn<ToldPoint>[] => [
  { header: 'Point', text: (point) => labelText(point.label, variedAt(point)) },
  {
    header: 'Value',
    // Tests value against null and not for truth, so a value that is 0 or an empty text still
    // counts. A point with neither quantity nor value gets a blank cell, even if names has an
    // entry for it.
    text: (point) =>
      point.quantity || point.value !== null ? (names.get(point.testPointId) ?? variedText(point)) : '',
  },
  { header: 'Runs', text: ({ runCount }) => runCount },
  { header: 'Raw group n / mean mm', text: ({ rawGroupSizeMm }) => averageGroup(rawGroupSizeMm, units) },
  {
    header: 'Current/curated group n / mean mm',
    text: ({ curatedGroupSizeMm }) => averageGroup(curatedGroupSizeMm, units),
  },
  { header: 'Raw velocity n / avg', text: ({ rawVelocity }) => averageVelocity(rawVelocity, units) },
  { header: 'Raw SD / ES', text: ({ rawVelocity }) => spread(rawVelocity, units) },
  {
    header: 'Curated velocity n / avg',
    text: ({ curatedVelocity }) => averageVelocity(curatedVelocity, units),
  },
  { header: 'Curated SD / ES', text: ({ curatedVelocity }) => spread(curatedVelocity, units) },
  {
    header: 'Excluded V / impact',
    text: ({ excludedVelocityCount, excludedImpactCount }) =>
      `${excludedVelocityCount} / ${excludedImpactCount}`,
  },
];

const FORMULAS =
  'Velocity SD is sample SD (n−1) from raw shot velocities; ES is maximum minus minimum and is always shown with n. Summary metrics use the latest/effective capture once, so corrected versions never inflate n. The separate history table retains every superseded capture. Curated applies explicit user dispositions; TallowVane never automatically removes a flyer or statistical outlier.';

function analysisPages(
  model: DevelopmentReportModel,
  analysis: DevelopmentAnalysis,
  units: DocumentSettings,
): ReportPage[] {
  // These warnings belong to the model and go into charges, graphs and names. They are renamed
  // because analysis.warnings is a separate list, printed as text at the end of the first section.
  const { runs, dispositions, warnings: ofCharges } = model;
  const revision = plannedBy(model, analysis);
  // The table and both graphs are fed from this one list, so they can't disagree about a point.
  const points = toldPoints(analysis, runs, dispositions);
  const step = revision.steps.find(({ id }) => id === analysis.stepId);
  const warning = step ? ladderWarning(roundCharges(revision, step, ofCharges)) : '';
  const above = warning && element('p', { class: 'warning' }, escapeHtml(warning));
  // Gives no page when graph returns nothing to draw. The title is built by ofStep like that of
  // the table, so both name the same step and distance.
  const overview = (title: string, metric: 'velocity' | 'group'): ReportPage[] => {
    const drawn = graph(points, metric, units, ofCharges);
    // The warning stands above the drawing, so its height is added to that of the graph. Left out,
    // the page would be taken for shorter than it is and could be joined with a section that no
    // longer fits.
    const heightMm = GRAPH_MM + (warning ? textMm(warning, BODY_MM.width, 10) : 0);
    return drawn ? [{ title: ofStep(title, model, analysis, units), body: above + drawn, heightMm }] : [];
  };
  return [
    ...section(ofStep('RAW + CURATED RESULTS', model, analysis, units), [
      table(pointColumns(namesIn(model, ofCharges), units), points, {
        none: 'No results entered.',
      }),
      note(FORMULAS, 'FORMULAS AND PROVENANCE'),
      listPart(
        analysis.warnings.map((text) => ({
          text: onTargetInChosenUnits(text, units, ownWords(analysis.pointAnalyses)),
        })),
        { title: 'WARNINGS / LIMITATIONS', none: 'No additional analysis warnings.' },
      ),
    ]),
    ...overview('VELOCITY OVERVIEW', 'velocity'),
    ...overview('GROUP-SIZE OVERVIEW', 'group'),
  ];
}

function auditParts(
  model: DevelopmentReportModel,
  audit: DevelopmentAiAudit,
  units: DocumentSettings,
): Part[] {
  // An audit isn't tied to a single analysis here, so the own words are collected from the points
  // of every analysis in the model.
  const names = ownWords(model.analyses.flatMap(({ pointAnalyses }) => pointAnalyses));
  // Used for the summary, the claims and the rationales. Title, action and limitations are printed
  // without added units.
  const told = (text: string) => withChosenUnits(text, units, names);
  const { title, summary, claims, suggestions, limitations } = audit;
  // Title and summary are cut by pieces into several blocks, each with its own height, so a long
  // text can be broken between pages and needn't fit on one.
  return [
    block('<p class="badge">OPTIONAL AI INTERPRETATION · READ ONLY</p>', 4),
    ...pieces(title).map((text) =>
      block(element('p', { class: 'audit-title' }, escapeHtml(text)), textMm(text, BODY_MM.width, 10) + 1),
    ),
    ...pieces(told(summary)).map(paragraph),
    listPart(
      claims.map(({ severity, text, evidenceRefs }) => ({
        lead: severity.toUpperCase(),
        text: told(text),
        note: `Evidence: ${evidenceRefs.join(', ')}`,
      })),
      { title: 'GROUNDED CLAIMS', columns: 2, none: 'No claims.' },
    ),
    listPart(
      suggestions.map(({ title: lead, rationale, action }) => ({
        lead,
        text: told(rationale),
        note: `Action: ${action}`,
      })),
      { title: 'SUGGESTED USER-REVIEWED DRAFTS', columns: 2, none: 'No suggestions.' },
    ),
    listPart(
      limitations.map((text) => ({ text })),
      { title: 'LIMITATIONS', columns: 2 },
    ),
    responsibility(model),
  ];
}
