import { missingAtZero, SIDE_WIND_QUESTION } from '../../../ballistics/missing-at-zero';
import type { Question } from '../../../core/asking';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { enteredHit } from './entered-hit';
import type { ResultEntries } from './result-entries';

/** Asked before a result is saved that may have been moved sideways by the wind or by the scope; null where nothing hangs on it. */
export function windQuestion(shot: UsedSolutionShotEvent, entries: ResultEntries): Question | null {
  const hit = shot.snapshot.unmeasured && enteredHit(shot, entries);
  if (!hit?.observedCorrection) return null;
  const { elevation, wind } = hit.observedCorrection;
  const centredRad = { elevation: elevation.radians, wind: wind.radians };
  return missingAtZero(shot, centredRad, hit.group)?.isWindOpen ? SIDE_WIND_QUESTION : null;
}
