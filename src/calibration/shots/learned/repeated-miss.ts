import { RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LoadProfile } from '../../../records/record-types';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import { followedAdvice } from './followed-advice';
import { missEverywhere } from './miss-everywhere';
import { type Reckoned, warmthOf } from './reckoned-miss';
import { formerDialRad, type KnownOfLoad, type ReckonedWays, reckonedWays } from './reckoned-ways';
import { isAirOpen } from './result-by-now';
import { type KnownOfResults, type ReadResult, tellingResults } from './telling-results';
import {
  isNoGroup,
  LARGE_MISS_MOA,
  type Missing,
  type RepeatedMiss,
  SHOTS_OF_GROUP,
  shotCountOf,
  speaksFor,
  toldMiss,
} from './told-miss';
import { isWarmthUnknown } from './unknown-air';
import { isAsWarm } from './velocity-then';

/** All that is known beside the results. */
export interface KnownNow extends KnownOfResults, KnownOfLoad {
  /** What the load misses at the zero, and is dialled beside these clicks. */
  missingRad: number;
  /** Where it hits at the zero, a shot there has shown, or its owner’s word that it hits. */
  isSeenAtZero: boolean;
}

const NOTHING_SAID: KnownNow = {
  zeroedAt: '',
  turnedAt: '',
  isZeroSure: true,
  wasKnocked: false,
  missingRad: 0,
  isSeenAtZero: false,
  zeroThen: () => null,
  learned: new Set(),
  isVelocityOpen: false,
  isDragInDoubt: false,
  measured: { isMeasuredAbout: () => false, measuredAtC: () => null, measuredSince: () => undefined },
};

/** The clicks that results are held against. */
interface Now extends Pick<Missing, 'solvedRad'> {
  solution: BallisticSolution;
  /** The results may count from another zero: they ask for no clicks. */
  isOfOtherZero?: boolean;
}

/**
 * What results say against these clicks: those that were fired, or others that a changed load gives since. All that were shot here,
 * elsewhere or in another wind are reckoned together. Null for a load that is no longer the ammunition that was shot.
 */
export function repeatedMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  beside: Partial<KnownNow> = {},
): RepeatedMiss | null {
  const known: KnownNow = { ...NOTHING_SAID, turnedAt: beside.zeroedAt ?? '', ...beside };
  const { telling, ofOpenZero } = tellingResults(ledger, solution, load, known);
  const solvedRad = unroundedRad(solution).elevation + known.missingRad;
  const now: Now = { solution, solvedRad };
  const followed = followedAdvice(solution, solvedRad, telling, (results) =>
    missTold(now, results, known, reckonedWays(solution, results, known)),
  );
  if (followed) return followed;
  const reckoned = telling.length > 0 ? reckonedWays(solution, telling, known) : null;
  const miss = reckoned && missTold(now, telling, known, reckoned);
  if (miss) return miss.isUnconfirmed ? askingAsGroup(now, telling, known, miss) : miss;
  // That stands beside the clicks until another group agrees.
  const unheard = reckoned && missTold(now, telling, known, ifNoneIsWrong(reckoned));
  if (unheard) return { ...unheard, isUnconfirmed: true };
  const inDoubt = reckoned?.areFormerClicksOpen && missOfFormerScope(now, telling);
  if (inDoubt) return inDoubt;
  if (!ofOpenZero) return null;
  const ofOpen = [{ ...ofOpenZero, formerZero: null }];
  return missTold({ ...now, isOfOtherZero: true }, ofOpen, known, reckonedWays(solution, ofOpen, known));
}

/** What a group asks for by itself, also where it is so far off that it was rather entered wrongly. */
const ifNoneIsWrong = (reckoned: ReckonedWays): ReckonedWays => ({
  ...reckoned,
  ways: reckoned.ways.map((way) => ({ ...way, likelyRads: way.askedRads })),
});

/**
 * A shot or two ask for the same as a group that missed so, and are only less sure of it. Where they were shot, that is what their shooter
 * reckons.
 */
function askingAsGroup(
  now: Now,
  results: readonly ReadResult[],
  known: KnownNow,
  miss: RepeatedMiss,
): RepeatedMiss {
  if (isNearlyAt(miss.shot.target.distanceM, now.solution.distanceM)) return miss;
  const groups = results.map((result): ReadResult => {
    const { observation } = result;
    const group = { ...observation.group, shotCount: Math.max(SHOTS_OF_GROUP, shotCountOf(result)) };
    return { ...result, observation: { ...observation, group } };
  });
  const asked = missTold(now, groups, known, ifNoneIsWrong(reckonedWays(now.solution, groups, known)));
  return asked?.neededClicks && miss.neededClicks
    ? { ...miss, neededClicks: asked.neededClicks, inLevelWind: asked.inLevelWind }
    : miss;
}

/** What a result missed by itself. Which clicks that asks for, nobody knows. */
const missAlone = ({ solution, solvedRad }: Now, result: ReadResult): RepeatedMiss | null =>
  toldMiss(result, solution, {
    turret: 'elevation',
    solvedRad,
    missedRads: [result.readings[0]!.missedRad],
    neededRads: null,
  });

/** The last one that would ask for other clicks if the record of that scope was right, and is none if that was wrong. */
function missOfFormerScope(now: Now, results: readonly ReadResult[]): RepeatedMiss | null {
  for (const result of results) {
    const miss = formerDialRad(result) === 0 ? null : missAlone(now, result);
    if (miss) return { ...miss, isOfFormerClicks: true };
  }
  return null;
}

/** Another velocity, or air that was corrected, may explain a shot: only what misses each way is a miss. */
function missTold(
  now: Now,
  results: readonly ReadResult[],
  known: KnownNow,
  { ways, sureRadOf, offRad, lastBeforeMove }: ReckonedWays,
): RepeatedMiss | null {
  const { distanceM, inputs } = now.solution;
  const ofNow = results.filter(({ formerZero }) => formerZero === null);
  const here = ofNow.filter(({ shot }) => isNearlyAt(shot.target.distanceM, distanceM));
  const [first] = ways as readonly [Reckoned, ...Reckoned[]];
  const likeliestRad = first.likelyRads.reduce((sum, rad, _, { length }) => sum + rad / length, 0);
  const isAtKnownZero = known.isSeenAtZero && isNearlyAt(distanceM, inputs.zeroDistanceM);
  // Groups from elsewhere speak against that only once the scope was surely moved.
  if (isAtKnownZero && Math.abs(likeliestRad) < LARGE_MISS_MOA * RADIANS_PER_MOA) return null;
  const missed = results.filter((result) => sureRadOf(result) * likeliestRad > 0);
  const isFarther = ({ shot }: ReadResult) => !isNearlyAt(shot.target.distanceM, inputs.zeroDistanceM);
  const missedFarther = missed.filter(isFarther);
  // One from the zero tells little of a flight, and a former one little of this zero.
  const told = [missedFarther.filter((each) => ofNow.includes(each)), missedFarther, missed].find(
    ({ length }) => length > 0,
  );
  if (!told) return null;
  const nearest = nearestTo(distanceM, told);
  const held = Math.max(...missed.map((result) => result.held));
  const missedRads = ways.flatMap(({ likelyRads }) => likelyRads.map((rad) => held * rad));
  const isAlone = results.filter(isFarther).length < 2;
  const missBy = (result: ReadResult) => missOf(now, result, missedRads, { told, isAlone });
  const miss = agreeing(now, [nearest, ...told.filter((each) => each !== nearest)], missBy);
  const [last] = here;
  const movedSince = lastBeforeMove?.shot.usedAt ?? '';
  const everywhere = missEverywhere(
    offRad,
    missedFarther
      .filter((each) => ofNow.includes(each) && each.shot.usedAt > movedSince)
      .map((each) => ({ ...each, missedRad: each.readings[0]!.missedRad }))
      .filter(({ missedRad }) => missedRad * offRad > 0),
  );
  return (
    miss && {
      ...miss,
      ...(last && last.shot !== miss.shot && isNoGroup(last) && { laterOfFew: last }),
      ...(!first.isPowderShown && warmthThen(now.solution, results, known)),
      ...(movedSince && { movedSince }),
      ...(everywhere && { everywhere }),
    }
  );
}

/**
 * How much warmer than now it was when these groups were shot. What was read with the velocity of its day says nothing of the powder beside
 * one that was measured in the air of now.
 */
function warmthThen(
  solution: BallisticSolution,
  results: readonly ReadResult[],
  { measured }: KnownNow,
): Pick<RepeatedMiss, 'warmerC' | 'isMeanWarmth'> {
  const { inputs } = solution;
  const velocityAtC = measured.measuredAtC(inputs.muzzleVelocityFps);
  const isOfNow = velocityAtC !== null && isAsWarm(velocityAtC, inputs.environment.temperatureC);
  const groups = results.flatMap((result) => {
    const { askedRad, isOfItsDay } = result.readings[0]!;
    const { warmerC } = result.air;
    // Of an old notebook's hits, nobody knows how warm it was.
    const isUntold = isWarmthUnknown(solution, result.shot) || (isOfItsDay && isOfNow);
    return isUntold ? [] : { askedRad, shotCount: shotCountOf(result), warmerC };
  });
  const warmerC = warmthOf(groups);
  return {
    warmerC,
    ...(!groups.every((group) => isAsWarm(group.warmerC, warmerC)) && { isMeanWarmth: true }),
  };
}

/** Told by the first result that is no contradiction beside the clicks that all of them ask for. */
function agreeing(
  { solution, solvedRad }: Now,
  [nearest, ...others]: readonly [ReadResult, ...ReadResult[]],
  missBy: (result: ReadResult) => RepeatedMiss | null,
): RepeatedMiss | null {
  const miss = missBy(nearest);
  if (!miss || speaksFor(miss, solution, solvedRad)) return miss;
  for (const other of others) {
    const told = missBy(other);
    if (told && speaksFor(told, solution, solvedRad)) return told;
  }
  return miss.neededClicks && { ...miss, isUntold: true };
}

export function nearestTo(distanceM: number, results: readonly ReadResult[]): ReadResult {
  const apart = ({ shot }: ReadResult) => Math.abs(Math.log(shot.target.distanceM / distanceM));
  const nearest = results.reduce((best, each) => (apart(each) < apart(best) ? each : best));
  const isThere = ({ shot }: ReadResult) => isNearlyAt(shot.target.distanceM, nearest.shot.target.distanceM);
  const group = isNoGroup(nearest) && results.find((each) => !isNoGroup(each) && isThere(each));
  return group || nearest;
}

export const isChance = ({ shot, observation, readings }: ReadResult): boolean =>
  Math.abs(readings[0]!.missedRad) < leastMissRad(observation.group, shot.target.distanceM);

function missOf(
  { solution, solvedRad, isOfOtherZero }: Now,
  result: ReadResult,
  missedRads: readonly number[],
  { told, isAlone }: { told: readonly ReadResult[]; isAlone: boolean },
): RepeatedMiss | null {
  // Observed clicks have in them what a load misses, from this zero.
  const observedRad =
    result.formerZero === null ? unroundedRad(solution).elevation - solution.elevationRadSigned : 0;
  const lackedRads = missedRads.map((missedRad) => missedRad - observedRad);
  const isHere = isNearlyAt(result.shot.target.distanceM, solution.distanceM);
  const shotCount = told.reduce((sum, each) => sum + shotCountOf(each), 0);
  // Nobody dials by so few shots: what is told of them is what their shooter reckons from the same hit.
  const isToldAsShot = isAlone && isHere && shotCount < SHOTS_OF_GROUP;
  const neededRads = isToldAsShot
    ? result.readings.map(({ missedRad }) => missedRad - observedRad)
    : lackedRads;
  const miss = toldMiss(result, solution, {
    turret: 'elevation',
    solvedRad,
    missedRads: lackedRads,
    neededRads,
    isOfOtherZero,
    shotCount,
  });
  const asksFor = ([least, most]: readonly [number, number]) =>
    result.readings.some(({ missedRad }) => {
      const clicks = wholeClicks(solvedRad + missedRad - observedRad, solution.inputs);
      return least <= clicks && clicks <= most;
    });
  const isOther = !!miss?.neededClicks && !(isHere && asksFor(miss.neededClicks));
  return (
    miss && {
      ...miss,
      ...(isOther && !isAlone && { isOfAll: true }),
      ...(isOther && isAlone && isHere && { isPartly: true }),
      ...(result.formerZero && { isOfFormerZero: true }),
      // Chance is out of the question, or it wouldn't be told.
      isOfFew: false,
      ...(isChance(result) && { isOfMany: true }),
      ...(miss.neededClicks && isAirOpen(solution, result) && { isAirOpen: true }),
    }
  );
}
