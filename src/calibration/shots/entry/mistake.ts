import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { Question } from '../../../core/asking';
import type { Attempt } from '../../../core/steps';
import { APP_NOTES } from '../../../records/app-notes';
import { isOnlyDayKnown } from '../../../records/shot-time';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot, isSettled, otherResultOf } from '../../ledger/shot-results';
import { isMistake } from '../../ledger/standing-shots';
import { begunRangeDays } from '../../range-day/lifecycle';
import { isInspected } from '../../range-day/results';
import { OTHER_ROUNDS } from './other-rounds';
import { FIRST_ENTRIES } from './result-entries';
import { type SavedResult, saveShotResult } from './save-result';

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
  return ledger.shotEvents.findLast(isRecorded) ?? null;
}

/**
 * Whether somebody may still say so: nobody shoots a blind row again because of what it showed, and a candidate goes on
 * resting on its results.
 */
export function canBeMistake(
  ledger: CalibrationLedger,
  { id, evidenceRole }: UsedSolutionShotEvent,
): boolean {
  const result = effectiveObservationForShot(ledger, id);
  if (!result) return true;
  const isSeenBlind = evidenceRole === 'blind_holdout' && isInspected(result);
  // Where another phone says something else, its shooter may mean just that.
  const isSaid = isMistake(ledger, id) && !otherResultOf(ledger, result);
  return !isSaid && !isSettled(ledger, result.id) && !isSeenBlind;
}

type Planned = Pick<UsedSolutionShotEvent, 'rangeDayRowId'>;

const isOfBegunDay = (ledger: CalibrationLedger, { rangeDayRowId }: Planned): boolean =>
  begunRangeDays(ledger).some(({ rows }) => rows.some((row) => row.id === rangeDayRowId));

/** What a planned shot leaves that doesn't count for its Range Day after all. */
export const openAgainText = (ledger: CalibrationLedger, shot: Planned): string =>
  isOfBegunDay(ledger, shot) ? 'Its row of the Range Day can be shot again.' : '';

/** Whether its shooter may still say that it was no shot of the Range Day. */
export const canLeavePlan = (ledger: CalibrationLedger, shot: UsedSolutionShotEvent): boolean =>
  isOfBegunDay(ledger, shot) && canBeMistake(ledger, shot);

export function mistakeQuestion(
  ledger: CalibrationLedger,
  shot: UsedSolutionShotEvent,
  /** Does the same, and keeps what was entered for the shot. */
  onAgain?: () => void,
): Question {
  const { id, target } = shot;
  const [kept, place] = isOnlyDayKnown(shot)
    ? ['its result, its day and its clicks', ', under SHOT ON AN EARLIER DAY']
    : [`its result and, at ${target.distanceM} m, its clicks`, ''];
  const facts = [
    `The shot at ${target.distanceM} m stays in the history as NOT INSPECTED, and ${effectiveObservationForShot(ledger, id) ? 'its result no longer counts' : 'no longer waits for a result'}.`,
    openAgainText(ledger, shot),
    `Was it fired with other clicks, on another day, at another distance or in other air? ${
      onAgain
        ? `RECORD IT AGAIN also keeps ${kept}, for the shot that you then record on the Solution tab${place}.`
        : 'Then record it again on the Solution tab.'
    }`,
    `If only the load or the rifle was another one, press ${OTHER_ROUNDS.addLabel} instead, and choose it there.`,
  ];
  return {
    title: 'Recorded by mistake?',
    message: facts.filter(Boolean).join('\n\n'),
    confirm: 'RECORDED BY MISTAKE',
    another: onAgain && { label: 'RECORD IT AGAIN', onPress: onAgain },
  };
}

/** The history forgets nothing, so a shot that was never fired like this gets a result that says so. */
export function saveMistake(
  ledger: CalibrationLedger,
  shotEventId: string,
  observedAt: string,
): Attempt<SavedResult> {
  const entries = { ...FIRST_ENTRIES, inspectionState: 'not_inspected' as const, notes: APP_NOTES.mistake };
  const corrected = effectiveObservationForShot(ledger, shotEventId);
  const saved = saveShotResult(ledger, shotEventId, entries, observedAt, corrected?.id);
  return saved.refusal ? saved : { ...saved, notice: undefined };
}
