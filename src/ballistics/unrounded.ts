import { RADIANS_PER_MOA } from './angles';
import type { BallisticSolution } from './firing-solution-types';

/** What a solution's clicks were rounded from, up and right being positive. */
export function unroundedRad({
  calibrationAdjustment: observed,
  elevationRadSigned,
  windageRadSigned,
}: BallisticSolution): Readonly<Record<'elevation' | 'wind', number>> {
  if (!observed) return { elevation: elevationRadSigned, wind: windageRadSigned };
  const { elevationMoaSigned, windMoaSigned } = observed.applied;
  return { elevation: elevationMoaSigned * RADIANS_PER_MOA, wind: windMoaSigned * RADIANS_PER_MOA };
}
