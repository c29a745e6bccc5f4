import {
  createCalibrationId,
  immutableSnapshot,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import type { CalibrationLedger, CalibrationRangeDay, RangeDayEvent } from '../ledger/ledger-types';
import { listRangeDayResultRows } from './results';

export type RangeDayStatus = 'planned' | 'active' | 'candidate_frozen' | 'completed';

const STATUS_OF_STEP: readonly [step: RangeDayEvent['type'], status: RangeDayStatus][] = [
  ['completed', 'completed'],
  ['candidate_frozen', 'candidate_frozen'],
  ['started', 'active'],
];

export function calibrationRangeDayStatus({ events }: CalibrationRangeDay): RangeDayStatus {
  const furthest = STATUS_OF_STEP.find(([step]) => events.some(({ type }) => type === step));
  return furthest?.[1] ?? 'planned';
}

/** Started and not completed: two phones without reception may each have begun one. */
export const begunRangeDays = ({ rangeDays }: CalibrationLedger): CalibrationRangeDay[] =>
  rangeDays.filter((day) => ['active', 'candidate_frozen'].includes(calibrationRangeDayStatus(day)));

/** One outing at a time: the first of those, whichever rifle it is for. */
export const rangeDayInUse = (ledger: CalibrationLedger): CalibrationRangeDay | null =>
  begunRangeDays(ledger)[0] ?? null;

/** Who took a step of the calibration, and when. */
export interface StepInput {
  id?: string;
  at: string;
  actorId: string;
}

export function startCalibrationRangeDay(day: CalibrationRangeDay, step: StepInput): CalibrationRangeDay {
  requireStatus(day, ['planned'], 'Only a planned Range Day can be started.');
  return withEvent(day, {
    id: eventId(step),
    type: 'started',
    at: requireIso(step.at, 'Range-day start time'),
    actorId: requireText(step.actorId, 'Range-day actor ID'),
  });
}

/** Settles the new values before anybody can know how the blind rows judge them. */
export function freezeCalibrationCandidate(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
  step: StepInput & { proposalId: string; candidateFingerprint: string },
): CalibrationRangeDay {
  requireStatus(day, ['active'], 'Candidate can only be frozen during an active Range Day.');
  if (isBlindSetRevealed(day, ledger)) {
    throw new Error('Freeze the candidate before any intact blind hold-out result is recorded or revealed.');
  }
  return withEvent(day, {
    id: eventId(step),
    type: 'candidate_frozen',
    at: requireIso(step.at, 'Candidate freeze time'),
    actorId: requireText(step.actorId, 'Candidate freeze actor ID'),
    proposalId: requireText(step.proposalId, 'Candidate proposal ID'),
    candidateFingerprint: requireText(step.candidateFingerprint, 'Candidate fingerprint'),
  });
}

export function completeCalibrationRangeDay(day: CalibrationRangeDay, step: StepInput): CalibrationRangeDay {
  requireStatus(day, ['active', 'candidate_frozen'], 'Only an active Range Day can be completed.');
  return withEvent(day, {
    id: eventId(step),
    type: 'completed',
    at: requireIso(step.at, 'Range-day completion time'),
    actorId: requireText(step.actorId, 'Range-day actor ID'),
  });
}

/** Whether any blind row has a result, one that says NOT INSPECTED included. */
export function isBlindSetRevealed(day: CalibrationRangeDay, ledger: CalibrationLedger): boolean {
  return listRangeDayResultRows(day, ledger).some(
    ({ row, observationId }) => row.evidenceRole === 'blind_holdout' && observationId !== null,
  );
}

function requireStatus(day: CalibrationRangeDay, allowed: readonly RangeDayStatus[], refusal: string): void {
  if (!allowed.includes(calibrationRangeDayStatus(day))) throw new Error(refusal);
}

function eventId({ id }: StepInput): string {
  return requireText(id ?? createCalibrationId('range-event'), 'Range-day event ID');
}

function withEvent(day: CalibrationRangeDay, event: RangeDayEvent): CalibrationRangeDay {
  if (day.events.some(({ id }) => id === event.id)) {
    throw new Error(`Range-day event ${event.id} already exists.`);
  }
  return immutableSnapshot({ ...day, events: [...day.events, event] }, 'Calibration Range Day');
}
