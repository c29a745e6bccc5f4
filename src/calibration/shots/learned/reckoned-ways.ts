import { clickRadians } from '../../../ballistics/angles';
import { liftOfShotRad } from '../../../ballistics/crosswind-lift';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad } from '../../../ballistics/group-centre';
import { ofLevelWindSeen } from '../../../ballistics/slope-wind';
import type { OpenFlight } from './accounts';
import { HARDLY_ODDER, type SeenZero } from './accounts';
import type { SeenMiss } from './causes-of-miss';
import { type Reckoned, reckonedMiss } from './reckoned-miss';
import type { ReadResult } from './telling-results';
import { lackedRad, leastOf, shotCountOf } from './told-miss';
import { seenLiftRad } from './unseen-wind';
import { type UnsolvedAir, unsolvedNow } from './unsolved-air';

/** What is known of a load, beside its results. */
export interface KnownOfLoad extends OpenFlight {
  /** It is known to hit at the zero of now. */
  isZeroSure: boolean;
  /** Its owner has entered that zero, and shoots this load: how odd it is all the same that the scope is zeroed with that. */
  enteredOddness?: number;
  /** Groups that went to the side have shown that the scope was knocked since. */
  wasKnocked: boolean;
}

/** What all results together say of a solution's clicks. */
export interface ReckonedWays {
  /** For each likely way to read them. */
  ways: readonly Reckoned[];
  /** What the load surely missed by where that was shot, whichever way is right; otherwise 0. */
  sureRadOf(result: ReadResult): number;
  /** By how much the scope is surely off, whichever way is right; otherwise 0. */
  offRad: number;
  /** The last one that was shot before the scope was moved, without anybody saying so. */
  lastBeforeMove?: ReadResult;
  /** What was shot with a former scope may come of clicks that were others than its record says. */
  areFormerClicksOpen: boolean;
}

export function reckonedWays(
  solution: BallisticSolution,
  results: readonly ReadResult[],
  { isZeroSure, enteredOddness, wasKnocked, ...flight }: KnownOfLoad,
): ReckonedWays {
  const { distanceM, elevationRadSigned, inputs } = solution;
  const formerZeros = results.flatMap(({ formerZero }) => formerZero ?? []);
  const ofZero = (zero?: string) => results.filter(({ formerZero }) => formerZero?.at === zero);
  const zeros = [
    { isSure: isZeroSure && !wasKnocked, enteredOddness, shot: ofZero() },
    ...[...new Set(formerZeros.map(({ at }) => at))].map((at) => ({
      // What its first shots were fired without knowing, its last one may have known.
      ...formerZeros.find((zero) => zero.at === at)!,
      shot: ofZero(at),
    })),
  ] as const;
  const air = { ...unsolvedNow(solution, results[0]!.shot), liftRad: seenLiftRad(solution, results) };
  // A wind that nobody had measured was as the one that the clicks are for.
  const airThen = (result: ReadResult): UnsolvedAir => ({
    ...result.air,
    liftRad: liftOfShotRad(result.shot) ?? air.liftRad,
  });
  const here = {
    distanceM,
    askedRad: ofFlightRad(elevationRadSigned, distanceM, inputs),
    ...air,
  };
  const count = Math.max(...results.map(({ readings }) => readings.length));
  const allWays = Array.from({ length: count }, (_, way) => {
    const seen = zeros.map(
      ({ shot, ...zero }): SeenZero => ({
        ...zero,
        groups: shot.map((result) => seenIn(way, { ...result, air: airThen(result) })),
      }),
    );
    return { way, ...reckonedMiss(seen as [SeenZero, ...SeenZero[]], here, flight) };
  });
  // A slip in the pressure, or a former velocity, is believed only where it explains all results about as well.
  const leastOdd = allWays.reduce((least, each) => (each.oddness < least.oddness ? each : least));
  const ways = allWays.flatMap((each) => {
    const believed = 2 - (each.oddness - leastOdd.oddness) / HARDLY_ODDER;
    if (believed >= 1) return [each];
    return believed > 0 ? [{ ...each, ...between(leastOdd, each, believed) }] : [];
  });
  const inOrder = zeros.flatMap(({ shot }) => shot);
  return {
    ways,
    sureRadOf: (result) => {
      const index = inOrder.indexOf(result);
      const isSettled = ways.some(({ way }) => inWay(way, result).isSettled);
      return isSettled || !ways[0]!.shown[index]!.isSure
        ? 0
        : leastOf(ways.map(({ shown }) => shown[index]!.rad));
    },
    offRad: leastOf(ways.map((way) => way.offRad)),
    lastBeforeMove: inOrder[Math.min(...ways.map(({ moved }) => moved))],
    areFormerClicksOpen: ways.some((way) => way.areFormerClicksOpen),
  };
}

/** What is hardly believed any more differs the less: from one air to the next, no way to read results comes or goes at once. */
function between(
  one: Reckoned,
  other: Reckoned,
  share: number,
): Pick<Reckoned, 'likelyRads' | 'askedRads' | 'shown'> {
  const mixed = (oneRad: number, otherRad: number) => oneRad + share * (otherRad - oneRad);
  const allMixed = (of: 'likelyRads' | 'askedRads') =>
    other[of].map((rad, index) => mixed(one[of][index] ?? one[of][0]!, rad));
  return {
    likelyRads: allMixed('likelyRads'),
    askedRads: allMixed('askedRads'),
    shown: other.shown.map((miss, index) => ({ ...miss, rad: mixed(one.shown[index]!.rad, miss.rad) })),
  };
}

/** What a result says the way that others are read which have more of them. */
const inWay = (way: number, { readings }: ReadResult) => readings[way] ?? readings[0]!;

function seenIn(way: number, result: ReadResult): SeenMiss {
  const { shot, observation, air } = result;
  const { distanceM } = shot.target;
  const { askedRad, missedRad, warmerC, isWarmthUnknown } = inWay(way, result);
  // What went farther than any wind on that slope sends it surely missed.
  const ofWindRad = Math.abs(ofLevelWindSeen(shot, lackedRad(result)));
  const openWindRad = Math.max(0, ofWindRad - Math.abs(missedRad));
  return {
    distanceM,
    askedRad: ofFlightRad(askedRad, distanceM, shot.snapshot.calculation.inputs),
    missedRad,
    liftRad: air.liftRad,
    warmerC,
    isWarmthUnknown,
    scatterRad: Math.hypot(centreSpreadRad(observation.group, distanceM), openWindRad),
    formerDialRad: formerDialRad(result),
    shotCount: shotCountOf(result),
  };
}

/** What was dialled on a scope that is off by now; 0 with that of now. */
export const formerDialRad = ({ shot: { actualInitialDial: dial }, formerZero }: ReadResult): number =>
  formerZero?.formerScope ? dial.elevationClicks * clickRadians(dial) : 0;

/** Nearer than the zero, clicks make up for the scope's height above the barrel, which no velocity or drag changes. */
const ofFlightRad = (
  askedRad: number,
  distanceM: number,
  { zeroDistanceM }: BallisticSolution['inputs'],
): number => (distanceM < zeroDistanceM ? 0 : askedRad);
