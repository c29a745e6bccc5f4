import { clickRadians } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, leastMissRad } from '../../ballistics/missing-at-zero';
import { isOtherVelocity } from '../../records/measured-velocity';
import type { ShotResult } from '../ledger/shot-results';
import { wasCentred } from './shot-texts';
import { windText } from './sideways-miss';
import { hasSameZero } from './told-miss';

/** A result that asks for no other clicks, and why: its shooter looks for it all the same. */
export interface QuietMiss extends ShotResult {
  why: string;
}

/** Null for a hit, and once the solution’s clicks are for another velocity, G7 or zero than those that missed. */
export function quietMissOf(result: ShotResult, { inputs, distanceM }: BallisticSolution): QuietMiss | null {
  const { inputs: then } = result.shot.snapshot.calculation;
  const isOfNow =
    hasSameZero(result.shot, { inputs }) &&
    then.bcG7 === inputs.bcG7 &&
    !isOtherVelocity(then.muzzleVelocityFps, inputs.muzzleVelocityFps);
  if (!isOfNow || wasCentred(result, true)) return null;
  const isAtZero = isNearlyAt(distanceM, inputs.zeroDistanceM);
  // At the zero, the page says already that it hit.
  const why = windText(result) || (!isAtZero && mayBeChance(result) ? 'So little may be chance.' : '');
  return why ? { ...result, why } : null;
}

function mayBeChance({ shot: { actualInitialDial: dial }, observation }: ShotResult): boolean {
  const { elevation, wind } = observation.observedCorrection!;
  const offClicks = Math.max(
    Math.abs(elevation.clicks - dial.elevationClicks),
    Math.abs(wind.clicks - dial.windClicks),
  );
  return offClicks * clickRadians(dial) <= leastMissRad(observation.group.shotCount);
}
