/*
 * Turns the records of one revision into a finished XLSX workbook, together with its file name,
 * hash and sheet names. The records are first checked for scope and the runs sorted. Six sheets
 * are then laid out as plain rows of cells, written to bytes, and those bytes are opened again to
 * read the sheet names back. Work proceeds as a generator, so a caller can show progress and pause
 * between steps. A sheet is either given its rows directly or built from a column map, whose keys
 * are the headers and whose functions fill the cells.
 */
import type { WorkbookLook } from '../../../paper/workbook/look';
import type { CellValue, WorkbookSheet } from '../../../paper/workbook/sheet';
import { workbookSteps, XLSX_MIME } from '../../../paper/workbook/workbook';
import { asPart, type ShownSteps } from '../../../shared/in-slices';
import { sha256Bytes } from '../../../shared/sha256';
import type { AllUnits } from '../../../shared/units';
import { toldCycles } from '../../model/analysis/function-cycles';
import { toldPoints } from '../../model/analysis/told-velocities';
import { stepChargeText } from '../../model/plans/round-charge';
import { bulletName } from '../../model/plans/workspace';
import type { DevelopmentRun } from '../../model/records/run-types';
import { newest } from '../../model/values/newest';
import { shownRunTime, shownShotTime } from '../../run-editor/run-times';
import { type Columns, type PointRow, recordedPoints, STORED_UNITS, withChosenVelocities } from './columns';
import { reportFileName } from './file-names';
import { recipeCells } from './report-texts';
import {
  inOrderOfMaking,
  isPassedOver,
  namesIn,
  type RevisionRecords,
  requireRunsOfRevision,
} from './revision-records';
import { checkedSheetNames } from './workbook-check';
import {
  CAPTURE_COLUMNS,
  DISPOSITION_COLUMNS,
  FORMULA_VERSION,
  METRIC_COLUMNS,
  METRICS,
  metricRows,
  SHOT_COLUMNS,
  shotRows,
} from './workbook-tables';

export const DEVELOPMENT_RESULTS_XLSX_MIME = XLSX_MIME;

/**
 * The hash covers exactly these bytes, and the sheet names are those read back from them, not
 * those that were asked for.
 */
export interface DevelopmentResultsXlsx {
  readonly bytes: Uint8Array;
  readonly fileName: string;
  readonly mediaType: string;
  readonly sha256: string;
  readonly sheetNames: readonly string[];
}

const BODY = { name: 'Aptos', sizePt: 10 };
const LINE = 'D5E0E8';

const LOOK: WorkbookLook = {
  font: BODY,
  cells: {
    body: { line: LINE, align: { vertical: 'top', wraps: true } },
    header: {
      font: { ...BODY, isBold: true, colour: 'FFFFFF' },
      fill: '15364F',
      line: LINE,
      align: { vertical: 'center', wraps: true },
    },
    number: { line: LINE },
  },
  columnWidth: 18,
  rowHeightPt: 18,
};

/**
 * One text serves all three refusals, so the message alone does not tell whether a run, an
 * analysis or another input was foreign.
 */
const FOREIGN = 'Results XLSX input crosses its account, rifle/projectile, plan, or revision boundary.';

/** How much of the time goes into making it; the rest goes into opening it again. */
const MAKING = 0.75;

/** All that the runs of a revision recorded, as a workbook. It is opened again before anybody else may have it. */
export function* createDevelopmentResultsXlsx(
  records: RevisionRecords,
  units: AllUnits = STORED_UNITS,
): ShownSteps<DevelopmentResultsXlsx> {
  const { plan, revision, analyses } = records;
  // Foreign records throw here, before any sheet is built. Sorting by creation time and then by id
  // keeps the run numbers in the summary the same, whatever order the records came in.
  const runs = inOrderOfMaking(
    requireRunsOfRevision(records, { inputs: FOREIGN, run: FOREIGN, analysis: FOREIGN }),
  );
  // The creation time comes from the records, not from the clock: that of the newest analysis, or
  // of the revision where there is no analysis.
  const making = workbookSteps({
    title: `${plan.title} results`,
    description: 'Raw and curated shots, metrics, provenance, formulas, n, units and limitations.',
    createdAt: (newest(analyses) ?? revision).createdAt,
    sheets: workbookSheets(records, runs, units),
    look: LOOK,
  });
  // Progress of the writing is fitted into 0 to 0.75; the check below takes up from there to 1.
  const bytes = yield* asPart(making, 0, MAKING);
  // The members are evaluated in order, so the check runs last. If it throws, the caller gets no
  // object and thus no bytes.
  return Object.freeze({
    bytes,
    fileName: reportFileName('results', records, 'xlsx'),
    mediaType: XLSX_MIME,
    sha256: sha256Bytes(bytes),
    sheetNames: yield* asPart(checkedSheetNames(bytes), MAKING, 1),
  });
}

function workbookSheets(
  records: RevisionRecords,
  runs: readonly DevelopmentRun[],
  units: AllUnits,
): WorkbookSheet[] {
  const { dispositions, analyses, warnings } = records;
  // A point that several revisions name keeps the name from the main revision.
  const names = namesIn(records, warnings);
  const points = recordedPoints(records, runs);
  // Dispositions may concern runs of revisions that are left out here. The history keeps only
  // those whose run is among the counted ones.
  const runIds = new Set(runs.map(({ id }) => id));
  const history = inOrderOfMaking(dispositions).filter(({ runId }) => runIds.has(runId));
  return [
    sheet('Summary', [32, 92], [['field', 'value'], ...summaryRows(records, runs)]),
    table('Shots raw-curated', 24, withChosenVelocities(SHOT_COLUMNS, units), shotRows(points, dispositions)),
    table(
      'Metrics raw-curated',
      24,
      METRIC_COLUMNS,
      analyses.flatMap((analysis) =>
        metricRows(analysis, toldPoints(analysis, runs, dispositions), names, units),
      ),
    ),
    table(
      'Capture provenance',
      25,
      withChosenVelocities(CAPTURE_COLUMNS, units),
      points.flatMap(({ captures }) => captures),
    ),
    table('Disposition history', 28, DISPOSITION_COLUMNS, history),
    sheet(
      'Formula register',
      [28, 28, 18, 75],
      [
        ['formula_id', 'version', 'applies_to', 'definition_and_limit'],
        ...METRICS.map(({ formula, metric, definition }) => [formula, FORMULA_VERSION, metric, definition]),
      ],
    ),
  ];
}

/**
 * The first row has to be the header: it is the one marked as such, frozen and given the filter.
 */
const sheet = (name: string, widths: readonly number[], rows: CellValue[][]): WorkbookSheet => ({
  name,
  widths,
  rows,
  headerRows: [1],
  freezeRows: 1,
  autoFilterRow: 1,
});

/**
 * Headers and cells both follow the order in which the keys of the column map were written, so a
 * new column goes wherever its key is placed. Without rows, the sheet still has its header.
 */
function table<Row>(name: string, width: number, columns: Columns<Row>, rows: readonly Row[]): WorkbookSheet {
  const headers = Object.keys(columns);
  const cells = Object.values(columns);
  return sheet(
    name,
    headers.map(() => width),
    [headers, ...rows.map((row) => cells.map((cell) => cell(row)))],
  );
}

/** Told once of each run, as far as somebody has entered it. */
const RUN_FACTS: Columns<DevelopmentRun> = {
  // Each key becomes the end of a field name in the summary, such as run_2_wind, so renaming one
  // renames the field in the workbook.
  name: ({ label }) => label,
  loaded_at: ({ loadedAt }) => shownRunTime(loadedAt),
  shot_at: shownShotTime,
  distance_m: ({ distanceM }) => distanceM,
  ambient_temperature_c: ({ ambientTemperatureC }) => ambientTemperatureC,
  ammunition_temperature_c: ({ ammunitionTemperatureC }) => ammunitionTemperatureC,
  wind: ({ wind }) => wind,
  muzzle_device: ({ muzzleDevice }) => muzzleDevice,
  // An unknown state becomes empty text, which the summary leaves out just like a value nobody
  // entered.
  bore_state: ({ boreState }) => (boreState === 'unknown' ? '' : boreState),
  shooter: ({ shooter }) => shooter,
  notes: ({ notes }) => notes,
};

/** A chronograph may have missed some, of which no other sheet tells. */
const shotsFired = (ofRun: readonly PointRow[]): CellValue =>
  ofRun
    .filter(({ result }) => result.actualShotsFired > 0)
    .map(({ name, result }) => `${name}: ${result.actualShotsFired}`)
    .join('; ');

/**
 * Names only the points with observations, parted by semicolons. Without any, the text is empty
 * and the summary drops the row.
 */
const functionCycles = (ofRun: readonly PointRow[]): CellValue =>
  ofRun
    .filter(({ result }) => result.functionObservations.length > 0)
    .map(({ name, result }) => `${name}: ${toldCycles(result.functionObservations)}`)
    .join('; ');

/**
 * Builds pairs of field and value. Fields that may be absent are spread in as lists of no or one
 * row, so that nothing is left blank in between.
 */
const summaryRows = (records: RevisionRecords, runs: readonly DevelopmentRun[]): CellValue[][] => {
  const { profile, plan, revision, others, analyses, warnings } = records;
  const points = recordedPoints(records, runs);
  const facts: Columns<DevelopmentRun> = {
    ...RUN_FACTS,
    // These two facts need the points of all runs, so they cannot stand in the constant map above;
    // each picks out the points of its own run.
    shots_fired: ({ id }) => shotsFired(points.filter(({ run }) => run.id === id)),
    function_cycles: ({ id }) => functionCycles(points.filter(({ run }) => run.id === id)),
  };
  // All three joined fields go through the analyses in the same order, so the second entry of each
  // belongs to the same analysis.
  const ofAnalyses = (member: 'id' | 'inputFingerprint' | 'analysisFingerprint') =>
    analyses.map((analysis) => analysis[member]).join('|');
  // Recipe labels are made into field names further down: a label like "Case length (mm)" would
  // become case_length_mm_, as each stretch of other characters turns into one underscore.
  return [
    ['report', 'TallowVane load-development raw and curated results'],
    ['profile_id', profile.id],
    ['rifle', profile.rifle.name],
    ['projectile', bulletName(profile.projectile)],
    ['plan_id', plan.id],
    ['plan', plan.title],
    ['revision_id', revision.id],
    ['revision_number', revision.revisionNumber],
    ...(others ? [['other_revision_numbers', others.map((each) => each.revisionNumber).join('|')]] : []),
    ...revision.steps.flatMap((step) => {
      // Steps are counted from 0 in the records and from 1 in the workbook: order 0 gives
      // powder_charge_step_1. A step without a charge text gets no row.
      const charge = stepChargeText(revision, step, warnings);
      return charge ? [[`powder_charge_step_${step.order + 1}`, charge]] : [];
    }),
    ['analysis_id', ofAnalyses('id')],
    ['analysis_input_fingerprint', ofAnalyses('inputFingerprint')],
    ['analysis_fingerprint', ofAnalyses('analysisFingerprint')],
    ['run_ids', runs.map(({ id }) => id).join('|')],
    ...recipeCells(revision).map(([name, text]) => [name.toLowerCase().replace(/\W+/g, '_'), text]),
    ...runs.flatMap((run, i) => [
      ...Object.entries(facts).flatMap(([name, cell]) => {
        // Only null and empty text are dropped. A measured 0, such as a temperature of 0 °C, keeps
        // its row, so this must not become a plain truth test.
        const value = cell(run);
        return value === null || value === '' ? [] : [[`run_${i + 1}_${name}`, value]];
      }),
      ...(isPassedOver(run, records) ? [[`run_${i + 1}_in_analysis`, 'not counted']] : []),
    ]),
    [
      'raw_and_curated',
      'Raw observations remain present. Curated rows apply only reversible disposition records.',
    ],
    ['null_policy', 'Missing measurements remain blank and are never exported as zero.'],
    ...analyses
      .flatMap(({ warnings: told }) => told)
      .map((warning, i) => [`analysis_warning_${i + 1}`, warning]),
  ];
};
