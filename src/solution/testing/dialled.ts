/*
 * Gives tests one signed number of elevation clicks for a solution. The shooter's rifle, load and
 * ledger are put into a default document, and clicks learned from results there go before the
 * calculated ones.
 */
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { learnedMisses } from '../../calibration/shots/learned/learned-miss';
import type { createShooter } from '../../calibration/testing/outing';
import { createDefaultData } from '../../document/defaults';
import { correctionsOf, dialByResults, dialsBeside, signed } from '../beside-clicks';

type Shooter = Pick<ReturnType<typeof createShooter>, 'rifle' | 'load' | 'ledger'>;

/** What a shooter's page has them dial up for a solution, by results or without. */
export function dialledUp({ rifle, load, ledger }: Shooter, solution: BallisticSolution): number {
  const document = { ...createDefaultData(), ...{ rifles: [rifle], loads: [load], calibration: ledger } };
  const byResults = dialByResults('elevation', learnedMisses(document, solution));
  // Without results the last dial beside the solution counts, so that list must not be empty here.
  return byResults
    ? signed(byResults)
    : dialsBeside(solution, correctionsOf(document, solution)).at(-1)!.elevationClicks;
}
