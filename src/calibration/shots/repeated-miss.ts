import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt } from '../../ballistics/missing-at-zero';
import { unroundedRad } from '../../ballistics/unrounded';
import type { LoadProfile } from '../../records/record-types';
import type { CalibrationLedger } from '../ledger/ledger-types';
import {
  asksForClicks,
  isBeside,
  isOfFew,
  likeliest,
  missedRadOf,
  type ReadResult,
  type WaysMissed,
  waysMissedOf,
} from './read-result';
import type { Reckoned } from './reckoned-miss';
import { type KnownOfLoad, reckonedWays } from './reckoned-ways';
import { isAirOpen, isWindOther } from './result-by-now';
import { type KnownOfResults, tellingResults } from './telling-results';
import { isNoGroup, LARGE_MISS_MOA, type Missing, type RepeatedMiss, toldMiss } from './told-miss';

interface KnownNow extends KnownOfResults, KnownOfLoad {
  /** What the load misses at the zero, and is dialled beside these clicks. */
  missingRad: number;
}

const NOTHING_SAID: KnownNow = {
  zeroedAt: '',
  turnedAt: '',
  isZeroSure: true,
  missingRad: 0,
  zeroThen: () => null,
  learned: new Set(),
  isDragInDoubt: false,
  wasMeasured: () => false,
};

/** The clicks that results are held against. */
interface Now extends Pick<Missing, 'solvedRad'> {
  solution: BallisticSolution;
}

/**
 * What results say against these clicks: those that were fired, or others that a changed load gives since. What was last seen here
 * counts; what was seen elsewhere, or in another wind, is reckoned. Null for a load that is no longer the ammunition that was shot.
 */
export function repeatedMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  beside: Partial<KnownNow> = {},
): RepeatedMiss | null {
  const known: KnownNow = { ...NOTHING_SAID, turnedAt: beside.zeroedAt ?? '', ...beside };
  const { telling, ofOpenZero } = tellingResults(ledger, solution, load, known);
  const now: Now = { solution, solvedRad: unroundedRad(solution).elevation + known.missingRad };
  const miss = telling.length > 0 ? missTold(now, telling, known) : null;
  if (!ofOpenZero || (miss && !miss.isOfFew)) return miss;
  return (asksForClicks(ofOpenZero) && missOf(now, ofOpenZero, waysMissedOf(ofOpenZero), true)) || miss;
}

/** Another velocity, or air that was corrected, may explain a shot: only what misses each way is a miss. */
function missTold(now: Now, read: readonly ReadResult[], known: KnownOfLoad): RepeatedMiss | null {
  const { solution } = now;
  const reckoned = reckonedWays(solution, read, known);
  // Together they have told how far crosswinds lift the load.
  const liftedShares = reckoned.map((each) => each.liftedShares);
  const results = read.map((result) => ({ ...result, liftedShares }));
  const sinceZeroed = results.filter(({ formerZero }) => formerZero === null);
  const count = Math.max(...reckoned.map((each) => each.count));
  const [ofNow, contradicted] = [sinceZeroed.slice(0, count), sinceZeroed[count]];
  const ofFormer = results.filter(({ formerZero }) => formerZero !== null);

  const here = ofNow.filter(({ shot }) => isNearlyAt(shot.target.distanceM, solution.distanceM));
  const inSuchWind = here.filter(({ lifts }) => !isWindOther(solution, lifts));
  const group = inSuchWind.find((each) => !isNoGroup(each)) ?? inSuchWind.find((each) => !isOfFew(each));
  const miss = group ? missSeen(now, group) : missReckoned(now, ofNow, ofFormer, reckoned);
  const [last] = [...inSuchWind, ...here];
  // One or two shots are no reason to forget what groups have shown.
  const isLastOfFew = !!last && (isOfFew(last) || (isNoGroup(last) && !!group && group !== last));
  const told = isLastOfFew ? (miss ? { ...miss, laterOfFew: last } : missSeen(now, last)) : miss;
  return told && contradicted ? { ...told, movedSince: contradicted.shot.usedAt } : told;
}

const missSeen = (now: Now, result: ReadResult): RepeatedMiss | null =>
  isBeside(result) ? missOf(now, result, waysMissedOf(result)) : null;

/** What groups at other distances, or in other winds, say of this one. */
function missReckoned(
  now: Now,
  ofNow: readonly ReadResult[],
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
  const told = [ofNow.filter(isFarther), ofFormer.filter(isFarther), ofNow]
    .map((all) => all.filter(isOfThatSide))
    .find(({ length }) => length > 0);
  if (!told) return null;
  const nearest = nearestTo(distanceM, told);
  const isFarthest = ofNow.every(({ shot }) => shot.target.distanceM <= nearest.shot.target.distanceM);
  const isNoLess = isFarthest && ofNow.includes(nearest) && reckoned.every((way) => way.isNoLess);
  return missOf(now, nearest, isNoLess ? noLess(waysMissed, missedRadOf(nearest)) : waysMissed);
}

function nearestTo(distanceM: number, results: readonly ReadResult[]): ReadResult {
  const apart = ({ shot }: ReadResult) => Math.abs(Math.log(shot.target.distanceM / distanceM));
  const nearest = results.reduce((best, each) => (apart(each) < apart(best) ? each : best));
  const isThere = ({ shot }: ReadResult) => isNearlyAt(shot.target.distanceM, nearest.shot.target.distanceM);
  const group = isNoGroup(nearest) && results.find((each) => !isNoGroup(each) && isThere(each));
  return group || nearest;
}

/** What makes a load miss does so by no less farther away, unless another cause makes up for it: of a large miss, only how much more it is may be open. */
const noLess = (waysMissed: WaysMissed, seenRad: number): WaysMissed =>
  waysMissed.map((missedRads) =>
    Math.abs(seenRad) >= LARGE_MISS_MOA * RADIANS_PER_MOA || missedRads.every((rad) => rad * seenRad > 0)
      ? missedRads.map((rad) => (seenRad < 0 ? Math.min(rad, seenRad) : Math.max(rad, seenRad)))
      : missedRads,
  );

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
      ...(isWindOther(solution, result.lifts) && { isWindOther: true }),
    }
  );
}
