import type { Attempt } from '../../../core/steps';
import { entryOf } from '../../../records/shot-time';
import { makeId } from '../../../shared/ids';
import { newSheet } from '../../../targets/targets';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { entriesOf } from './correction';
import { nextSequence } from './fire';
import { openAgainText, saveMistake } from './mistake';
import { type SavedResult, saveShotResult } from './save-result';

export interface ShotNotedAnew extends SavedResult {
  shotEventId: string;
}

type Corrected = Partial<
  Pick<
    UsedSolutionShotEvent,
    'targetId' | 'rangeDayRowId' | 'evidenceRole' | 'actualInitialDial' | 'snapshot' | 'snapshotFingerprint'
  >
>;

/** What a planned shot is noted with that doesn't count for its Range Day: its sheet stays that of the row. */
export const besidePlan = () =>
  ({ rangeDayRowId: null, evidenceRole: 'record_only', targetId: newSheet().targetId }) as const;

/** Notes the shot once more, with what was wrong of it put right. As it was noted first, it stays in the history as a mistake. */
export function noteAnew(
  ledger: CalibrationLedger,
  shotEventId: string,
  corrected: Corrected,
  at: string,
): Attempt<ShotNotedAnew> {
  const mistake = saveMistake(ledger, shotEventId, at);
  if (mistake.refusal) return mistake;
  const { shot } = mistake.saved;
  const sequence = nextSequence(ledger, shot.rangeSessionId);
  const id = makeId('shot');
  const anew = Object.freeze({ ...shot, ...corrected, ...entryOf(shot), id, sequence });
  const shotEvents = [...mistake.ledger.shotEvents, anew];
  return { ...mistake, ledger: Object.freeze({ ...mistake.ledger, shotEvents }), shotEventId: anew.id };
}

export interface NotedWithResult extends ShotNotedAnew {
  result?: SavedResult;
}

/** The same with what it had hit. */
export function noteWithResult(
  ledger: CalibrationLedger,
  shotEventId: string,
  corrected: Corrected,
  at: string,
): Attempt<NotedWithResult> {
  const known = effectiveObservationForShot(ledger, shotEventId);
  const noted = noteAnew(ledger, shotEventId, corrected, at);
  if (noted.refusal || !known) return noted;
  const entries = { ...entriesOf(known), wasCalm: known.wasCalm };
  const result = saveShotResult(noted.ledger, noted.shotEventId, entries, at);
  return result.refusal ? result : { ...noted, ledger: result.ledger, result };
}

/** Whoever hunts while a Range Day is open may fire at one of its distances: such a shot teaches the load nothing, and its row stays open. */
export function noteBesidePlan(
  ledger: CalibrationLedger,
  shotEventId: string,
  at: string,
): Attempt<NotedWithResult> {
  const noted = noteWithResult(ledger, shotEventId, besidePlan(), at);
  if (noted.refusal) return noted;
  const { shot } = noted.saved;
  const notice = {
    title: 'No shot of the Range Day',
    message: `The shot at ${shot.target.distanceM} m is kept as RECORD ONLY${noted.result ? ', with its result' : ''}. ${openAgainText(noted.ledger, shot)}`,
  };
  return { ...noted, notice };
}
