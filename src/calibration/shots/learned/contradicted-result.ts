import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LocalData } from '../../../document/local-data';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { byOthers } from './by-others';
import { apartFrom } from './expected-centre';
import { oddResult } from './odd-result';
import { readingsOf } from './result-by-now';
import { isNoGroup, leastOf, type RepeatedMiss, toldMiss } from './told-miss';

/** A group that others speak against: something is mistyped, or the scope was moved between. */
export interface ContradictedResult extends ShotResult {
  /** The group that speaks against it; none where all others agree. */
  other?: ShotResult;
  /** Whose own contradiction has shown that; mostly itself. */
  shownBy: string;
  /** How far they are apart: from 1 on, no chance does that. */
  apart: number;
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
  const apart = apartFrom(centredRad, others.centred, observation.group, distanceM);
  return apart > 1 ? { ...result, other: others.nearest, shownBy: shot.id, apart } : null;
}

/** Two groups that one load hardly shoots. */
export interface ContradictionOfTwo extends ContradictedResult {
  /** What either says that the clicks lack; 0 where they say so of different sides. */
  agreedRad: number;
}

/** Where a load has shot only two groups, and the one speaks against the other. */
export function contradictionOfTwo(
  document: LocalData,
  results: readonly ShotResult[],
  missedRadOf: (result: ShotResult) => number,
): ContradictionOfTwo | null {
  const groups = results.filter((result) => !isNoGroup(result));
  if (groups.length !== 2) return null;
  const [one, other] = groups.map((group) => againstOthers(document, group));
  const found = one && other && other.apart >= one.apart ? other : (one ?? other);
  return found ? { ...found, agreedRad: leastOf(groups.map(missedRadOf)) } : null;
}

/** One slip has true results contradict it, too: of several, it is told alone. */
export function withoutTrueOnes(document: LocalData, found: ContradictedResult): ContradictedResult {
  const odd = oddResult(document, found.shot);
  return odd ? { ...found, ...odd.result, other: odd.other } : found;
}

/** Of how they are apart: until then, a load of another velocity may do it, and from there on nothing but a slip. */
const [MAYBE_ONE_LOAD, HARDLY_ONE_LOAD] = [1.4, 1.9];

/**
 * Of two groups that one load hardly shoots, nobody knows which is wrong: the farther they are apart, the nearer the clicks are to what both
 * ask for, or to the solution’s, until a third one agrees with either. Little by little, so that a centimetre on the target makes no leap.
 */
export function withDoubt(
  miss: RepeatedMiss,
  { apart, agreedRad }: ContradictionOfTwo,
  calculatedClicks: number,
  { inputs }: BallisticSolution,
): RepeatedMiss | null {
  const share = Math.min(1, Math.max(0, (HARDLY_ONE_LOAD - apart) / (HARDLY_ONE_LOAD - MAYBE_ONE_LOAD)));
  if (miss.turret !== 'elevation' || !miss.neededClicks || share === 1) return miss;
  const agreedClicks = wholeClicks(agreedRad, inputs);
  const faded = (clicks: number) => {
    const more = clicks - calculatedClicks;
    const sure = leastOf([more, agreedClicks]);
    return calculatedClicks + sure + Math.round(share * (more - sure));
  };
  const [least, most] = miss.neededClicks.map(faded) as [number, number];
  if (least === calculatedClicks || most === calculatedClicks) return null;
  const { inLevelWind } = miss;
  return {
    ...miss,
    neededClicks: [least, most],
    // By itself, this group asks for others.
    isOfAll: true,
    ...(inLevelWind !== undefined && { inLevelWind: inLevelWind + least - miss.neededClicks[0] }),
  };
}

/**
 * What a group asks for where it was shot, told beside the clicks to dial, which go by the others: null where these have it in them.
 * `result`: beside its own zero, as `missingRad` tells that.
 */
export function unheardMiss(
  ledger: CalibrationLedger,
  result: ShotResult,
  solution: BallisticSolution,
  missingRad: number,
  toDial: number,
): RepeatedMiss | null {
  const { inputs, elevationRadSigned } = solution;
  const [reading] = readingsOf(ledger, solution, result, [inputs.muzzleVelocityFps], false) ?? [];
  if (!reading) return null;
  const centredRad = elevationRadSigned + missingRad + reading.missedRad;
  if (Math.abs(centredRad - toDial * clickRadians(inputs)) < leastMissRad()) return null;
  const solvedRad = unroundedRad(solution).elevation + missingRad;
  const missedRads = [centredRad - solvedRad];
  const miss = toldMiss(result, solution, { turret: 'elevation', solvedRad, missedRads });
  return miss && { ...miss, isUnconfirmed: true };
}
