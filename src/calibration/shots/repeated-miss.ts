import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { unroundedRad } from '../../ballistics/unrounded';
import type { LoadProfile } from '../../records/record-types';
import { isSameClick } from '../../records/sight';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';
import type { FormerZero } from './flight-from-zero';
import { LIKELY_LIFT, type Reckoned, reckonedMiss } from './reckoned-miss';
import {
  isAirOpen,
  isOtherLift,
  type Lifts,
  liftsOf,
  missedInWindOfNow,
  type Reading,
  readingsOf,
} from './result-by-now';
import {
  hasSameZero,
  isOfFewShots,
  LARGE_MISS_MOA,
  leastOf,
  type Missing,
  type RepeatedMiss,
  resultsFor,
  SHOTS_OF_GROUP,
  toldMiss,
} from './told-miss';
import { velocitiesThen, type WasMeasured } from './velocity-then';

interface ReadResult extends ShotResult {
  /** What it says of rifle and load as they are now, with each velocity and air that it may have had; first with the velocity of now. */
  readings: readonly Reading[];
  /** Null for that of now. */
  formerZero: FormerZero | null;
  lifts: Lifts;
  /** Between which shares of that its crosswinds lift the load, with each of the readings. */
  liftedShares: readonly Reckoned['liftedShares'][];
}

/** What is known beside the results: the zero that the clicks count from, and what has been learned from them. */
interface KnownNow {
  /** When somebody said so. */
  zeroedAt?: string;
  /** When the scope was last turned, as far as words or shots tell. */
  turnedAt?: string;
  isSure?: boolean;
  /** What the load misses there, and is dialled beside these clicks. */
  missingRad?: number;
  /** The former zero that a shot counted from; null where it tells nothing of the load's flight. */
  zeroThen?: (shot: UsedSolutionShotEvent) => FormerZero | null;
  /** The results that the load's coefficient was made of. */
  learned?: ReadonlySet<string>;
  wasMeasured?: WasMeasured;
  /** The load's coefficient was found beside other values, and nobody has called it right since. */
  isDragInDoubt?: boolean;
}

/** So many tell enough, and each has to be worked out anew. */
const MOST_RESULTS = 8;

/**
 * What results say against these clicks: those that were fired, or others that a changed load gives since. What was last seen here
 * counts; what was seen elsewhere is reckoned. Null for a load that is no longer the ammunition that was shot.
 */
export function repeatedMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  {
    zeroedAt = '',
    turnedAt = zeroedAt,
    isSure: isZeroSure = true,
    missingRad = 0,
    zeroThen = () => null,
    learned = new Set(),
    wasMeasured = () => false,
    isDragInDoubt = false,
  }: KnownNow = {},
): RepeatedMiss | null {
  const results: ReadResult[] = [];
  let ofOtherZero: ReadResult | undefined;
  for (const result of resultsFor(ledger, solution, load, '')) {
    const { usedAt, target } = result.shot;
    const isOfNow = usedAt > turnedAt && hasSameZero(result.shot, solution);
    // Beside a zero that may be off, its flight alone tells nothing of today's clicks.
    const formerZero = !isOfNow && isZeroSure ? zeroThen(result.shot) : null;
    const lifts = liftsOf(solution, result);
    const isOvertakenAt = (zero?: string) =>
      results.some(
        (later) =>
          later.formerZero?.at === zero &&
          !isOfFew(later) &&
          !isOtherLift(solution, later.lifts.shotRad, lifts.shotRad) &&
          isNearlyAt(target.distanceM, later.shot.target.distanceM),
      );
    const isTelling = (isOfNow || formerZero !== null) && !isOvertakenAt(formerZero?.at);
    // Neither another zero distance nor other shots surely say that the scope was turned.
    const mayBeOfNow =
      !isOfNow &&
      !formerZero?.isSure &&
      usedAt > zeroedAt &&
      isSameClick(result.shot.actualInitialDial, solution.inputs);
    const isFact =
      mayBeOfNow && !ofOtherZero && !isOvertakenAt() && isNearlyAt(target.distanceM, solution.distanceM);
    const isLearned = learned.has(result.observation.id);
    const readings =
      isTelling || isFact
        ? readingsOf(solution, result, velocitiesThen(solution, load, result.shot, wasMeasured), isLearned)
        : null;
    if (!readings) continue;
    const read: ReadResult = { ...result, readings, formerZero, lifts, liftedShares: [LIKELY_LIFT] };
    if (isFact) ofOtherZero = read;
    if (isTelling) results.push(read);
    if (results.length === MOST_RESULTS) break;
  }
  const now: Now = {
    solution,
    isZeroSure,
    isDragInDoubt,
    solvedRad: unroundedRad(solution).elevation + missingRad,
  };
  const miss = results.length > 0 ? missHere(now, results) : null;
  if (!ofOtherZero || (miss && !miss.isOfFew)) return miss;
  const former = asksForClicks(ofOtherZero) && missOf(now, ofOtherZero, waysMissedOf(ofOtherZero), true);
  return former || miss;
}

interface Now extends Pick<Missing, 'solvedRad'> {
  solution: BallisticSolution;
  isZeroSure: boolean;
  isDragInDoubt: boolean;
}

/** The latest result comes first. */
function missHere(now: Now, read: readonly ReadResult[]): RepeatedMiss | null {
  const { solution } = now;
  // Another velocity, or air that was corrected, may explain a shot: only what misses each way is a miss.
  const ways = Math.max(...read.map(({ readings }) => readings.length));
  const reckoned = Array.from({ length: ways }, (_, index) => reckonedWith(now, read, index));
  const liftedShares = reckoned.map((each) => each.liftedShares);
  const results = read.map((result) => ({ ...result, liftedShares }));
  const ofNow = results.filter(({ formerZero }) => formerZero === null);
  const telling = ofNow.slice(0, Math.max(...reckoned.map(({ count }) => count)));
  const inAnyWind = telling.filter(({ shot }) => isNearlyAt(shot.target.distanceM, solution.distanceM));
  // What was seen in such a wind goes before what another one leaves open.
  const here = [...inAnyWind.filter((result) => !isWindOther(solution, result)), ...inAnyWind];
  const missSeen = (result: ReadResult) =>
    isBeside(result) ? missOf(now, result, waysMissedOf(result)) : null;
  const [last] = here;
  const group = here.find((result) => !isOfFew(result));
  const miss = group
    ? missSeen(group)
    : missElsewhere(
        now,
        telling,
        results.filter(({ formerZero }) => formerZero !== null),
        reckoned,
      );
  if (!last || last === group) return miss;
  // One or two shots are no reason to forget what groups have shown.
  return miss ? { ...miss, laterOfFew: last } : missSeen(last);
}

/** What groups at other distances say of this one. */
function missElsewhere(
  now: Now,
  telling: readonly ReadResult[],
  ofFormer: readonly ReadResult[],
  reckoned: readonly Reckoned[],
): RepeatedMiss | null {
  const { distanceM, inputs } = now.solution;
  const waysMissed = reckoned.map(({ missedRads }) => missedRads);
  const likeliestRad = waysMissed[0]!.reduce((sum, rad) => sum + rad, 0);
  const isOfThatSide = (result: ReadResult) =>
    missedRadOf(result) * likeliestRad > 0 && asksForClicks(result);
  const isFarther = ({ shot }: ReadResult) => !isNearlyAt(shot.target.distanceM, inputs.zeroDistanceM);
  // One from the zero tells little of a flight, and a former one little of this zero.
  const told = [telling.filter(isFarther), ofFormer.filter(isFarther), telling]
    .map((all) => all.filter(isOfThatSide))
    .find(({ length }) => length > 0);
  if (!told) return null;
  const nearest = nearestTo(distanceM, told);
  const isFarthest = telling.every(({ shot }) => shot.target.distanceM <= nearest.shot.target.distanceM);
  const isNoLess = isFarthest && telling.includes(nearest) && reckoned.every((way) => way.isNoLess);
  return missOf(now, nearest, isNoLess ? noLess(waysMissed, missedRadOf(nearest)) : waysMissed);
}

/** What makes a load miss does so by no less farther away, unless another cause makes up for it: of a large miss, only how much more it is may be open. */
const noLess = (waysMissed: WaysMissed, seenRad: number): WaysMissed =>
  waysMissed.map((missedRads) =>
    Math.abs(seenRad) >= LARGE_MISS_MOA * RADIANS_PER_MOA || missedRads.every((rad) => rad * seenRad > 0)
      ? missedRads.map((rad) => (seenRad < 0 ? Math.min(rad, seenRad) : Math.max(rad, seenRad)))
      : missedRads,
  );

/** How far from its aim the whole clicks of now send such a group where it was shot: that alone says whether it is a miss, anywhere. */
function besideRad(result: ReadResult): number {
  const { askedRad } = result.readings[0]!;
  const { actualInitialDial: turret } = result.shot;
  const missedRad = missedRadOf(result);
  return missedRad && missedRad + askedRad - wholeClicks(askedRad, turret) * clickRadians(turret);
}

const missedRadOf = (result: ReadResult): number => leastOf(waysMissedOf(result).flatMap(likeliest));

const isBeside = (result: ReadResult): boolean =>
  Math.abs(besideRad(result)) >= LEAST_MISS_MOA * RADIANS_PER_MOA;

const isOfFew = (result: ReadResult): boolean => isOfFewShots(result, besideRad(result));

/** Only what asks for other clicks where it was shot does so elsewhere: the rest tells how well the others are known. */
const asksForClicks = (result: ReadResult): boolean => isBeside(result) && !isOfFew(result);

/** By how much the load misses, each way that a result can be read: once, or between two angles. */
type WaysMissed = readonly (readonly number[])[];

const waysMissedOf = ({ readings, lifts, liftedShares }: ReadResult): WaysMissed =>
  readings.map(({ unsettledRad }, index) =>
    missedInWindOfNow(unsettledRad, lifts, liftedShares[index] ?? liftedShares[0]!),
  );

const isWindOther = (solution: BallisticSolution, { lifts }: ReadResult): boolean =>
  isOtherLift(solution, lifts.shotRad, lifts.nowRad);

function missOf(
  { solution, solvedRad }: Now,
  result: ReadResult,
  waysMissed: WaysMissed,
  isOfOtherZero = false,
): RepeatedMiss | null {
  // Observed clicks have in them what a load misses, from this zero.
  const observedRad =
    result.formerZero === null ? unroundedRad(solution).elevation - solution.elevationRadSigned : 0;
  const ways = waysMissed.map((missedRads) => missedRads.map((missedRad) => missedRad - observedRad));
  const miss = toldMiss(result, solution, {
    turret: 'elevation',
    solvedRad,
    missedRads: ways.flatMap(likeliest),
    neededRads: ways.flat(),
    isOfOtherZero,
  });
  return (
    miss && {
      ...miss,
      isOfFew: isOfFew(result),
      ...(miss.neededClicks && isAirOpen(solution, result) && { isAirOpen: true }),
      ...(isWindOther(solution, result) && { isWindOther: true }),
    }
  );
}

/** Once its side is sure, the likeliest miss is worth telling. */
function likeliest(missingRads: readonly number[]): readonly number[] {
  const [least, most] = [Math.min(...missingRads), Math.max(...missingRads)];
  return least * most > 0 ? [(least + most) / 2] : missingRads;
}

function reckonedWith(
  { solution: { distanceM, elevationRadSigned, inputs }, isZeroSure, isDragInDoubt }: Now,
  results: readonly ReadResult[],
  index: number,
) {
  const groupsAt = (at?: string) =>
    results
      .filter(({ formerZero }) => formerZero?.at === at)
      .map(({ shot, readings, observation, lifts }) => {
        const reading = readings[index] ?? readings[0]!;
        return {
          distanceM: shot.target.distanceM,
          askedRad: ofFlightRad(reading.askedRad, shot.target.distanceM, shot.snapshot.calculation.inputs),
          missedRad: reading.missedRad,
          liftRad: lifts.shotRad,
          scatterRad: scatterRad(observation.group.shotCount),
        };
      });
  const ofNow = { isSure: isZeroSure, groups: groupsAt() };
  const formerZeros = results.flatMap(({ formerZero }) => formerZero ?? []);
  const ofFormer = [...new Set(formerZeros.map(({ at }) => at))].map((at) => ({
    // What its first shots were fired without knowing, its last one may have known.
    isSure: formerZeros.find((zero) => zero.at === at)!.isSure,
    groups: groupsAt(at),
  }));
  const here = {
    distanceM,
    askedRad: ofFlightRad(elevationRadSigned, distanceM, inputs),
    liftRad: results[0]!.lifts.nowRad,
  };
  return reckonedMiss([ofNow, ...ofFormer], here, isDragInDoubt);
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

function nearestTo(distanceM: number, results: readonly ReadResult[]): ReadResult {
  const apart = ({ shot }: ReadResult) => Math.abs(Math.log(shot.target.distanceM / distanceM));
  return results.reduce((best, each) => (apart(each) < apart(best) ? each : best));
}
