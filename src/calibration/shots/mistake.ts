/*
 * Marks a recorded shot as one that was never fired like this, without deleting it. The mark is an
 * ordinary result, not inspected and with a fixed note, which saveMistake writes and isMistake
 * recognises. Once it is saved, shotOfSolution passes over that shot, so its solution counts as
 * not recorded.
 */
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import type { Question } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { FIRST_ENTRIES } from './result-entries';
import { type SavedResult, saveShotResult } from './save-result';

/**
 * Compared letter by letter with stored notes: with another wording, shots that were marked before
 * would count as fired again.
 */
const MISTAKE_NOTE = 'recorded by mistake';

/**
 * Needs both the method and the note, as a shot can be left uninspected without being a mistake.
 * One without a result is none.
 */
function isMistake(ledger: CalibrationLedger, shotEventId: string): boolean {
  const result = effectiveObservationForShot(ledger, shotEventId);
  return result?.rawEvidence.method === 'not_inspected' && result.notes === MISTAKE_NOTE;
}

/** The shot that a solution was recorded for, unless that was a mistake. */
export function shotOfSolution(
  ledger: CalibrationLedger,
  { calculatedAt, rifleId, loadId }: BallisticSolution,
): UsedSolutionShotEvent | null {
  const isRecorded = ({ id, snapshot: { calculation } }: UsedSolutionShotEvent) =>
    calculation.calculatedAt === calculatedAt &&
    calculation.rifleId === rifleId &&
    calculation.loadId === loadId &&
    !isMistake(ledger, id);
  // Where several shots match, the last in the ledger counts.
  return ledger.shotEvents.findLast(isRecorded) ?? null;
}

export function mistakeQuestion({ target, rangeDayRowId }: UsedSolutionShotEvent): Question {
  // Without a Range Day row, the second entry is falsy and filtered out below.
  const facts = [
    `The shot at ${target.distanceM} m stays in the history as NOT INSPECTED, and no longer waits for a result.`,
    rangeDayRowId && 'Its row of the Range Day can’t be shot again.',
  ];
  return {
    title: 'Recorded by mistake?',
    message: facts.filter(Boolean).join('\n\n'),
    confirm: 'RECORDED BY MISTAKE',
  };
}

/** The history forgets nothing, so a shot that was never fired like this gets a result that says so. */
export function saveMistake(
  ledger: CalibrationLedger,
  shotEventId: string,
  observedAt: string,
): Attempt<SavedResult> {
  const entries = { ...FIRST_ENTRIES, inspectionState: 'not_inspected' as const, notes: MISTAKE_NOTE };
  const saved = saveShotResult(ledger, shotEventId, entries, observedAt);
  // A refusal passes unchanged; a success loses only its notice.
  return saved.refusal ? saved : { ...saved, notice: undefined };
}
