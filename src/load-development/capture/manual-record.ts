/*
 * Keeps a shooter's handwritten results as a record with one row for each test point of a run. A
 * blank record is made from the run, filled in elsewhere, and checked by one validator before it
 * is stored as evidence, when it is read back, and before it is exported as CSV. Entries stay
 * texts all the way: the checks look at their form and convert nothing. The validator reports by
 * throwing, and the reader turns that into null, so a history can pass over evidence that doesn't
 * fit.
 */
import { writtenCell } from '../../shared/delimited-text';
import { compareText } from '../../shared/text-order';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import { isOfRun } from '../model/records/run-scope';
import type { DevelopmentRun } from '../model/records/run-types';
import type { Instant } from '../model/values/creation';
import { numberedPoint, type PointNames, pointLabel } from '../run-editor/points';
import { isCalendarDay } from './calendar-day';

// The sheet that a shooter fills in by hand, kept as it was written: nothing in it is read as a number.

export const MANUAL_MEASUREMENT_UNITS = ['mm', 'in', 'mil', 'MOA'] as const;
/**
 * Both unit lists serve twice: the types are derived from them, and the validator looks stored
 * values up in them, because a type can't vouch for data that was read back.
 */
export const MANUAL_VELOCITY_UNITS = ['fps', 'm/s'] as const;
type ManualVelocityUnit = (typeof MANUAL_VELOCITY_UNITS)[number];

export interface ManualResultRow {
  /**
   * Ties the row to a result of the run; within a record no two rows may share it.
   */
  readonly testPointId: string;
  readonly label: string;
  /**
   * Digits as typed, or blank. A blank means that nothing was written down, which differs from
   * "0".
   */
  readonly shotCount: string;
  /**
   * A decimal comma is as good as a point: "1,5" stays "1,5".
   */
  readonly groupSize: string;
  readonly measurementUnit: (typeof MANUAL_MEASUREMENT_UNITS)[number];
  /**
   * Free text that may hold several lines; its form isn't checked.
   */
  readonly velocities: string;
  readonly velocityUnit: ManualVelocityUnit;
  readonly assessment: string;
  readonly notes: string;
}

export interface ManualResultRecord {
  readonly lane: 'manual_result_record';
  readonly version: 1;
  readonly title: string;
  /** Empty, or "YYYY-MM-DD". */
  readonly shootingDate: string;
  readonly notes: string;
  /** The evidence whose record this one takes the place of. */
  readonly supersedesEvidenceId: string | null;
  /**
   * As many as the run has results, in any order.
   */
  readonly rows: readonly ManualResultRow[];
}

/**
 * The result passes the validator as it stands: blanks are allowed in the date, the counts and the
 * sizes, and both units are already set. Without names, the labels come from the results alone.
 */
export const blankManualResultRecord = (
  { label, results }: DevelopmentRun,
  names: PointNames = new Map(),
): ManualResultRecord => ({
  lane: 'manual_result_record',
  version: 1,
  title: label,
  shootingDate: '',
  notes: '',
  supersedesEvidenceId: null,
  rows: results.map((result) => ({
    testPointId: result.testPointId,
    label: numberedPoint(result, names),
    shotCount: '',
    groupSize: '',
    measurementUnit: 'mm',
    velocities: '',
    velocityUnit: 'fps',
    assessment: '',
    notes: '',
  })),
});

/** The record for somebody who writes velocities in this unit. Those that stand there keep theirs. */
export const writtenIn = (
  velocityUnit: ManualVelocityUnit,
  record: ManualResultRecord,
): ManualResultRecord => ({
  ...record,
  rows: record.rows.map((row) => (row.velocities.trim() ? row : { ...row, velocityUnit })),
});

const areTexts = (...values: unknown[]): boolean => values.every((value) => typeof value === 'string');

/** Fails with the first thing that is wrong. */
export function validateManualResultRecord(record: ManualResultRecord, run: DevelopmentRun): void {
  const { lane, version, title, notes, shootingDate, supersedesEvidenceId: superseded, rows } = record;
  // Compared at run time although the types promise it, since stored payloads are cast to this
  // type before they get here.
  const isRecord =
    lane === 'manual_result_record' &&
    version === 1 &&
    areTexts(title, notes, shootingDate) &&
    (superseded === null || areTexts(superseded));
  if (!isRecord) throw new Error('Manual record metadata is invalid.');
  const dateProblem = shootingDateProblem(shootingDate);
  if (dateProblem) throw new Error(dateProblem);
  // The equal number, together with the check for repeats below, proves that no point is missing:
  // three rows with three different known points must be the run's three.
  if (!Array.isArray(rows) || rows.length !== run.results.length) {
    throw new Error('The manual record must retain every point in this exact run.');
  }
  // Holds the points that no row has claimed yet.
  const points = new Set(run.results.map(({ testPointId }) => testPointId));
  for (const row of rows as readonly ManualResultRow[]) {
    // Each point once: what was taken is no longer there for another row.
    if (!points.delete(row?.testPointId)) {
      throw new Error('A manual row refers to an unknown or repeated test point.');
    }
    // Comes after the lookup above, which has already refused a null row, so the fields can be
    // read here.
    const problem = rowProblem(row);
    if (problem) throw new Error(problem);
  }
}

/**
 * Returns the first problem of a row, or undefined. The texts are checked first because the later
 * checks call trim on them.
 */
function rowProblem(row: ManualResultRow): string | undefined {
  const { label, shotCount, groupSize, velocities, assessment, notes } = row;
  if (!areTexts(label, shotCount, groupSize, velocities, assessment, notes)) {
    return 'Manual values must retain their entered text.';
  }
  const isUnit =
    MANUAL_MEASUREMENT_UNITS.includes(row.measurementUnit) &&
    MANUAL_VELOCITY_UNITS.includes(row.velocityUnit);
  if (!isUnit) return 'Choose a supported recorded unit.';
  return shotCountProblem(shotCount) ?? groupSizeProblem(groupSize);
}

/**
 * An empty date passes, but the text isn't trimmed, so a lone blank is not taken as empty.
 */
export const shootingDateProblem = (typed: string): string | undefined =>
  !typed || isCalendarDay(typed)
    ? undefined
    : 'Use a valid shooting date in YYYY-MM-DD format, or leave it blank.';

/**
 * Blanks around the digits are ignored. "" and "0" pass; "4.5" and "-3" don't.
 */
export const shotCountProblem = (typed: string): string | undefined =>
  /^\d*$/.test(typed.trim()) ? undefined : 'Recorded shot count must be a whole number, or blank.';

/**
 * A decimal sign needs digits on both sides: "12.25" and "1,5" pass, "1." and ".5" don't. A unit
 * after the number is refused, as it has its own field.
 */
export const groupSizeProblem = (typed: string): string | undefined =>
  /^(?:\d+(?:[.,]\d+)?)?$/.test(typed.trim())
    ? undefined
    : 'Recorded group size must be a non-negative number, or blank.';

/** Null for any other evidence, and for a record that doesn't fit the run. */
export function readManualResultRecord(
  evidence: EvidenceEnvelope,
  run: DevelopmentRun,
): ManualResultRecord | null {
  const { kind, reviewStatus, payload } = evidence;
  // Photos and their removals share this kind, so passing here doesn't make a payload a sheet; the
  // validator tells them apart by the lane.
  if (!isOfRun(run, evidence) || kind !== 'manual_attachment' || reviewStatus !== 'record_only') return null;
  const record = payload as unknown as ManualResultRecord;
  try {
    validateManualResultRecord(record, run);
    // The evidence's own payload, not a copy: changing it would change the evidence.
    return record;
  } catch {
    return null;
  }
}

export interface SavedManualRecord {
  evidence: EvidenceEnvelope;
  record: ManualResultRecord;
}

/** The newest first. */
export const manualResultHistory = (
  evidence: readonly EvidenceEnvelope[],
  run: DevelopmentRun,
): SavedManualRecord[] =>
  evidence
    .flatMap((each) => {
      // Records that a later one takes the place of stay in the list; supersedesEvidenceId isn't
      // looked at here.
      const record = readManualResultRecord(each, run);
      return record ? { evidence: each, record } : [];
    })
    .sort(
      ({ evidence: a }, { evidence: b }) => compareText(b.createdAt, a.createdAt) || compareText(b.id, a.id),
    );

export function createManualResultEvidence(
  run: DevelopmentRun,
  record: ManualResultRecord,
  createdAt?: Instant,
): EvidenceEnvelope {
  // Validates first, so a sheet that the reader would refuse for its content is not made into
  // evidence.
  validateManualResultRecord(record, run);
  return createDevelopmentEvidenceEnvelope({
    run,
    kind: 'manual_attachment',
    payload: { ...record },
    createdAt,
  });
}

/** A row of the table: whose record it is, the record, and one of its points. */
interface CsvRow {
  run: DevelopmentRun;
  /**
   * Just these two, so a table can be written without a whole envelope.
   */
  evidence: Pick<EvidenceEnvelope, 'id' | 'createdAt'>;
  record: ManualResultRecord;
  row: ManualResultRow;
  /** What the plan says of the point, whatever its user calls it. */
  planned: string;
}

/**
 * Header and value stand in one pair, so a column can be moved or added without the two getting
 * out of step. The order here is the order in the table.
 */
const COLUMNS: readonly [header: string, value: (row: CsvRow) => string][] = [
  ['Record ID', ({ evidence }) => evidence.id],
  ['Recorded at', ({ evidence }) => evidence.createdAt],
  ['Account ID', ({ run }) => run.accountId],
  ['Plan ID', ({ run }) => run.planId],
  ['Revision ID', ({ run }) => run.revisionId],
  ['Run ID', ({ run }) => run.id],
  ['Title', ({ record }) => record.title],
  ['Shooting date', ({ record }) => record.shootingDate],
  ['Overall notes', ({ record }) => record.notes],
  ['Test point ID', ({ row }) => row.testPointId],
  ['User label', ({ row }) => row.label],
  ['Recorded shots', ({ row }) => row.shotCount],
  ['Group size as entered', ({ row }) => row.groupSize],
  ['Group unit', ({ row }) => row.measurementUnit],
  ['Velocities as entered', ({ row }) => row.velocities],
  ['Velocity unit', ({ row }) => row.velocityUnit],
  ['User assessment', ({ row }) => row.assessment],
  ['Point notes', ({ row }) => row.notes],
  ['Planned rounds', ({ planned }) => planned],
];

/**
 * Writes one line of headers and one line for each row of the record, in the record's order.
 * Throws if the record doesn't fit the run.
 */
export function manualResultCsv(
  run: DevelopmentRun,
  record: ManualResultRecord,
  evidence: CsvRow['evidence'],
  names: PointNames,
): string {
  // The lookup of planned points below relies on this: once it has passed, each row's point is
  // found in the run's results.
  validateManualResultRecord(record, run);
  const plannedAt = ({ testPointId }: ManualResultRow) =>
    names.get(testPointId) ?? pointLabel(run.results.find((result) => result.testPointId === testPointId)!);
  const lines = [
    COLUMNS.map(([header]) => header),
    ...record.rows.map((row) =>
      COLUMNS.map(([, value]) => value({ run, evidence, record, row, planned: plannedAt(row) })),
    ),
  ];
  // Each cell is quoted, so commas and line breaks in the notes or velocities don't split a row.
  const written = lines.map((cells) => cells.map((cell) => writtenCell(cell, 'always')).join(','));
  // The byte order mark lets spreadsheet programs recognise UTF-8. Rows are parted by \r\n, with
  // none after the last.
  return `\uFEFF${written.join('\r\n')}`;
}
