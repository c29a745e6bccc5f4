import type { LocalData } from '../../document/local-data';
import { firedOn } from '../../records/shot-time';
import { knownRoundsOf, roundsOf } from '../../reloading/batch/round-count';
import { areRoundsSpent } from '../../reloading/batch/spent-rounds';
import { findBatchRow } from '../../reloading/batch/stored-batches';
import { tellsOf } from '../../reloading/book/boxes';
import { rememberedFor } from '../../shared/remembered';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { withRoundsAsKnown } from '../ledger/rounds-then';
import { effectiveObservationForShot, isOfOtherRounds } from '../ledger/shot-results';
import { isMistake } from '../ledger/standing-shots';

/** How many rounds were surely fired for these entries: where nobody has counted a group yet, it had one. */
export const roundsFired = (
  ledger: CalibrationLedger,
  shots: readonly Pick<UsedSolutionShotEvent, 'id'>[],
): number =>
  shots.reduce((sum, { id }) => sum + (effectiveObservationForShot(ledger, id)?.group.shotCount ?? 1), 0);

/** The same of each box. */
const firedByBox = rememberedFor(
  ['calibration', 'firedBoxes'],
  (document: Pick<LocalData, 'calibration' | 'firedBoxes'>): ReadonlyMap<string, number> => {
    const { calibration, firedBoxes } = document;
    const fired = new Map(firedBoxes.map(({ id }) => [id, 0]));
    for (const shot of withRoundsAsKnown(document, calibration).shotEvents) {
      const box = firedBoxes.find(({ id }) => id === shot.snapshot.fromBox?.id);
      if (!box || !tellsOf(box, firedOn(shot))) continue;
      if (isMistake(calibration, shot.id) || isOfOtherRounds(calibration, shot.id)) continue;
      fired.set(box.id, fired.get(box.id)! + roundsFired(calibration, [shot]));
    }
    return fired;
  },
);

/** Whether no round of a box can be left to shoot. That ends no warning of it: its shooter may have named it out of habit. */
export function mustBeEmpty(document: LocalData, boxId: string): boolean {
  const row = findBatchRow(document, boxId);
  if (!row) return false;
  const fired = firedByBox(document).get(boxId) ?? 0;
  return areRoundsSpent(row, document) || (roundsOf(row) !== null && fired >= knownRoundsOf(row));
}
