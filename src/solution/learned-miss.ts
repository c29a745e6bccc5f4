import { flightLedger } from '../calibration/shots/flight-ledger';
import { type RepeatedMiss, repeatedMiss } from '../calibration/shots/repeated-miss';
import { velocityDoubt } from '../calibration/shots/velocity-doubt';
import { missedZeroShot, zeroedAt } from '../calibration/shots/zero-of-load';
import { besideSolution } from './beside-solution';

/** What the shooter's own results say against a solution. What the load misses at the zero is told with the clicks. */
export const learnedMiss = besideSolution((document, solution): RepeatedMiss | null => {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  const miss = load && repeatedMiss(flightLedger(document), solution, load, zeroedAt(document, solution));
  return miss && miss.shot !== missedZeroShot(document, solution) ? miss : null;
});

/** Whether a wrong velocity may be behind that miss. */
export const doubtOfMiss = besideSolution((document, solution) => {
  const miss = learnedMiss(document, solution);
  return miss && velocityDoubt(document, miss.shot.id);
});
