import type { Attempt } from '../../../core/steps';
import type { LocalData } from '../../../document/local-data';
import { makeId } from '../../../shared/ids';
import { isNearlyAt } from '../../../shared/near';
import { printedLink } from '../../../targets/photos/printed-targets';
import type { TargetLink } from '../../../targets/photos/target-link';
import { findShot } from '../../ledger/ledger-lookup';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { lastShotAtSheet } from '../../ledger/standing-shots';
import { nextSequence } from './fire';
import { saveMistake } from './mistake';
import type { SavedResult } from './save-result';

/**
 * Whether a shot that waits for its result may have gone at the printed sheet on its photo. Where another one of the pile was noted,
 * nobody else shot at it, and its paper says the same.
 */
export function mayHaveGoneAt(
  document: Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>,
  shotEventId: string,
  sheet: TargetLink,
): boolean {
  const { calibration } = document;
  const shot = findShot(calibration, shotEventId);
  if (!shot || shot.rangeDayRowId || effectiveObservationForShot(calibration, shot.id)) return false;
  const shown = printedLink(document, sheet.targetId);
  const isPlanned = calibration.rangeDays.some(({ rows }) =>
    rows.some(({ targetId }) => targetId === sheet.targetId),
  );
  if (!shown || isPlanned) return false;
  const noted = printedLink(document, shot.targetId);
  if (!noted) return true;
  const { printedForM: saysM } = shown;
  const isForDistance =
    saysM === undefined || saysM === noted.printedForM || isNearlyAt(shot.target.distanceM, saysM);
  return !lastShotAtSheet(calibration, sheet.targetId) && isForDistance;
}

export interface ShotNotedAnew extends SavedResult {
  shotEventId: string;
}

/** Notes the shot once more, with the right sheet. As it was noted first, it stays in the history as a mistake. */
export function noteAtSheet(
  ledger: CalibrationLedger,
  shotEventId: string,
  targetId: string,
  at: string,
): Attempt<ShotNotedAnew> {
  const mistake = saveMistake(ledger, shotEventId, at);
  if (mistake.refusal) return mistake;
  const { shot } = mistake.saved;
  const sequence = nextSequence(ledger, shot.rangeSessionId);
  const anew = Object.freeze({ ...shot, id: makeId('shot'), targetId, sequence });
  const shotEvents = [...mistake.ledger.shotEvents, anew];
  return { ...mistake, ledger: Object.freeze({ ...mistake.ledger, shotEvents }), shotEventId: anew.id };
}
