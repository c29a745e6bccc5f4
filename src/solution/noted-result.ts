import { isNearlyAt } from '../ballistics/missing-at-zero';
import { effectiveObservationForShot, type ShotResult } from '../calibration/ledger/shot-results';
import { toldLedger } from '../calibration/shots/put-away';
import { slopeText } from '../calibration/shots/shot-texts';
import type { DocumentSettings } from '../document/local-data';
import { isOwnNote, ownNote } from '../records/app-notes';
import { firedAt } from '../records/shot-time';
import { dayText } from '../shared/times';
import { distanceText } from '../shared/units';
import { besideSolution } from './beside-solution';

/** The last result at about this distance that somebody wrote something of, such as how the wind goes there. */
export const notedResult = besideSolution((document, { rifleId, loadId, distanceM }): ShotResult | null => {
  const ledger = toldLedger(document);
  return ledger.shotEvents.reduce<ShotResult | null>((last, shot) => {
    const { snapshot, target, usedAt } = shot;
    const isHere =
      snapshot.rifle.id === rifleId && snapshot.load.id === loadId && isNearlyAt(target.distanceM, distanceM);
    if (!isHere || (last && last.shot.usedAt > usedAt)) return last;
    const observation = effectiveObservationForShot(ledger, shot.id);
    const isNoted = observation?.observedCorrection && isOwnNote(observation.notes);
    return isNoted ? { shot, observation } : last;
  }, null);
});

/** The whole note stands with its result. */
const LONGEST = 160;

export function noteText({ shot, observation }: ShotResult, settings: DocumentSettings): string {
  const note = ownNote(observation.notes).replace(/\s+/g, ' ');
  const told = note.length > LONGEST ? `${note.slice(0, LONGEST).trimEnd()}…` : note;
  const where = [distanceText(shot.target.distanceM, settings), slopeText(shot.snapshot.environment)]
    .filter(Boolean)
    .join(' ');
  return `You noted on ${dayText(firedAt(shot))} at ${where}: “${told}”`;
}
