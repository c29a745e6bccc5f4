import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { LocalData } from '../document/local-data';
import { rememberedBeside } from '../shared/remembered';

/** What records and shots say of a solution, worked out again only once one of them has changed. */
export const besideSolution = <Answer>(
  work: (document: LocalData, solution: BallisticSolution) => Answer,
): ((document: LocalData, solution: BallisticSolution) => Answer) =>
  rememberedBeside(
    [
      'calibration',
      'dopeRecords',
      'targetPhotoWorkspace',
      'rifles',
      'loads',
      'activeRifleId',
      'activeLoadId',
      'zeroings',
      'chronographSessions',
      'confirmedChanges',
    ],
    work,
  );
