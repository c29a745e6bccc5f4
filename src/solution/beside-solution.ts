import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { LocalData } from '../document/local-data';
import { remembered, rememberedFor } from '../shared/remembered';

/** What records and shots say of a solution, worked out again only once one of them has changed. */
export function besideSolution<Answer>(
  work: (document: LocalData, solution: BallisticSolution) => Answer,
): (document: LocalData, solution: BallisticSolution) => Answer {
  const answers = remembered((solution: BallisticSolution) =>
    rememberedFor<LocalData, Answer>(
      ['calibration', 'dopeRecords', 'rifles', 'loads', 'activeRifleId', 'activeLoadId', 'zeroings'],
      (document) => work(document, solution),
    ),
  );
  return (document, solution) => answers(solution)(document);
}
