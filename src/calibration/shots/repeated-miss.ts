import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import type { LoadProfile } from '../../records/record-types';
import { isSameClick } from '../../records/sight';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';
import type { FormerZero } from './flight-from-zero';
import { LIKELY_LIFT, reckonedMiss } from './reckoned-miss';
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
}

/** What is known beside the results: the zero that the clicks count from, and what has been learned from them. */
interface KnownNow {
  /** When somebody said so. */
  zeroedAt?: string;
  /** When the scope was last turned, as far as words or shots tell. */
  turnedAt?: string;
  isSure?: boolean;
  /** The former zero that a shot counted from; null where it tells nothing of the load's flight. */
  zeroThen?: (shot: UsedSolutionShotEvent) => FormerZero | null;
  /** The results that the load's coefficient was made of. */
  learned?: ReadonlySet<string>;
  wasMeasured?: WasMeasured;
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
    zeroThen = () => null,
    learned = new Set(),
    wasMeasured = () => false,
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
    const read: ReadResult = { ...result, readings, formerZero, lifts };
    if (isFact) ofOtherZero = read;
    if (isTelling) results.push(read);
    if (results.length === MOST_RESULTS) break;
  }
  const miss = results.length > 0 ? missHere(solution, results, isZeroSure) : null;
  if (!ofOtherZero || (miss && !miss.isOfFew)) return miss;
  const former = missOf(solution, ofOtherZero, waysMissedOf(ofOtherZero, [{ liftedShares: LIKELY_LIFT }]), {
    isOfOtherZero: true,
  });
  return former?.isOfFew ? miss : (former ?? miss);
}

/** The latest result comes first. */
function missHere(
  solution: BallisticSolution,
  results: readonly ReadResult[],
  isZeroSure: boolean,
): RepeatedMiss | null {
  // Another velocity, or air that was corrected, may explain a shot: only what misses each way is a miss.
  const ways = Math.max(...results.map(({ readings }) => readings.length));
  const reckoned = Array.from({ length: ways }, (_, index) =>
    reckonedWith(solution, results, isZeroSure, index),
  );
  const ofNow = results.filter(({ formerZero }) => formerZero === null);
  const ofFormer = results.filter(({ formerZero }) => formerZero !== null);
  const telling = ofNow.slice(0, Math.max(...reckoned.map(({ count }) => count)));
  const inAnyWind = telling.filter(({ shot }) => isNearlyAt(shot.target.distanceM, solution.distanceM));
  // What was seen in such a wind goes before what another one leaves open.
  const here = [...inAnyWind.filter((result) => !isWindOther(solution, result)), ...inAnyWind];
  const [last] = here;
  if (last) {
    // One or two shots are no reason to forget what a group has shown.
    const group = here.find((result) => !isOfFew(result)) ?? last;
    const waysSeen = (result: ReadResult) => waysMissedOf(result, reckoned);
    // At a neighbouring distance, other whole clicks may be a little nearer.
    const leastMoa = asksForClicks(group) ? LEAST_FADED_MOA : LEAST_MISS_MOA;
    const miss = missOf(solution, group, waysSeen(group), { leastMoa });
    if (!miss) return missOf(solution, last, waysSeen(last));
    return group === last ? miss : { ...miss, laterOfFew: last };
  }
  const waysMissed = reckoned.map(({ missedRads }) => missedRads);
  const isOfThatSide = (result: ReadResult) =>
    result.readings[0]!.missedRad * waysMissed[0]![0] > 0 && asksForClicks(result);
  const isFarther = ({ shot }: ReadResult) =>
    !isNearlyAt(shot.target.distanceM, solution.inputs.zeroDistanceM);
  // One from the zero tells little of a flight, and a former one little of this zero.
  const told = [telling.filter(isFarther), ofFormer.filter(isFarther), telling]
    .map((all) => all.filter(isOfThatSide))
    .find(({ length }) => length > 0);
  return told
    ? missOf(solution, nearestTo(solution.distanceM, told), waysMissed, { leastMoa: LEAST_FADED_MOA })
    : null;
}

const isOfFew = (result: ReadResult): boolean => isOfFewShots(result, result.readings[0]!.missedRad);

/** Only what asks for other clicks where it was shot does so elsewhere: the rest tells how well the others are known. */
function asksForClicks(result: ReadResult): boolean {
  const { askedRad, missedRad } = result.readings[0]!;
  const { actualInitialDial: turret } = result.shot;
  const ofWholeClicksRad = askedRad - wholeClicks(askedRad, turret) * clickRadians(turret);
  return Math.abs(missedRad + ofWholeClicksRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA && !isOfFew(result);
}

/** Of a miss that was seen, less is told elsewhere: clicks that end at once beside it look like a fault. */
const LEAST_FADED_MOA = LEAST_MISS_MOA / 2;

/** By how much the load misses, each way that a result can be read: once, or between two angles. */
type WaysMissed = readonly (readonly number[])[];

const waysMissedOf = (
  { readings, lifts }: ReadResult,
  reckoned: readonly Pick<ReturnType<typeof reckonedMiss>, 'liftedShares'>[],
): WaysMissed =>
  readings.map(({ unsettledRad }, index) =>
    missedInWindOfNow(unsettledRad, lifts, (reckoned[index] ?? reckoned[0]!).liftedShares),
  );

const isWindOther = (solution: BallisticSolution, { lifts }: ReadResult): boolean =>
  isOtherLift(solution, lifts.shotRad, lifts.nowRad);

function missOf(
  solution: BallisticSolution,
  result: ReadResult,
  waysMissed: WaysMissed,
  told: Pick<Missing, 'isOfOtherZero' | 'leastMoa'> = {},
): RepeatedMiss | null {
  // What is dialled for a miss at the zero of now, a shot from a former one lacked nothing of.
  const fromZero =
    result.formerZero !== null
      ? wholeClicks(solution.elevationRadSigned, solution.inputs) * clickRadians(solution.inputs)
      : dialledRad(solution);
  const ways = waysMissed.map((missedRads) =>
    missedRads.map((missedRad) => missedRad + solution.elevationRadSigned - fromZero),
  );
  const miss = toldMiss(result, solution, {
    turret: 'elevation',
    dialledRad: dialledRad(solution),
    missingRads: ways.flatMap(likeliest),
    neededRads: ways.flat(),
    ...told,
  });
  return (
    miss && {
      ...miss,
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
  { distanceM, elevationRadSigned }: BallisticSolution,
  results: readonly ReadResult[],
  isZeroSure: boolean,
  index: number,
) {
  const groupsAt = (at?: string) =>
    results
      .filter(({ formerZero }) => formerZero?.at === at)
      .map(({ shot, readings, observation, lifts }) => {
        const reading = readings[index] ?? readings[0]!;
        return {
          distanceM: shot.target.distanceM,
          ...reading,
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
  const liftRad = results[0]!.lifts.nowRad;
  return reckonedMiss([ofNow, ...ofFormer], { distanceM, askedRad: elevationRadSigned, liftRad });
}

/** Half of what is a miss for a group; the centre of more shots is known better. */
const scatterRad = (shotCount: number | null): number =>
  (LEAST_MISS_MOA / 2) * RADIANS_PER_MOA * Math.sqrt(SHOTS_OF_GROUP / (shotCount ?? 1));

function nearestTo(distanceM: number, results: readonly ReadResult[]): ReadResult {
  const apart = ({ shot }: ReadResult) => Math.abs(Math.log(shot.target.distanceM / distanceM));
  return results.reduce((best, each) => (apart(each) < apart(best) ? each : best));
}

const dialledRad = ({ inputs, elevationClicks, elevationDirection }: BallisticSolution): number =>
  (elevationDirection === 'DOWN' ? -1 : 1) * elevationClicks * clickRadians(inputs);
