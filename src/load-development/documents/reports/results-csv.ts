/*
 * Writes the recorded runs of a revision as CSV, with one row for each shot, each capture and each
 * test point without either. The runs are checked first; then each analysis is told per test point
 * and matched to the runs of its step, and COLUMNS and SHOT_WITH turn every row into cells. It is
 * a generator that yields its progress, so the caller has to run it to the end to get the result.
 * Analysis values come from the same told points in all rows of a point.
 */
import type { CellValue } from '../../../paper/workbook/sheet';
import { writtenCell } from '../../../shared/delimited-text';
import { asPart, type ShownSteps } from '../../../shared/in-slices';
import type { AllUnits } from '../../../shared/units';
import { functionCount, hasFailures, toldCycles } from '../../model/analysis/function-cycles';
import { isMeasured } from '../../model/analysis/numeric-summary';
import { type ToldPoint, type ToldVelocities, toldPoints } from '../../model/analysis/told-velocities';
import { powderText } from '../../model/plans/powder';
import { bulletName } from '../../model/plans/workspace';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentShot, SummaryCapture } from '../../model/records/run-types';
import { fingerprintSteps } from '../../model/values/fingerprint';
import { shownShotTime } from '../../run-editor/run-times';
import {
  ANALYSIS_COLUMNS,
  type CaptureRow,
  type Columns,
  effectiveFields,
  LOADED_COLUMNS,
  metricColumns,
  POINT_COLUMNS,
  type PointRow,
  RUN_COLUMNS,
  recordedPoints,
  type ShotRow,
  STORED_UNITS,
  withChosenVelocities,
} from './columns';
import { reportFileName } from './file-names';
import {
  isOfTest,
  isPassedOver,
  plannedBy,
  type RevisionRecords,
  requireRunsOfRevision,
} from './revision-records';

export interface DevelopmentResultsCsv {
  /**
   * The header line and all rows, each ended by a carriage return and a line feed, the last one
   * too.
   */
  readonly text: string;
  /** Without the header. */
  readonly rowCount: number;
  /**
   * Covers the headers and the written cells, so the same table in other units has another
   * fingerprint when its cells differ.
   */
  readonly fingerprint: string;
  readonly fileName: string;
}

/** A row shows one shot, one capture, or a test point that has neither. */
interface Row extends PointRow, Pick<RevisionRecords, 'profile' | 'plan' | 'revision'> {
  /** Of the run's step. */
  analysis: DevelopmentAnalysis | null;
  /**
   * Undefined where no analysis fits the run or the analysis doesn't know the test point; the
   * summary columns then stay empty.
   */
  point: ToldPoint | undefined;
  isPassedOver: boolean;
  shot?: ShotRow;
  capture?: CaptureRow;
}

/**
 * Shot and capture are never set together, because each entry is built from one of them, so the
 * order of the checks doesn't matter.
 */
const recordKind = ({ shot, capture }: Row): string => {
  if (shot) return 'shot_observation';
  return capture ? 'summary_capture' : 'empty_point';
};

const ofShot =
  (member: keyof DevelopmentShot) =>
  ({ shot }: Row) =>
    shot?.shot[member];

/**
 * The type leaves out wentWith, so that it can't be asked for as a column.
 */
const ofCapture =
  (member: Exclude<keyof SummaryCapture, 'wentWith'>) =>
  ({ capture }: Row) =>
    capture?.capture[member];

/**
 * Undefined in rows that aren't of a shot, which leaves the cell empty. Velocity and impact are
 * judged apart: a shot may be excluded for one and included for the other.
 */
const disposition =
  (metric: 'velocity' | 'impact') =>
  ({ shot }: Row) =>
    shot && (shot.excluded[metric] ? 'exclude' : 'include');

/** An exact decimal as the number that it is, wherever a number holds all of it: a text that begins with "-" is marked. */
function decimalCell(decimal: string | undefined): string | number | undefined {
  // "41.5" and "-10" come back unchanged from Number and are returned as numbers. "41.50" would
  // come back as "41.5", so it stays text and keeps its last digit. Undefined gives NaN, differs,
  // and is returned as undefined.
  const number = Number(decimal);
  return String(number) === decimal ? number : decimal;
}

/** Columns of one summary; there are none to show without an analysis of the test point. */
const summaryColumns = (
  summaryOf: (point: ToldPoint) => ToldVelocities,
  members: Readonly<Record<string, 'n' | 'mean' | 'sampleStandardDeviation' | 'extremeSpread'>>,
): Columns<Row> =>
  Object.fromEntries(
    Object.entries(members).map(([header, member]) => [
      header,
      ({ point }: Row) => point && summaryOf(point)[member],
    ]),
  );

/**
 * The view names both the member that is read and the headers, so raw and curated columns can't be
 * mixed up.
 */
const velocityColumns = (view: 'raw' | 'curated'): Columns<Row> =>
  summaryColumns((point) => point[`${view}Velocity`], {
    [`${view}_velocity_n`]: 'n',
    [`${view}_velocity_mean_fps`]: 'mean',
    [`${view}_velocity_sd_fps`]: 'sampleStandardDeviation',
    [`${view}_velocity_es_fps`]: 'extremeSpread',
  });

const groupColumns = (view: 'raw' | 'curated'): Columns<Row> =>
  summaryColumns((point) => point[`${view}GroupSizeMm`], {
    [`${view}_group_n`]: 'n',
    [`${view}_group_mean_mm`]: 'mean',
  });

/**
 * Shortens a name that ends in "_average_fps" to one that ends in "_fps". The state columns drop
 * "_fps" as well, because a state has no unit.
 */
const shortName = (name: string) => name.replace('_average', '');

/**
 * The order of the keys is the order of the columns. A key that is repeated further down keeps its
 * first place and takes the later value, so new headers have to be unique.
 */
const COLUMNS: Columns<Row> = {
  profile_id: ({ profile }) => profile.id,
  plan_id: ({ plan }) => plan.id,
  revision_id: ({ revision }) => revision.id,
  revision_number: ({ revision }) => revision.revisionNumber,
  step_id: ({ run }) => run.stepId,
  ...RUN_COLUMNS,
  ...POINT_COLUMNS,
  test_point_decimal: ({ result }) => decimalCell(result.testPointQuantity?.canonicalDecimal),
  // An empty unit of the quantity also falls back to the one of the result, which is why this is
  // || and not ??.
  test_point_unit: ({ result }) => result.testPointQuantity?.unit || result.testPointUnit,
  result_id: ({ result }) => result.id,
  record_kind: recordKind,
  shot_id: ofShot('id'),
  shot_number: ofShot('shotNumber'),
  velocity_raw_fps: ofShot('velocityFps'),
  impact_x_raw_mm: ofShot('impactXmm'),
  impact_y_raw_mm: ofShot('impactYmm'),
  source: ofShot('source'),
  source_reference: ofShot('sourceReference'),
  velocity_disposition: disposition('velocity'),
  impact_disposition: disposition('impact'),
  capture_id: ofCapture('id'),
  capture_captured_at: ofCapture('capturedAt'),
  capture_effective_fields: ({ capture }) => capture && effectiveFields(capture),
  ...metricColumns<Row>(
    (name) => `${shortName(name)}_raw_capture`,
    ({ capture }, metric) => capture?.capture[metric],
  ),
  ...metricColumns<Row>(
    (name) => `${shortName(name).replace('_fps', '')}_capture_state`,
    ({ capture }, metric) => capture?.states[metric],
  ),
  capture_notes: ofCapture('notes'),
  // Repeated in each row of the test point, like the other values of its result. With 5 shots and
  // 2 captures it stands in 7 rows, so it must not be summed over rows.
  actual_shots_fired: ({ result }) => result.actualShotsFired,
  group_size_mm_latest: ({ result }) => result.groupSizeMm,
  mean_radius_mm_latest: ({ result }) => result.meanRadiusMm,
  summary_velocity_latest_fps: ({ result }) => result.summaryAverageVelocityFps,
  ...velocityColumns('raw'),
  ...velocityColumns('curated'),
  ...groupColumns('raw'),
  ...groupColumns('curated'),
  excluded_velocity_n: ({ point }) => point?.excludedVelocityCount,
  excluded_impact_n: ({ point }) => point?.excludedImpactCount,
  ...ANALYSIS_COLUMNS,
  formula_velocity_sd: () => 'sample SD (n-1) calculated from retained raw shot velocities',
  formula_extreme_spread: () => 'maximum minus minimum; always interpret with n',
  // Depends on the result and not on the row: once a point has a capture, its shot rows carry the
  // first text too.
  formula_group_provenance: ({ result }) =>
    result.captures.length > 0
      ? 'every append-only capture and ES/SD field is exported; per-metric states identify the reviewed effective projection'
      : 'manual/latest scalar; no reconstructable impact geometry implied',
  // Each condition gives its sentence or false, and the filter drops the false ones. A result
  // without shots gets no sentence on impacts, since some() finds nothing in an empty list.
  limitations: ({ result, isPassedOver: isOut }) =>
    [
      result.shots.some(({ impactXmm, impactYmm }) => impactXmm === null || impactYmm === null) &&
        'Missing impact coordinates limit mean-radius and exclusion recalculation.',
      isOut && 'The analysis does not count this run.',
      hasFailures(functionCount(result.functionObservations)) &&
        `${toldCycles(result.functionObservations)}.`,
    ]
      .filter(Boolean)
      .join(' '),
};

/** Whoever is sent the table has nothing else. They stand last: others read the columns before them by their places. */
const SHOT_WITH: Columns<Row> = {
  rifle: ({ profile }) => profile.rifle.name,
  projectile: ({ profile }) => bulletName(profile.projectile),
  planned_powder: ({ revision }) => powderText(revision.fixedRecipe),
  shot_at: ({ run }) => shownShotTime(run),
  distance_m: ({ run }) => run.distanceM,
  ...LOADED_COLUMNS,
};

/**
 * Undefined, null and numbers that isMeasured refuses are all handed on as null, so a gap is never
 * written as a number or as the word "undefined".
 */
const cellText = (value: CellValue): string =>
  writtenCell(typeof value === 'string' || (typeof value === 'number' && isMeasured(value)) ? value : null);

/**
 * One message for all three refusals of requireRunsOfRevision.
 */
const FOREIGN = 'CSV export inputs cross a rifle/projectile or plan boundary.';

/** How much of the time goes into writing it; the rest goes into its fingerprint. */
const WRITING = 0.3;

/** All that the runs of a revision recorded, as one table for spreadsheets. What is missing stays empty, never 0. */
export function* createDevelopmentResultsCsv(
  records: RevisionRecords,
  units: AllUnits = STORED_UNITS,
): ShownSteps<DevelopmentResultsCsv> {
  const { profile, plan, analyses } = records;
  const runs = requireRunsOfRevision(records, { inputs: FOREIGN, run: FOREIGN, analysis: FOREIGN });
  // Worked out once per analysis and kept in a map, so that rows look up their point by id instead
  // of telling the analysis again.
  const tests = analyses.map((analysis) => {
    const told = toldPoints(analysis, runs, records.dispositions);
    return { analysis, points: new Map(told.map((point) => [point.testPointId, point])) };
  });
  const recorded = recordedPoints(records, runs);
  const rows = recorded.flatMap(({ run, result, name, round, shots, captures }): Row[] => {
    // The first analysis that fits the run is taken. Without one, the empty object leaves analysis
    // null and points undefined, and the row is still written.
    const { analysis = null, points } = tests.find((test) => isOfTest(run, test.analysis)) ?? {};
    const point = points?.get(result.testPointId);
    // Looked up for each run, so a row names the revision that plannedBy gives for it.
    const revision = plannedBy(records, run);
    const isOut = isPassedOver(run, records);
    const told = { run, result, name, round, point };
    const shared = { profile, plan, revision, analysis, ...told, isPassedOver: isOut };
    const entries = [
      ...shots.map((shot) => ({ ...shared, shot })),
      ...captures.map((capture) => ({ ...shared, capture })),
    ];
    // Shots come before captures. A point with neither keeps one row, the "empty_point", so that
    // it doesn't vanish from the table.
    return entries.length > 0 ? entries : [shared];
  });
  // Units are applied to the joined columns before headers and cells are taken apart; both lists
  // then have the same order, and each cell stands under its own header.
  const told = withChosenVelocities({ ...COLUMNS, ...SHOT_WITH }, units);
  const columns = Object.keys(told);
  const cells = Object.values(told);
  const written: string[][] = [];
  for (const row of rows) {
    written.push(cells.map((cell) => cellText(cell(row))));
    // Of 100 rows the 50th reports 0.15 and the last 0.3. Without rows the loop isn't entered, so
    // nothing is divided by zero.
    yield (WRITING * written.length) / rows.length;
  }
  // Headers are joined as they are, without writtenCell, so a header must not contain a comma, a
  // quote or a line break. The fingerprint goes on yielding progress from 0.3 to 1 before the
  // object is complete.
  return Object.freeze({
    text: [columns, ...written].map((line) => `${line.join(',')}\r\n`).join(''),
    rowCount: rows.length,
    fingerprint: yield* asPart(fingerprintSteps({ columns, rows: written }), WRITING, 1),
    fileName: reportFileName('results', records, 'csv'),
  });
}
