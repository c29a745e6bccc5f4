import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { isNearlyAt } from '../../../shared/near';
import { counted, listed } from '../../../shared/words';
import type { ShotResult } from '../../ledger/shot-results';
import { type RepeatedMiss, sideOf } from './told-miss';

/** The same miss at several distances: no velocity and no wind does that, but a scope that is off. */
export interface MissEverywhere {
  /** What the turret lacks, up and right being positive. */
  lackedRad: number;
  /** At how many distances it was seen. */
  placeCount: number;
}

/** `results`: those that went to that side; `lackedRad`: by how much the scope is surely off. */
export function missEverywhere(
  lackedRad: number,
  results: readonly ShotResult[],
): MissEverywhere | undefined {
  const placesM: number[] = [];
  for (const { shot } of results) {
    const { distanceM } = shot.target;
    if (!placesM.some((placeM) => isNearlyAt(distanceM, placeM))) placesM.push(distanceM);
  }
  const isMiss = Math.abs(lackedRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA;
  return isMiss && placesM.length > 1 ? { lackedRad, placeCount: placesM.length } : undefined;
}

/** "The same miss at 3 distances, about 8 clicks low: check the zero at 100 m."; empty where there is none. */
export function missEverywhereText(misses: readonly RepeatedMiss[], { inputs }: BallisticSolution): string {
  const alike = misses.flatMap(({ turret, everywhere }) => (everywhere ? { ...everywhere, turret } : []));
  if (alike.length === 0) return '';
  const off = alike.map(({ turret, lackedRad }, index) => {
    const clicks = Math.max(1, Math.round(Math.abs(lackedRad) / clickRadians(inputs)));
    return `${index === 0 ? counted(clicks, 'click') : clicks} ${sideOf(turret, lackedRad)}`;
  });
  const placeCount = Math.max(...alike.map((each) => each.placeCount));
  return `The same miss at ${placeCount} distances, about ${listed(off)}: check the zero at ${inputs.zeroDistanceM} m.`;
}
