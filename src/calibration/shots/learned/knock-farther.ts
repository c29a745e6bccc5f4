import { leastMissRad } from '../../../ballistics/group-centre';
import { missedInAnyWind } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { rememberedBeside } from '../../../shared/remembered';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import { flightLedger } from '../flight-ledger';
import { shotsByRifle } from '../scope/shown-scope';
import { knownNow } from './known-now';
import { LEARNED_FROM } from './learned-from';
import { openZeroOf } from './open-zero';
import { missedBesideWindRad, readSideways } from './read-sideways';
import { SHOTS_OF_GROUP, shotCountOf } from './told-miss';
import { isOfKnock, velocityDoubt } from './velocity-doubt';

/**
 * The last result farther away than the zero by which a rifle's scope may have been knocked, with whichever load it was shot: it is off for
 * all of them, and everywhere. What was shot at the zero, `zeroOfLoad` knows.
 */
export const knockSeenFarther = rememberedBeside(
  LEARNED_FROM,
  (document: LocalData, rifle: RifleProfile): ShotResult | undefined => {
    let [hitCount, missedCount] = [0, 0];
    let last: ShotResult | undefined;
    for (const result of lastResults(document, rifle)) {
      // What went as calculated, with any load, speaks for a scope that was where it had been.
      if (!isMiss(result)) hitCount += shotCountOf(result);
      else if (speaksForKnock(document, result)) {
        missedCount += shotCountOf(result);
        last ??= result;
      }
      if (hitCount >= SHOTS_OF_GROUP) return undefined;
      if (missedCount >= SHOTS_OF_KNOCK && missedCount > hitCount) return last;
    }
    return undefined;
  },
);

/** One alone may be its shooter’s: it is told where it was shot. */
const SHOTS_OF_KNOCK = 2;

/** So many tell enough, with all loads, and each has to be worked out. */
const MOST_RESULTS = 4;

/** The latest first. */
function lastResults(document: LocalData, { id }: RifleProfile): ShotResult[] {
  const ledger = flightLedger(document);
  const shots = shotsByRifle(ledger.shotEvents).get(id) ?? [];
  const results: ShotResult[] = [];
  for (let index = shots.length - 1; index >= 0 && results.length < MOST_RESULTS; index--) {
    const shot = shots[index]!;
    const observation = effectiveObservationForShot(ledger, shot.id);
    if (observation?.observedCorrection) results.push({ shot, observation });
  }
  return results;
}

function isMiss(result: ShotResult): boolean {
  const { shot, observation } = result;
  const highRad = missedInAnyWind(shot, observation.observedCorrection!.elevation.radians);
  const besideRad = readSideways(result)?.missedRad ?? 0;
  const missRad = leastMissRad(observation.group, shot.target.distanceM);
  return Math.max(Math.abs(highRad), Math.abs(besideRad)) >= missRad;
}

/** Whether the load had hit until then, and neither its flight nor a wind explains the miss. */
function speaksForKnock(document: LocalData, result: ShotResult): boolean {
  const doubt = velocityDoubt(document, result.shot.id);
  if (doubt) return isOfKnock(doubt);
  const { calculation, load } = result.shot.snapshot;
  return (
    missedBesideWindRad(result) !== 0 &&
    openZeroOf(document, result) === 'moved' &&
    knownNow(document, calculation, load, false).known.wasKnocked
  );
}
