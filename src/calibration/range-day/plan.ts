/*
 * Builds the frozen record of a planned Range Day from user input, or throws at the first rule
 * that is broken. Rows are checked and normalized one at a time, then compared with each other,
 * and finally judged as a calibration plan. The fingerprint is taken from the finished plan, so it
 * describes the held values and not the raw input.
 */
import { heldDistanceM } from '../../ballistics/firing-solution-inputs';
import {
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import { countDistances, MAX_CALIBRATION_RANGE_M, MIN_CALIBRATION_RANGE_M } from '../ledger/distances';
import { type CalibrationRangeDay, EVIDENCE_ROLES, type RangeDayRow } from '../ledger/ledger-types';
import { calibrationPlanIssues } from './plan-roles';
import { readPlannedTarget } from './planned-target';

/**
 * The sequence is left out because it follows from the position in the list, and the two optional
 * fields end up as null when they are absent.
 */
export type RangeDayRowInput = Omit<RangeDayRow, 'sequence' | 'blindSetId' | 'printableTarget'> &
  Partial<Pick<RangeDayRow, 'blindSetId' | 'printableTarget'>>;

export interface RangeDayInput {
  id: string;
  name: string;
  /** The plan whose printed targets can't be made any more. */
  replacesRangeDayId?: string;
  profileVersionId: string;
  rifleId: string;
  loadId: string;
  loadLot?: string | null;
  createdAt: string;
  rows: readonly RangeDayRowInput[];
}

/** Locks distances, roles and targets of an outing: nothing of it can be chosen to suit the results. */
export function createCalibrationRangeDay(input: RangeDayInput): CalibrationRangeDay {
  if (input.rows.length === 0) {
    throw new Error('Calibration Range Day needs at least one planned target row.');
  }
  // Counts from 1, so the second row is called "Range row 2" in messages. Later checks must use
  // these rows, whose distances are already rounded.
  const rows = input.rows.map((row, index) => createRow(row, index + 1));
  requireUnique(
    rows.map(({ id }) => id),
    'Range-day row IDs must be unique.',
  );
  requireUnique(
    rows.map(({ targetId }) => targetId),
    'Range-day target IDs must be unique.',
  );
  // Fewer distinct distances than rows means two rows share one: 548.64 and 548.6 m count as one
  // distance for two rows.
  if (countDistances(rows.map(({ distanceM }) => distanceM)) < rows.length) {
    throw new Error('Range-day distances must be unique.');
  }
  // Several issues may be found, but one is thrown: the first in the order of
  // calibrationPlanIssues.
  const [issue] = calibrationPlanIssues(rows);
  if (issue) throw new Error(issue);
  const { replacesRangeDayId, loadLot } = input;
  // Whatever is in this object goes into the fingerprint. Events and schemaVersion are added
  // outside it, so recording an event leaves the fingerprint valid; moving a field in or out would
  // change it for new plans.
  const plan = {
    id: requireText(input.id, 'Range-day ID'),
    name: requireText(input.name, 'Range-day name'),
    ...(replacesRangeDayId && {
      replacesRangeDayId: requireText(replacesRangeDayId, 'Replaced Range Day ID'),
    }),
    profileVersionId: requireText(input.profileVersionId, 'Range-day profile version ID'),
    rifleId: requireText(input.rifleId, 'Range-day rifle ID'),
    loadId: requireText(input.loadId, 'Range-day load ID'),
    loadLot: loadLot ? requireText(loadLot, 'Range-day load lot') : null,
    createdAt: requireIso(input.createdAt, 'Range-day creation time'),
    rows,
  };
  return immutableSnapshot(
    { schemaVersion: 1, ...plan, events: [], planFingerprint: recordFingerprint(plan) },
    'Calibration Range Day',
  );
}

const PURPOSES: readonly RangeDayRow['purpose'][] = ['zero_group', 'scope_tracking', 'trajectory_validation'];

function createRow(input: RangeDayRowInput, sequence: number): RangeDayRow {
  const { purpose, evidenceRole, printableTarget } = input;
  // Must come before the range checks: comparisons with NaN are all false, so NaN would slip
  // through both of them.
  const distanceM = plannedDistance(requireFinite(input.distanceM, `Range row ${sequence} distance`));
  // The types hold at compile time only, so the values of purpose and role are checked again here.
  if (!PURPOSES.includes(purpose)) throw new Error(`Unsupported range-day purpose: ${purpose}.`);
  if (!EVIDENCE_ROLES.includes(evidenceRole)) throw new Error(`Unsupported evidence role: ${evidenceRole}.`);
  const blindSetId = blindSetOf(input);
  const snapshot = printableTarget ? readPlannedTarget(printableTarget, input.targetId) : null;
  return {
    id: requireText(input.id, `Range row ${sequence} ID`),
    targetId: requireText(input.targetId, `Range row ${sequence} target ID`),
    sequence,
    distanceM,
    purpose,
    evidenceRole,
    blindSetId,
    printableTarget: snapshot,
  };
}

/** Held as solutions hold theirs: no shot could ever match another one. */
function plannedDistance(distanceM: number): number {
  // Tested on the distance as given, before rounding: 4000.01 m is refused even though it would
  // round to 4000. Zero stops here, while 0.99 m passes and meets the next check.
  if (distanceM <= 0 || distanceM > MAX_CALIBRATION_RANGE_M) {
    throw new Error(
      `Range-day distances must be positive and inside the supported ${MAX_CALIBRATION_RANGE_M} m solver range.`,
    );
  }
  if (distanceM < MIN_CALIBRATION_RANGE_M) {
    throw new Error(
      `Range-day distances must be at least ${MIN_CALIBRATION_RANGE_M} m: nothing nearer can be calculated.`,
    );
  }
  return heldDistanceM(distanceM);
}

function blindSetOf({ evidenceRole, blindSetId }: RangeDayRowInput): string | null {
  // A holdout row can't do without its set ID. For other roles an empty ID counts as none and
  // becomes null, but a filled one is refused.
  if (evidenceRole === 'blind_holdout') return requireText(blindSetId, 'Blind hold-out set ID');
  if (blindSetId) throw new Error('Only BLIND VALIDATION rows may have a blind-set ID.');
  return null;
}

function requireUnique(ids: readonly string[], refusal: string): void {
  if (new Set(ids).size < ids.length) throw new Error(refusal);
}
