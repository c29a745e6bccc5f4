import { clickRadians } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LocalData } from '../../../document/local-data';
import type { ShotResult } from '../../ledger/shot-results';
import { byOthers } from './by-others';
import { isElsewhere } from './expected-centre';
import { readingsOf } from './result-by-now';
import { isNoGroup, type RepeatedMiss, toldMiss } from './told-miss';

/** A group that others speak against: something is mistyped, or the scope was moved between. */
export interface ContradictedResult extends ShotResult {
  /** The group that tells most of that place. */
  other: ShotResult;
}

/** Null where one load may do both, or so few shots may go anywhere. */
export const withOther = (document: LocalData, result: ShotResult | undefined): ContradictedResult | null =>
  result && !isNoGroup(result) ? againstOthers(document, result) : null;

/** The same also for fewer shots, which may be a first sign that the scope was knocked. */
export function againstOthers(document: LocalData, result: ShotResult): ContradictedResult | null {
  const { shot, observation } = result;
  const others = byOthers(document, shot);
  const centredRad = observation.observedCorrection!.elevation.clicks * clickRadians(shot.actualInitialDial);
  const { distanceM } = shot.target;
  const isSame = (rad: number) => Math.abs(centredRad - rad) < leastMissRad(observation.group, distanceM);
  // One load has done so twice.
  if (!others || others.askedThereRad.some(isSame)) return null;
  return isElsewhere(centredRad, others.centred, observation.group, distanceM)
    ? { ...result, other: others.nearest }
    : null;
}

/**
 * What a group asks for where it was shot, told beside the clicks to dial, which go by the others: null where these have it in them.
 * `result`: beside its own zero, as `missingRad` tells that.
 */
export function unheardMiss(
  result: ShotResult,
  solution: BallisticSolution,
  missingRad: number,
  toDial: number,
): RepeatedMiss | null {
  const { inputs, elevationRadSigned } = solution;
  const [reading] = readingsOf(solution, result, [inputs.muzzleVelocityFps], false) ?? [];
  if (!reading) return null;
  const centredRad = elevationRadSigned + missingRad + reading.missedRad;
  if (Math.abs(centredRad - toDial * clickRadians(inputs)) < leastMissRad()) return null;
  const solvedRad = unroundedRad(solution).elevation + missingRad;
  const missedRads = [centredRad - solvedRad];
  const miss = toldMiss(result, solution, { turret: 'elevation', solvedRad, missedRads });
  return miss && { ...miss, isUnconfirmed: true };
}
