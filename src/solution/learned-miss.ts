import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { toldLedger } from '../calibration/shots/put-away';
import { type RepeatedMiss, repeatedMiss } from '../calibration/shots/repeated-miss';
import type { LocalData } from '../document/local-data';
import { remembered, rememberedFor } from '../shared/remembered';
import { missedZeroShot, zeroedAt } from './zero';

/** What the shooter's own results say against a solution. What the load misses at the zero is told with the clicks. */
export const learnedMiss = (document: LocalData, solution: BallisticSolution): RepeatedMiss | null =>
  missOf(solution)(document);

const missOf = remembered((solution: BallisticSolution) =>
  rememberedFor<LocalData, RepeatedMiss | null>(
    ['calibration', 'dopeRecords', 'rifles', 'loads', 'activeRifleId', 'activeLoadId', 'zeroings'],
    (document) => {
      const load = document.loads.find(({ id }) => id === solution.loadId);
      const miss = load && repeatedMiss(toldLedger(document), solution, load, zeroedAt(document, solution));
      return miss && miss.shot !== missedZeroShot(document, solution) ? miss : null;
    },
  ),
);
