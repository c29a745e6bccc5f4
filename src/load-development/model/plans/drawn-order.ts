import { checksum } from '../../../shared/checksum';
import { mulberry32 } from '../../../shared/fixed-random';
import type { DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';

/**
 * The order of a RANDOMIZED step: every pass has one round of each point, mixed anew. It follows from the points and from how often they were
 * shot, so that all phones tell the same, and the plan on paper that of the first run. Gives the points’ places, pass by pass.
 */
export function drawnPasses(pointIds: readonly string[], passes: number, runNumber: number): number[][] {
  // In the same order, the cold barrel would fall to the same point each time.
  const drawnBy = runNumber > 1 ? [...pointIds, runNumber] : pointIds;
  const random = mulberry32(Number.parseInt(checksum(drawnBy.join('|')), 36));
  return Array.from({ length: passes }, () => {
    const left = pointIds.map((_, place) => place);
    return pointIds.flatMap(() => left.splice(Math.floor(random() * left.length), 1));
  });
}

/** The planned rounds one after the other, each by its point; empty where the step is fired in the order of its list. */
export function drawnRounds(
  { firingOrder, testPoints }: Pick<DevelopmentStep, 'firingOrder' | 'testPoints'>,
  runNumber = 1,
): DevelopmentTestPoint[] {
  if (firingOrder !== 'randomized' || testPoints.length < 2) return [];
  const ids = testPoints.map(({ id }) => id);
  const passes = Math.max(...testPoints.map(({ shotsPlanned }) => shotsPlanned));
  return drawnPasses(ids, passes, runNumber).flatMap((places, pass) =>
    places.map((place) => testPoints[place]!).filter(({ shotsPlanned }) => shotsPlanned > pass),
  );
}
