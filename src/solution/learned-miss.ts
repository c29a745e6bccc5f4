import { clicksToCentre } from '../ballistics/missing-at-zero';
import type { UsedSolutionShotEvent } from '../calibration/ledger/ledger-types';
import { formerZero } from '../calibration/shots/flight-from-zero';
import { flightLedger } from '../calibration/shots/flight-ledger';
import { repeatedMiss } from '../calibration/shots/repeated-miss';
import { sidewaysMiss } from '../calibration/shots/sideways-miss';
import type { RepeatedMiss } from '../calibration/shots/told-miss';
import { velocityDoubt } from '../calibration/shots/velocity-doubt';
import { missedZeroShot, zeroedAt, zeroOfLoad } from '../calibration/shots/zero-of-load';
import { withZeroAdded } from './beside-clicks';
import { besideSolution } from './beside-solution';
import { ownZeroOf } from './own-zero';

/** What the shooter's own results say against a solution. What the load misses at the zero is told with the clicks. */
export const learnedMisses = besideSolution((document, solution): readonly RepeatedMiss[] => {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return [];
  const zero = zeroOfLoad(document, solution);
  // Those clicks stand beside the solution's: only what they leave is still a miss.
  const missing = zero?.state === 'misses' ? clicksToCentre(zero.result.missingClicks) : HITS;
  const ledger = flightLedger(document);
  const since = zeroedAt(document, solution);
  const isZeroSure = zero?.state !== 'unknown';
  const zeroShot = missedZeroShot(document, solution);
  const zeroThen = (shot: UsedSolutionShotEvent) => formerZero(document, shot);
  const ownZero = ownZeroOf(ledger, load.id, missing.elevation, since);
  const repeated = repeatedMiss(ownZero.ledger, solution, load, since, isZeroSure, zeroThen);
  const misses = [
    repeated && ownZero.onScales(repeated),
    sidewaysMiss(ledger, withZeroAdded(solution, missing), load, since),
  ];
  return misses.filter((miss) => miss !== null && miss.shot !== zeroShot) as RepeatedMiss[];
});

const HITS = { elevation: 0, wind: 0 };

/** Whether a wrong velocity may be behind that miss. */
export const doubtOfMiss = besideSolution((document, solution) => {
  const miss = learnedMisses(document, solution).find(({ turret }) => turret === 'elevation');
  return miss ? velocityDoubt(document, miss.shot.id) : null;
});
