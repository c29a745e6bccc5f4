import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { elevationInWindOf } from '../../ballistics/slope-wind';
import { isOtherVelocity } from '../../records/provenance';
import type { LoadProfile } from '../../records/record-types';
import type { CalibrationLedger, UsedSolutionShotEvent, UsedSolutionSnapshot } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';
import { hasSameZero, LARGE_MISS_MOA, leastOf, type RepeatedMiss, resultsFor, toldMiss } from './told-miss';

/** What a result says of rifle and load as they are now, with one of the velocities that its bullets may have had. */
interface Reading {
  /** What would have centred it, from the zero. */
  askedRad: number;
  missedRad: number;
}

interface ReadResult {
  distanceM: number;
  /** The first with the velocity of now. */
  readings: readonly Reading[];
}

/**
 * The last result that says that these clicks miss: those that were fired, or others that a changed load gives since. What made
 * a load miss beyond its zero does so at other distances, too, until a later result speaks against it. Null for a load that is
 * no longer the ammunition that was shot. Another velocity either was true on that day, too, or explains the other clicks: only
 * a miss that remains both ways is one.
 */
export function repeatedMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  zeroedAt = '',
  isZeroSure = true,
  tellsOfFlight: (shot: UsedSolutionShotEvent) => boolean = () => false,
): RepeatedMiss | null {
  const later: ReadResult[] = [];
  let vague: RepeatedMiss | null = null;
  for (const result of resultsFor(ledger, solution, load, '')) {
    const { distanceM } = result.shot.target;
    const isHere = isNearlyAt(distanceM, solution.distanceM);
    const isOvertaken = later.some((other) => isNearlyAt(distanceM, other.distanceM));
    if (!isHere && (isOvertaken || !isBeyond(solution.inputs.zeroDistanceM, distanceM))) continue;
    const isOfFormerZero = result.shot.usedAt <= zeroedAt || !hasSameZero(result.shot, solution);
    // Beside a zero that may be off, its flight alone tells nothing of today's clicks.
    if (isOfFormerZero && !(isZeroSure && tellsOfFlight(result.shot))) continue;
    const read = readResult(solution, result);
    if (!read) continue;
    const miss = missHere(solution, result, read, isZeroSure, isOfFormerZero);
    // A zero that is off and a wrong velocity can hide one another elsewhere.
    const isOpen = isHere && !isZeroSure;
    const isTold = !!miss && (isOpen || !later.some((other) => speaksAgainst(other, read, isZeroSure)));
    if (isHere || (isTold && miss.neededClicks)) return isTold ? miss : null;
    // An earlier one may tell how far, which is worth more.
    if (isTold) vague ??= miss;
    later.push(read);
  }
  return vague;
}

const isBeyond = (zeroDistanceM: number, distanceM: number): boolean =>
  distanceM > zeroDistanceM && !isNearlyAt(distanceM, zeroDistanceM);

function missHere(
  solution: BallisticSolution,
  result: ShotResult,
  { distanceM, readings }: ReadResult,
  isZeroSure: boolean,
  isOfFormerZero: boolean,
): RepeatedMiss | null {
  const here = { distanceM: solution.distanceM, askedRad: solution.elevationRadSigned };
  const dialled = dialledRad(solution);
  const clickRad = clickRadians(solution.inputs);
  // What is dialled for a miss at the zero of now, a shot from a former one lacked nothing of.
  const fromZero = isOfFormerZero
    ? wholeClicks(solution.elevationRadSigned, solution.inputs) * clickRad
    : dialled;
  const missing = (missedRad: number) => missedRad + solution.elevationRadSigned - fromZero;
  // A velocity that explains the shot was true on that day, too: the former one asks for no clicks.
  const isExplained = Math.abs(readings[0]!.missedRad) < LARGE_MISS_MOA * RADIANS_PER_MOA;
  const likely = (isExplained ? readings.slice(0, 1) : readings)
    .flatMap((reading) => missedAt(reading, distanceM, here))
    .map(missing);
  const everywhereAlike = readings.map(({ missedRad }) => missing(missedRad));
  const all = [...likely, ...everywhereAlike];
  // What scatter adds to a shot from near by would grow, too.
  const isFarOff = Math.abs(here.askedRad) > MOST_TIMES * Math.abs(readings[0]!.askedRad);
  return toldMiss(result, solution, {
    turret: 'elevation',
    dialledRad: dialled,
    missingRads: all,
    neededRads: isZeroSure && !isFarOff ? likely : all,
  });
}

/** With so many times its elevation, a shot's miss tells little of the clicks. */
const MOST_TIMES = 2;

/**
 * What the same cause does at another distance: a wrong velocity or click grows with the elevation, and a wrong G7 with the
 * distance as well.
 */
function missedAt(
  { askedRad, missedRad }: Reading,
  distanceM: number,
  there: { distanceM: number; askedRad: number },
): number[] {
  if (isNearlyAt(distanceM, there.distanceM)) return [missedRad];
  const byElevation = (missedRad * there.askedRad) / askedRad;
  return [byElevation, (byElevation * there.distanceM) / distanceM];
}

/** Whether a later result would have missed clearly by what an earlier one says, and was nearer to a hit. */
function speaksAgainst(later: ReadResult, earlier: ReadResult, isZeroSure: boolean): boolean {
  const expected = leastOf(
    earlier.readings.flatMap((reading) => [
      // A zero that is off makes it miss alike everywhere.
      ...(isZeroSure ? [] : [reading.missedRad]),
      ...later.readings.flatMap(({ askedRad }) =>
        missedAt(reading, earlier.distanceM, { distanceM: later.distanceM, askedRad }),
      ),
    ]),
  );
  const missed = leastOf(later.readings.map(({ missedRad }) => missedRad));
  return (
    Math.abs(expected) >= LEAST_MISS_MOA * RADIANS_PER_MOA && Math.abs(missed) < Math.abs(missed - expected)
  );
}

/** Null where it can't be worked out. */
function readResult(solution: BallisticSolution, { shot, observation }: ShotResult): ReadResult | null {
  const centredRad = (observation.observedCorrection?.elevation.clicks ?? 0) * clickRadians(solution.inputs);
  const readings: Reading[] = [];
  for (const muzzleVelocityFps of possibleVelocities(solution, shot)) {
    const askedRad = askedThen(solution, shot, muzzleVelocityFps);
    if (askedRad === null) return null;
    readings.push({ askedRad, missedRad: centredRad - askedRad });
  }
  return { distanceM: shot.target.distanceM, readings };
}

/** What the load's bullets may have flown with when that shot was fired. */
function possibleVelocities({ inputs }: BallisticSolution, { snapshot }: UsedSolutionShotEvent): number[] {
  const [now, then] = [inputs.muzzleVelocityFps, snapshot.calculation.inputs.muzzleVelocityFps];
  return isOtherVelocity(then, now) ? [now, then] : [now];
}

const dialledRad = ({ inputs, elevationClicks, elevationDirection }: BallisticSolution): number =>
  (elevationDirection === 'DOWN' ? -1 : 1) * elevationClicks * clickRadians(inputs);

/**
 * The angle that rifle and load as they are now ask for that shot with this velocity: the weather of that day was another one,
 * and the distance perhaps, too. Null where it can't be worked out.
 */
function askedThen(
  solution: BallisticSolution,
  shot: UsedSolutionShotEvent,
  muzzleVelocityFps: number,
): number | null {
  const { snapshot } = shot;
  const { sightHeightMm, bcG7, environment } = solution.inputs;
  try {
    const then = calculateBallistics(
      { ...snapshot.rifle, sightHeightMm },
      { ...snapshot.load, muzzleVelocityFps, bcG7 },
      conditionsThen(snapshot, environment),
    );
    return elevationInWindOf(shot, then);
  } catch {
    return null;
  }
}

/** Beside the examples of a new phone, today's weather would look like another one: what nobody had entered was as it is now. */
function conditionsThen({ environment, unmeasured }: UsedSolutionSnapshot, now: Environment): Environment {
  const known = { ...environment };
  for (const field of unmeasured?.examples ?? []) known[field] = now[field];
  return known;
}
