import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { LEARNED_FROM } from '../calibration/shots/learned/learned-from';
import type { LocalData } from '../document/local-data';
import { rememberedBeside } from '../shared/remembered';

/** What records and shots say of a solution, worked out again only once one of them has changed. */
export const besideSolution = <Answer>(
  work: (document: LocalData, solution: BallisticSolution) => Answer,
): ((document: LocalData, solution: BallisticSolution) => Answer) =>
  rememberedBeside([...LEARNED_FROM, 'activeRifleId', 'activeLoadId'], work);
