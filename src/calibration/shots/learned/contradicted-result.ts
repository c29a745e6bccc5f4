import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import type { LocalData } from '../../../document/local-data';
import type { ShotResult } from '../../ledger/shot-results';
import { byOthers } from './by-others';
import { isElsewhere } from './expected-centre';
import { readingsOf } from './result-by-now';
import { isNoGroup } from './told-miss';

/** A group that others speak against: something is mistyped, or the scope was moved between. */
export interface ContradictedResult extends ShotResult {
  /** The group that tells most of that place. */
  other: ShotResult;
  /** What would centre it today, up being positive, where the clicks to dial go by the others. */
  aloneClicks?: number;
}

/** Null where one load may do both, or so few shots may go anywhere. */
export function withOther(document: LocalData, result: ShotResult | undefined): ContradictedResult | null {
  if (!result || isNoGroup(result)) return null;
  const { shot, observation } = result;
  const others = byOthers(document, shot);
  const centredRad = observation.observedCorrection!.elevation.clicks * clickRadians(shot.actualInitialDial);
  return others && isElsewhere(centredRad, others.centred, observation.group, shot.target.distanceM)
    ? { ...result, other: others.nearest }
    : null;
}

/** The same of one where it was shot, beside the clicks to dial there. */
export function besideDialled(
  result: ContradictedResult,
  solution: BallisticSolution,
  toDial: number,
): ContradictedResult {
  const { inputs, elevationRadSigned } = solution;
  const [reading] = readingsOf(solution, result, [inputs.muzzleVelocityFps], false) ?? [];
  if (!reading) return result;
  const aloneClicks = wholeClicks(elevationRadSigned + reading.missedRad, inputs);
  const isHeard = Math.abs(aloneClicks - toDial) * clickRadians(inputs) < leastMissRad();
  return isHeard ? result : { ...result, aloneClicks };
}
