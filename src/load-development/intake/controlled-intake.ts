/*
 * Builds the intake record from proposed rows, whether read from a file or entered by hand. The
 * rows are first checked against the run's test points; then the intake gets its id, the row ids
 * are derived from it, and the texts are parsed into numbers. Each row keeps its raw text beside
 * the parsed values, so a reviewer can compare them. Rows and quarantine together decide the
 * status.
 */
import { parseVelocityList } from '../../chronograph/velocity-lists';
import { numberOrNull } from '../../shared/stored-values';
import type {
  ControlledIntake,
  IntakeParser,
  IntakeRow,
  IntakeTarget,
  QuarantineItem,
} from '../model/records/intake-types';
import { scopeOfRun } from '../model/records/run-scope';
import type { DevelopmentRun } from '../model/records/run-types';
import { type CreationOptions, isoTime } from '../model/values/creation';
import { createDevelopmentId, type RandomSource, stableDevelopmentUuid } from '../model/values/ids';

// A completed range record on its way into one run: what it seems to say, and what nobody can read in it.

export interface ProposedRow extends Partial<IntakeTarget> {
  /**
   * Has to be a test point of the run; one stranger makes the creation of the whole intake fail.
   */
  testPointId: string;
  groupSizeMm?: string | null;
  groupSizeMoa?: string | null;
  velocitiesFps?: string | null;
  notes?: string | null;
  confidence?: number | null;
  /**
   * Added after the warnings that parsing the row's own texts gives.
   */
  warnings?: readonly string[];
}

interface IntakeEntry extends CreationOptions {
  run: DevelopmentRun;
  source?: ControlledIntake['source'];
  sourceUri: string;
  sourceFileName: string;
  /**
   * Decides how the intake gets its id: derived from the hash if there is one, created anew
   * otherwise.
   */
  sourceSha256?: string | null;
  proposedRows: readonly ProposedRow[];
  quarantine?: readonly QuarantineItem[];
  parser?: IntakeParser;
  firedAt?: string | null;
  measured?: ControlledIntake['measured'];
}

const BY_HAND: IntakeParser = {
  id: 'binary_review_required',
  version: '1',
  detectedFormat: 'User-entered controlled form',
  warnings: [],
};

export function createDevelopmentControlledIntake(entry: IntakeEntry): ControlledIntake {
  const { run, proposedRows, quarantine = [], randomSource } = entry;
  const points = new Set(run.results.map(({ testPointId }) => testPointId));
  // An empty list passes, which lets an intake consist of quarantine alone.
  if (!proposedRows.every(({ testPointId }) => points.has(testPointId))) {
    throw new Error('Controlled intake row cannot map outside the frozen run.');
  }
  const { sourceSha256 = null } = entry;
  // Both phones of an owner may read the file before they hear of each other.
  const id = sourceSha256
    ? stableDevelopmentUuid(`intake|${run.id}|${sourceSha256}`)
    : createDevelopmentId('intake', randomSource);
  // The row id depends on the intake id and the position, counted from 1. When an intake is
  // applied, row ids name the rounds that came from a file, so a reader that changed the order of
  // its rows would make known rounds look new.
  const rows = proposedRows.map((row, i) =>
    intakeRow(run.id, row, stableDevelopmentUuid(`intake-row|${id}|${i + 1}`)),
  );
  // The time of firing and the measured rounds are left out as members when there are none, rather
  // than stored as null. Quarantine items are copied, so that the record does not share these
  // objects with the caller.
  return {
    schemaVersion: 1,
    id,
    ...scopeOfRun(run),
    source: entry.source ?? 'controlled_form',
    sourceUri: entry.sourceUri,
    sourceFileName: entry.sourceFileName,
    sourceSha256,
    rows,
    parser: entry.parser ?? BY_HAND,
    proposalStatus: proposalStatus(rows, quarantine),
    quarantine: quarantine.map((item) => ({ ...item })),
    createdAt: isoTime(entry.now),
    ...(entry.firedAt && { firedAt: entry.firedAt }),
    ...(entry.measured && { measured: entry.measured }),
  };
}

export const proposalStatus = (
  rows: readonly IntakeRow[],
  quarantine: readonly QuarantineItem[],
): ControlledIntake['proposalStatus'] => {
  // Two rows and no quarantine give 'proposed', two rows and one item 'partially_quarantined', no
  // rows and one item 'quarantined'. With neither, the result is 'proposed' as well.
  if (quarantine.length === 0) return 'proposed';
  return rows.length > 0 ? 'partially_quarantined' : 'quarantined';
};

/** A number with a decimal point or comma. An empty text is none, and never 0. */
export const readValue = (text: string | null | undefined): number | null =>
  numberOrNull(text?.replace(',', '.'));

/**
 * Group sizes go through readValue, which turns the first comma into a point: "12,5" is 12.5, and
 * "1,234" is 1.234 rather than a thousand.
 */
function intakeRow(runId: string, row: ProposedRow, id: string): IntakeRow {
  const { groupSizeMm, groupSizeMoa, velocitiesFps, notes, confidence = null } = row;
  const proposed = {
    groupSizeMm: readValue(groupSizeMm),
    groupSizeMoa: readValue(groupSizeMoa),
    velocitiesFps: parseVelocityList(velocitiesFps),
    notes: notes ?? '',
  };
  // Pairs each text with whether it could be read. A warning needs a text that is there but gave
  // nothing, so a blank field stays silent.
  const unread: [text: string | null | undefined, isRead: boolean, warning: string][] = [
    [groupSizeMm, proposed.groupSizeMm !== null, 'Group size in millimetres could not be parsed.'],
    [groupSizeMoa, proposed.groupSizeMoa !== null, 'Group size in MOA could not be parsed.'],
    [velocitiesFps, proposed.velocitiesFps.length > 0, 'No velocities could be parsed.'],
  ];
  // Empty raw texts are stored as null, and applying the intake relies on that: a row without raw
  // velocities counts as typed. Confidence is held between 0 and 1, so 1.4 becomes 1, while null
  // stays null for unknown.
  return {
    id,
    runId,
    testPointId: row.testPointId,
    targetAssignmentId: row.targetAssignmentId ?? null,
    targetPrintInstanceId: row.targetPrintInstanceId ?? null,
    scannedQrPayload: row.scannedQrPayload ?? null,
    raw: {
      groupSizeMm: groupSizeMm || null,
      groupSizeMoa: groupSizeMoa || null,
      velocitiesFps: velocitiesFps || null,
      notes: notes || null,
    },
    proposed,
    confidence: confidence === null ? null : Math.min(1, Math.max(0, confidence)),
    review: 'unreviewed',
    warnings: [
      ...unread.flatMap(([text, isRead, warning]) => (text && !isRead ? warning : [])),
      ...(row.warnings ?? []),
    ],
  };
}

/**
 * The row number is null when the item belongs to no single row, as for a document without rows. A
 * charge of 0 is left out like a missing one.
 */
export const quarantineItem = (
  parserId: string,
  sourceRowNumber: number | null,
  raw: string,
  reason: string,
  randomSource?: RandomSource,
  chargeGrains?: number,
): QuarantineItem => ({
  id: createDevelopmentId('intake_quarantine', randomSource),
  parserId,
  sourceRowNumber,
  raw,
  reason,
  ...(chargeGrains && { chargeGrains }),
});
