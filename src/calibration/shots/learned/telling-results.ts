import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { TELLING_SHOTS } from '../../../ballistics/group-centre';
import { isNearlyAt } from '../../../ballistics/missing-at-zero';
import type { LoadProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import type { FormerZero } from '../zero/flight-from-zero';
import { type Reading, readingsOf } from './result-by-now';
import { hasSameZero, isNoGroup, resultsFor, shotCountOf } from './told-miss';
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

/** The results that say something of a solution's clicks. Of each zero, those near by count until their centre is well known. */
export function tellingResults(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  { zeroedAt, turnedAt, isZeroSure, zeroThen, learned, measured }: KnownOfResults,
): TellingResults {
  const telling: ReadResult[] = [];
  let ofOpenZero: ReadResult | undefined;
  const isGroupHere = (result: ReadResult) =>
    !isNoGroup(result) &&
    result.formerZero === null &&
    isNearlyAt(result.shot.target.distanceM, solution.distanceM);
  for (const result of resultsFor(ledger, solution, load, '')) {
    const { shot, observation } = result;
    const { distanceM } = shot.target;
    const air = unsolvedThen(solution, shot);
    const isKnownAt = (zero?: string) =>
      telling
        .filter(
          (later) =>
            later.formerZero?.at === zero &&
            !isOtherAir(solution, later.air, air) &&
            isNearlyAt(distanceM, later.shot.target.distanceM),
        )
        .reduce((sum, later) => sum + shotCountOf(later), 0) >= TELLING_SHOTS;
    const isOfNow = shot.usedAt > turnedAt && hasSameZero(shot, solution);
    // Beside a zero that may be off, its flight alone tells nothing of today's clicks.
    const formerZero = !isOfNow && isZeroSure ? zeroThen(shot) : null;
    const isTelling = (isOfNow || formerZero !== null) && !isKnownAt(formerZero?.at);
    // Neither another zero distance nor other shots surely say that the scope was turned.
    const isZeroOpen =
      !isOfNow &&
      !formerZero?.isSure &&
      shot.usedAt > zeroedAt &&
      isSameClick(shot.actualInitialDial, solution.inputs);
    const isLastOfOpen =
      isZeroOpen && !ofOpenZero && !telling.some(isGroupHere) && isNearlyAt(distanceM, solution.distanceM);
    if (!isTelling && !isLastOfOpen) continue;
    const velocities = velocitiesThen(solution, load, shot, measured);
    const readings = readingsOf(solution, result, velocities, learned.has(observation.id));
    if (!readings) continue;
    const read: ReadResult = { ...result, readings, formerZero, air };
    if (isLastOfOpen) ofOpenZero = read;
    if (isTelling) telling.push(read);
    if (telling.length === MOST_RESULTS) break;
  }
  return { telling, ofOpenZero };
}
