import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../../ballistics/group-centre';
import { inWay, type ReadResult } from './read-result';
import { type Reckoned, reckonedMiss, type SeenMiss, type SeenZero } from './reckoned-miss';
import { SHOTS_OF_GROUP } from './told-miss';

/** What is known of a load, beside its results. */
export interface KnownOfLoad {
  /** It is known to hit at the zero of now. */
  isZeroSure: boolean;
  /** Its coefficient was found beside other values, and nobody has called it right since. */
  isDragInDoubt: boolean;
}

/** What all results together say of a solution's clicks, for each way to read them. */
export function reckonedWays(
  { distanceM, elevationRadSigned, inputs }: BallisticSolution,
  results: readonly ReadResult[],
  { isZeroSure, isDragInDoubt }: KnownOfLoad,
): Reckoned[] {
  const formerZeros = results.flatMap(({ formerZero }) => formerZero ?? []);
  const here = {
    distanceM,
    askedRad: ofFlightRad(elevationRadSigned, distanceM, inputs),
    liftRad: results[0]!.lifts.nowRad,
  };
  const ways = Math.max(...results.map(({ readings }) => readings.length));
  return Array.from({ length: ways }, (_, way) => {
    const groupsAt = (zero?: string) =>
      results.filter(({ formerZero }) => formerZero?.at === zero).map((result) => seenIn(way, result));
    const ofNow: SeenZero = { isSure: isZeroSure, groups: groupsAt() };
    const ofFormer = [...new Set(formerZeros.map(({ at }) => at))].map((at) => ({
      // What its first shots were fired without knowing, its last one may have known.
      isSure: formerZeros.find((zero) => zero.at === at)!.isSure,
      groups: groupsAt(at),
    }));
    return reckonedMiss([ofNow, ...ofFormer], here, isDragInDoubt);
  });
}

function seenIn(way: number, { shot, readings, observation, lifts }: ReadResult): SeenMiss {
  const { distanceM } = shot.target;
  const { askedRad, missedRad } = inWay(readings, way);
  return {
    distanceM,
    askedRad: ofFlightRad(askedRad, distanceM, shot.snapshot.calculation.inputs),
    missedRad,
    liftRad: lifts.shotRad,
    scatterRad: scatterRad(observation.group.shotCount),
  };
}

/** Nearer than the zero, clicks make up for the scope's height above the barrel, which no velocity or drag changes. */
const ofFlightRad = (
  askedRad: number,
  distanceM: number,
  { zeroDistanceM }: BallisticSolution['inputs'],
): number => (distanceM < zeroDistanceM ? 0 : askedRad);

/** Half of what is a miss for a group; the centre of more shots is known better. */
const scatterRad = (shotCount: number | null): number =>
  (LEAST_MISS_MOA / 2) * RADIANS_PER_MOA * Math.sqrt(SHOTS_OF_GROUP / (shotCount ?? 1));
