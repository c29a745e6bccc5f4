import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { leastMissRad } from '../ballistics/group-centre';
import type { ShotResult } from '../calibration/ledger/shot-results';
import { flightLedger } from '../calibration/shots/flight-ledger';
import { knownNow } from '../calibration/shots/learned/known-now';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { isNoGroup, type RepeatedMiss, resultsFor } from '../calibration/shots/learned/told-miss';
import { isVelocityOfHits } from '../calibration/shots/learned/velocity-of-hits';
import type { LocalData } from '../document/local-data';
import { isReadLater } from '../shared/read-later';
import { correctionsOf, dialledByResults, isOpen, resultsOn, signed } from './beside-clicks';
import { besideSolution } from './beside-solution';
import { firingContext } from './firing-context';
import { NEARLY_AS_FAR, OTHER_TEMPERATURE_C } from './temperature-notices';

/** What the last group of such air has shown of the clicks to dial; 'nearer' where only nearer ones were shot, and the clicks go by these or by a velocity that fits them. */
export type SeenByGroup = 'hit' | 'low' | 'high' | 'nearer';

/**
 * What a group hit about as far away tells more than any velocity: one that missed bears a doubt out, until the clicks go by it. Undefined
 * where none was shot.
 */
export const seenByGroup = besideSolution((document, solution): SeenByGroup | undefined => {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return undefined;
  const { distanceM, inputs } = solution;
  const groups = resultsFor(flightLedger(document), solution, load, '').filter(
    (result) => !isNoGroup(result),
  );
  const ofSuchAir = groups.filter(
    ({ shot }) =>
      Math.abs(shot.snapshot.environment.temperatureC - inputs.environment.temperatureC) <
      OTHER_TEMPERATURE_C,
  );
  const isAsFar = ({ shot }: ShotResult) => shot.target.distanceM >= NEARLY_AS_FAR * distanceM;
  const last = ofSuchAir.find(isAsFar);
  const misses = learnedMisses(document, solution);
  // Clicks that go by groups go by no box. What other air makes of them is told by itself.
  if (dialledByResults('elevation', misses)) return groups.some(isAsFar) ? 'hit' : 'nearer';
  if (isToldHigh(document, solution, misses)) return 'high';
  if (!last) {
    const isInQuestion = ofSuchAir.length > 0 && firingContext(document).isVelocityOnlyTyped();
    return isInQuestion && isVelocityOfHits(document, solution) ? 'nearer' : undefined;
  }
  const areSessionsRead = !isReadLater(document.chronographSessions);
  const missedRad = knownNow(document, solution, load, areSessionsRead).missedRadOf(last);
  if (Math.abs(missedRad) < leastMissRad(last.observation.group, last.shot.target.distanceM)) return 'hit';
  return missedRad > 0 ? 'low' : 'high';
});

/** Whether these clicks are said to go high, by what was shot here or at the zero: nobody is told the contrary beside that. */
const isToldHigh = (
  document: LocalData,
  solution: BallisticSolution,
  misses: readonly RepeatedMiss[],
): boolean =>
  resultsOn('elevation', misses).some(({ side }) => side === 'high') ||
  correctionsOf(document, solution).some(
    (each) => each.turret === 'elevation' && isOpen(each) && signed(each) < 0,
  );
