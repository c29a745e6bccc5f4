import { firedAt } from '../../../records/shot-time';
import { localDateOnly } from '../../../shared/times';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { listPendingObservationShots } from '../../ledger/shot-results';

/** What is known of the shot that somebody spoke of. */
export interface SpokenOf {
  rifleId: string;
  loadId: string;
  /** Null where none was said. */
  distanceM: number | null;
  spokenAt: string;
}

/** People say whole metres or yards. */
const LEAST_DIFFERENCE_M = 1;

/** The latest shot of that day that the words fit and that still waits for its result. */
export function shotSpokenOf(
  ledger: CalibrationLedger,
  { rifleId, loadId, distanceM, spokenAt }: SpokenOf,
): UsedSolutionShotEvent | undefined {
  const dayOf = (time: string) => localDateOnly(new Date(time));
  return listPendingObservationShots(ledger).find(
    (shot) =>
      shot.snapshot.rifle.id === rifleId &&
      shot.snapshot.load.id === loadId &&
      (distanceM === null || Math.abs(shot.target.distanceM - distanceM) < LEAST_DIFFERENCE_M) &&
      dayOf(firedAt(shot)) === dayOf(spokenAt),
  );
}
