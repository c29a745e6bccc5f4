import { madeAt } from '../../shared/ids';
import {
  createCalibrationId,
  immutableSnapshot,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import { remembered } from '../../shared/remembered';
import { compareText } from '../../shared/text-order';
import type { CalibrationLedger, CalibrationRangeDay, RangeDayEvent } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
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

/** Started and not completed, the one that was shot last first: two phones without reception may each have begun one. */
export const begunRangeDays = remembered((ledger: CalibrationLedger): readonly CalibrationRangeDay[] =>
  ledger.rangeDays
    .filter((day) => ['active', 'candidate_frozen'].includes(calibrationRangeDayStatus(day)))
    .sort((a, b) => compareText(lastShotAt(ledger, b), lastShotAt(ledger, a))),
);

/** Empty where nothing was shot. */
const lastShotAt = (ledger: CalibrationLedger, { rows }: CalibrationRangeDay): string =>
  rows
    .map(({ id }) => shotOfRow(ledger, id)?.usedAt ?? '')
    .sort()
    .at(-1) ?? '';

/**
 * One outing at a time, whichever rifle it is for. A phone keeps to its own one whatever others have begun, unless that is
 * still empty and another phone is shooting the same load.
 */
export function rangeDayInUse(ledger: CalibrationLedger, ownId = ''): CalibrationRangeDay | null {
  const begun = begunRangeDays(ledger);
  const own = begun.find(({ id }) => id === ownId);
  if (!own) return begun[0] ?? null;
  return lastShotAt(ledger, own)
    ? own
    : (begun.find((day) => day.loadId === own.loadId && lastShotAt(ledger, day)) ?? own);
}

/** What tells it from another one of the same day: "300 m / 400 m · 2026-05-01 (10:15)". */
export function nameWithTime({ name, createdAt, events }: CalibrationRangeDay): string {
  const begunAt = new Date(events[0] ? madeAt(events[0]) : createdAt);
  return `${name} (${begunAt.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })})`;
}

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

export function completeCalibrationRangeDay(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
  step: StepInput,
): CalibrationRangeDay {
  requireStatus(day, ['active', 'candidate_frozen'], 'Only an active Range Day can be completed.');
  const isEarly = day.rows.some(({ id }) => !shotOfRow(ledger, id));
  const rowIds = new Set<string | null>(day.rows.map(({ id }) => id));
  const known = ledger.shotEvents.filter(({ rangeDayRowId }) => rowIds.has(rangeDayRowId));
  return withEvent(day, {
    ...(isEarly && { knownShotIds: known.map(({ id }) => id) }),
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
