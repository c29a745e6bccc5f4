import { missingAtZero, SIDE_WIND_QUESTION } from '../../../ballistics/missing-at-zero';
import type { Question } from '../../../core/asking';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { readEvidence } from './observed-evidence';
import { type ResultEntries, readResultEntries } from './result-entries';

/** Asked before a result is saved that may have been moved sideways by the wind or by the scope; null where nothing hangs on it. */
export function windQuestion(shot: UsedSolutionShotEvent, entries: ResultEntries): Question | null {
  if (!shot.snapshot.unmeasured) return null;
  try {
    const { evidence, group } = readResultEntries(entries, shot);
    const { observedCorrection } = readEvidence(shot, evidence);
    if (!observedCorrection) return null;
    const { elevation, wind } = observedCorrection;
    const centredRad = { elevation: elevation.radians, wind: wind.radians };
    const isOpen = missingAtZero(shot, centredRad, group)?.isWindOpen;
    return isOpen ? SIDE_WIND_QUESTION : null;
  } catch {
    // The save says what can't be read.
    return null;
  }
}
