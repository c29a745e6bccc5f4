import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad, LEAST_MISS_MOA } from '../../../ballistics/group-centre';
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

/** A result, and by how much it missed on one turret. */
type Missed = ShotResult & { missedRad: number };

/** `results`: those that went to that side, the latest first; `lackedRad`: by how much the scope is surely off. */
export function missEverywhere(lackedRad: number, results: readonly Missed[]): MissEverywhere | undefined {
  const places: Missed[] = [];
  for (const result of results) {
    const isThere = ({ shot }: Missed) => isNearlyAt(result.shot.target.distanceM, shot.target.distanceM);
    if (!places.some(isThere)) places.push(result);
  }
  const isMiss = Math.abs(lackedRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA;
  return isMiss && places.length > 1 && !isGrowing(places)
    ? { lackedRad, placeCount: places.length }
    : undefined;
}

/** Whether the farthest one missed by a larger angle than the nearest, and not by chance: a velocity or a wind does that. */
function isGrowing(places: readonly Missed[]): boolean {
  const inOrder = [...places].sort((one, other) => one.shot.target.distanceM - other.shot.target.distanceM);
  const [nearest, farthest] = [inOrder[0]!, inOrder.at(-1)!];
  const [nearRad, farRad] = [nearest, farthest].map(({ observation, shot }) =>
    centreSpreadRad(observation.group, shot.target.distanceM),
  ) as [number, number];
  return Math.abs(farthest.missedRad) - Math.abs(nearest.missedRad) > 2 * Math.hypot(nearRad, farRad);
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
