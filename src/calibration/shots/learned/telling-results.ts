import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { TELLING_SHOTS } from '../../../ballistics/group-centre';
import type { LoadProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import type { FormerZero } from '../zero/flight-from-zero';
import { isKnownZero } from './accounts';
import { levelWindSeenRad } from './level-wind-seen';
import { type Reading, readingsOf } from './result-by-now';
import { heldOf } from './same-round';
import { hasSameZero, isNoGroup, resultsFor, SEVERAL, shotCountOf } from './told-miss';
import { isOtherAir, type UnsolvedAir, unsolvedThen } from './unsolved-air';
import { type MeasuredVelocities, velocitiesThen } from './velocity-then';

/**
 * A result with all that it may say of rifle and load as they are now. There are several ways to read it, because nobody may know
 * which velocity or air it had.
 */
export interface ReadResult extends ShotResult {
  /** One for each way, first that with the velocity of now. */
  readings: readonly Reading[];
  /** The zero that it counted from; null for that of now. */
  formerZero: FormerZero | null;
  air: UnsolvedAir;
  /** How much of what it asks for the load still needs: it may have another charge by now. */
  held: number;
}

/** What is known of the zeros that results count from, and of the load. */
export interface KnownOfResults {
  /** When somebody said so. */
  zeroedAt: string;
  /** When the scope was last turned, as far as words or shots tell. */
  turnedAt: string;
  /** The load is known to hit at the zero of now. */
  isZeroSure: boolean;
  /** The former zero that a shot counted from; null where it tells nothing of the load's flight. */
  zeroThen: (shot: UsedSolutionShotEvent) => FormerZero | null;
  /** The results that the load's coefficient was made of. */
  learned: ReadonlySet<string>;
  measured: MeasuredVelocities;
}

interface TellingResults {
  /** Those that tell how the load flies, the latest first. */
  telling: readonly ReadResult[];
  /** The last one here of which nobody knows whether it counts from the zero of now. */
  ofOpenZero?: ReadResult;
}

/** So many tell enough, and each has to be worked out anew. */
const MOST_RESULTS = 10;
/** Of so many, those are chosen. */
const MOST_LOOKED_AT = 40;

type Unread = Omit<ReadResult, 'readings'>;

/** The results that say something of a solution's clicks. Of each zero, those near by count until their centre is well known. */
export function tellingResults(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  { zeroedAt, turnedAt, isZeroSure, zeroThen, learned, measured }: KnownOfResults,
): TellingResults {
  const telling: Unread[] = [];
  let ofOpenZero: Unread | undefined;
  const isGroupHere = (result: Unread) =>
    !isNoGroup(result) &&
    result.formerZero === null &&
    isNearlyAt(result.shot.target.distanceM, solution.distanceM);
  for (const result of resultsFor(ledger, solution, load, '', (then) => heldOf(then, load) > 0)) {
    const { shot } = result;
    const isOfNow = shot.usedAt > turnedAt && hasSameZero(shot, solution);
    // Beside a zero that may be off, its flight alone tells nothing of today's clicks.
    const formerZero = !isOfNow && isZeroSure ? zeroThen(shot) : null;
    // What a level wind did on a slope tells nothing of the load.
    if (levelWindSeenRad(result) !== undefined) continue;
    const held = heldOf(shot.snapshot.load, load);
    const from = { shot, formerZero, held, air: unsolvedThen(solution, shot) };
    const isTelling =
      (isOfNow || formerZero !== null) && !isWellKnown(telling.filter((later) => tellsOfSame(later, from)));
    // Neither another zero distance nor other shots surely say that the scope was turned.
    const isZeroOpen =
      !isOfNow &&
      !(formerZero && isKnownZero(formerZero)) &&
      shot.usedAt > zeroedAt &&
      isSameClick(shot.actualInitialDial, solution.inputs);
    const isHere = isNearlyAt(shot.target.distanceM, solution.distanceM);
    if (isZeroOpen && isHere && !ofOpenZero && !telling.some(isGroupHere))
      ofOpenZero = { ...result, ...from };
    if (isTelling) telling.push({ ...result, ...from });
    if (telling.length === MOST_LOOKED_AT) break;
  }
  const read = (result: Unread): ReadResult[] => {
    const velocities = velocitiesThen(solution, load, result.shot, measured);
    const readings = readingsOf(ledger, solution, result, velocities, learned.has(result.observation.id));
    const { missedThereRad = 0 } = result.formerZero ?? {};
    const onScalesOfNow = (reading: Reading): Reading => ({
      ...reading,
      missedRad: reading.missedRad - missedThereRad,
    });
    return readings ? [{ ...result, readings: readings.map(onScalesOfNow) }] : [];
  };
  return {
    telling: ofEachPlace(telling).flatMap(read),
    ofOpenZero: ofOpenZero && read(ofOpenZero)[0],
  };
}

/** Of two groups, nobody knows which is wrong. */
const isWellKnown = (results: readonly Unread[]): boolean =>
  results.reduce((sum, result) => sum + shotCountOf(result), 0) >= TELLING_SHOTS &&
  results.filter((result) => !isNoGroup(result)).length >= SEVERAL;

type ShotFrom = Pick<Unread, 'shot' | 'formerZero' | 'air'>;

/** Whether two results were shot from the same zero, at about the same distance, and in air that makes no click there. */
const tellsOfSame = (one: ShotFrom, { formerZero, air, shot }: ShotFrom): boolean =>
  one.formerZero?.at === formerZero?.at &&
  isNearlyAt(shot.target.distanceM, one.shot.target.distanceM) &&
  !isOtherAir(shot.snapshot.calculation, one.air, air);

/**
 * Whoever has shot a lot at 300 m since still knows what the load did at 800 m: each place is heard before any is heard again, groups
 * first. The last ones are always heard, or nothing would tell that they agree in something new.
 */
function ofEachPlace(results: readonly Unread[]): readonly Unread[] {
  if (results.length <= MOST_RESULTS) return results;
  const groupsFirst = [...results].sort((one, other) => Number(isNoGroup(one)) - Number(isNoGroup(other)));
  const turns = groupsFirst.map((result, index) => ({
    result,
    turn:
      index < SEVERAL ? 0 : groupsFirst.slice(0, index).filter((each) => tellsOfSame(each, result)).length,
  }));
  const heard = new Set(
    turns
      .sort((one, other) => one.turn - other.turn)
      .slice(0, MOST_RESULTS)
      .map(({ result }) => result),
  );
  return results.filter((result) => heard.has(result));
}
