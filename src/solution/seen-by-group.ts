import { leastMissRad } from '../ballistics/group-centre';
import { flightLedger } from '../calibration/shots/flight-ledger';
import { knownNow } from '../calibration/shots/learned/known-now';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { isNoGroup, resultsFor } from '../calibration/shots/learned/told-miss';
import { isReadLater } from '../shared/read-later';
import { dialledByResults } from './beside-clicks';
import { besideSolution } from './beside-solution';
import { NEARLY_AS_FAR, OTHER_TEMPERATURE_C } from './temperature-notices';

/** What the last group of such air has shown of the clicks to dial. */
export type SeenByGroup = 'hit' | 'low' | 'high';

/**
 * What a group hit about as far away tells more than any velocity: one that missed bears a doubt out, until the clicks go by it. Undefined
 * where none was shot.
 */
export const seenByGroup = besideSolution((document, solution): SeenByGroup | undefined => {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return undefined;
  const { distanceM, inputs } = solution;
  const last = resultsFor(flightLedger(document), solution, load, '').find(
    (result) =>
      !isNoGroup(result) &&
      result.shot.target.distanceM >= NEARLY_AS_FAR * distanceM &&
      Math.abs(result.shot.snapshot.environment.temperatureC - inputs.environment.temperatureC) <
        OTHER_TEMPERATURE_C,
  );
  if (!last) return undefined;
  if (dialledByResults('elevation', learnedMisses(document, solution))) return 'hit';
  const areSessionsRead = !isReadLater(document.chronographSessions);
  const missedRad = knownNow(document, solution, load, areSessionsRead).missedRadOf(last);
  if (Math.abs(missedRad) < leastMissRad(last.observation.group, last.shot.target.distanceM)) return 'hit';
  return missedRad > 0 ? 'low' : 'high';
});
