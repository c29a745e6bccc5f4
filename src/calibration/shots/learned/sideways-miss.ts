import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import type { LoadProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { missEverywhere } from './miss-everywhere';
import { askedRad, isBeyondWind, readBeside, type SidewaysResult, solvedWithDrift } from './read-sideways';
import {
  hasSameZero,
  isNoGroup,
  type RepeatedMiss,
  resultsFor,
  SHOTS_OF_GROUP,
  shotCountOf,
  toldMiss,
} from './told-miss';
import { type Beside, scopeBeside } from './wind-or-scope';

/** What is known of the scope and the load, beside results. */
interface KnownSideways {
  /** When the scope was last turned. */
  turnedAt?: string;
  /** When its owner last said so, where only shots speak for a later turn, and nobody knows the zero of now. */
  saidAt?: string;
  /** What is dialled beyond the solution, to the right. */
  addedRad?: number;
  /** The load is known to hit at the zero of now, beside that. */
  isZeroSure?: boolean;
  /** Shots have shown that it was knocked since it was zeroed. */
  wasKnocked?: boolean;
  /** Whether a shot tells of the load, whatever zero it counted from. */
  tellsOfFlight?: (shot: UsedSolutionShotEvent) => boolean;
}

/**
 * What results say of a scope that is off sideways, as it then is at every distance and in every wind: null where misjudged winds may have
 * done it. A group here that went farther than these asks for clicks by itself, which are the ones to dial once another one agrees.
 */
export function sidewaysMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  {
    turnedAt = '',
    saidAt = turnedAt,
    addedRad = 0,
    isZeroSure = true,
    wasKnocked = false,
    tellsOfFlight = () => false,
  }: KnownSideways = {},
): RepeatedMiss | null {
  const ofNow = resultsFor(ledger, solution, load, turnedAt);
  // Until one was shot since, the last ones here are still worth knowing.
  const isZeroOpen = ofNow.length === 0;
  const known = isZeroOpen ? resultsFor(ledger, solution, load, saidAt).filter(isShotHere(solution)) : ofNow;
  const read = readBeside(known, addedRad);
  if (read.length === 0) return null;
  const { count, missedRad, spreadRad } = scopeBeside(read, isZeroSure && !wasKnocked);
  const ofScope = read.slice(0, count);
  const scopeRad = Math.abs(missedRad) > SURE_DEVIATIONS * spreadRad ? missedRad : 0;
  const tell = (told: SidewaysResult, missedRads: readonly number[], shotCount = shotCountOf(told)) => {
    const { twistDirection } = told.shot.snapshot.rifle;
    const solvedRad = solvedWithDrift(solution, twistDirection);
    const besideRad = askedRad(solution, twistDirection) - solvedRad;
    return toldMiss(told, solution, {
      turret: 'wind',
      solvedRad: solvedRad + addedRad,
      missedRads: missedRads.map((rad) => besideRad + rad),
      shotCount,
      isOfOtherZero: isZeroOpen || (!hasSameZero(told.shot, solution) && !tellsOfFlight(told.shot)),
    });
  };
  const groupsHere = ofScope.filter((result) => !isNoGroup(result) && isShotHere(solution)(result));
  const [last] = isZeroOpen ? [] : groupsHere;
  // What sent groups of two days there alike does so with the next one, be it the scope or a wind of this place.
  const ofTwoDays = last ? backToOtherDay(groupsHere) : [];
  const isAlike = (each: SidewaysResult) => isSameMiss(ofTwoDays[0]!, each) && isInWindOf(solution)(each);
  if (last && ofTwoDays.length > 0 && ofTwoDays.every(isAlike)) {
    const missedRads = ofTwoDays.map(({ missedRad }) => missedRad);
    return tell(last, missedRads);
  }
  if (last && isBeyondWind(last, scopeRad)) {
    const miss = isBeyondWind(last) ? tell(last, [last.missedRad]) : null;
    return miss && { ...miss, isUnconfirmed: true };
  }
  const ofMiss = tellingOf(scopeRad, ofScope, solution);
  const miss = ofMiss && tell(ofMiss.told, [scopeRad], ofMiss.shotCount);
  if (!miss) return null;
  const alone = isShotHere(solution)(ofMiss.told) ? tell(ofMiss.told, [ofMiss.told.missedRad]) : null;
  const isPartly = !!alone?.neededClicks && alone.neededClicks[0] !== miss.neededClicks?.[0];
  return { ...miss, ...ofMiss.beside, isOfScope: true, ...(isPartly && { isPartly }) };
}

/**
 * Since when a scope that had hit is off to the side, and no wind explains that: it was knocked, and may be as far off up or down. Undefined
 * where fewer shots than a group say so.
 */
export function knockedSidewaysAt(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  { turnedAt, addedRad }: Required<Pick<KnownSideways, 'turnedAt' | 'addedRad'>>,
): string | undefined {
  const read = readBeside(resultsFor(ledger, solution, load, turnedAt), addedRad);
  if (read.length === 0) return undefined;
  const { count, missedRad, spreadRad } = scopeBeside(read, true);
  const isOff = Math.abs(missedRad) > SURE_DEVIATIONS * spreadRad;
  const shotCount = read.slice(0, count).reduce((sum, result) => sum + shotCountOf(result), 0);
  return isOff && shotCount >= SHOTS_OF_GROUP ? (read[count]?.shot.usedAt ?? turnedAt) : undefined;
}

/** How far to the right a scope needs to point for this load beside its clicks, by these results, and how open that is. */
export const besideByResults = (
  results: readonly ShotResult[],
): Pick<Beside, 'missedRad'> & { spreadRad: number } => scopeBeside(readBeside(results, 0), true);

/** How odd it is that a scope is zeroed with the load of these results, as the square of how many times farther to the side they went than usual. */
export function besideOddness(results: readonly ShotResult[]): number {
  const read = readBeside(results, 0);
  if (read.length === 0) return 0;
  const { missedRad, spreadRad } = scopeBeside(read, false);
  return (missedRad / spreadRad) ** 2;
}

/**
 * By which result a scope that is off is told: one from here, where there is any. A shot or two take nothing from what a group has shown.
 * `shotCount`: how many have shown it.
 */
function tellingOf(scopeRad: number, ofScope: readonly SidewaysResult[], { distanceM }: BallisticSolution) {
  const toThatSide = ofScope.filter(({ missedRad }) => missedRad * scopeRad > 0);
  const misses = toThatSide.filter(isMiss);
  // What chance may have done to each of them is none in all.
  const telling = misses.length > 0 ? misses : toThatSide;
  if (telling.length === 0) return null;
  const groups = telling.filter((result) => !isNoGroup(result));
  const isHere = ({ shot }: SidewaysResult) => isNearlyAt(shot.target.distanceM, distanceM);
  const candidates = groups.length > 0 ? groups : telling;
  const told = candidates.find(isHere) ?? surest(candidates);
  const lastHere = telling.find(isHere);
  const everywhere = missEverywhere(scopeRad, telling);
  return {
    told,
    shotCount: toThatSide.reduce((sum, result) => sum + shotCountOf(result), 0),
    beside: {
      ...(everywhere && { everywhere }),
      ...(misses.length === 0 && { isOfMany: true }),
      ...(lastHere && lastHere !== told && isNoGroup(lastHere) && { laterOfFew: lastHere }),
    },
  };
}

const isShotHere =
  ({ distanceM, inputs }: BallisticSolution) =>
  ({ shot }: ShotResult): boolean =>
    isNearlyAt(shot.target.distanceM, distanceM) && isSameClick(shot.actualInitialDial, inputs);

/** What is farther off is a miss, and no chance. */
const SURE_DEVIATIONS = 1.7;

const isMiss = ({ missedRad }: SidewaysResult): boolean =>
  Math.abs(missedRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA;

/** The latest results up to the first one of an earlier day; none where all are of one. */
function backToOtherDay(results: readonly SidewaysResult[]): readonly SidewaysResult[] {
  const other = results.findIndex(({ day }) => day !== results[0]!.day);
  return results.slice(0, other + 1);
}

const isSameMiss = (one: SidewaysResult, other: SidewaysResult): boolean =>
  isBeyondWind(one) && isBeyondWind(other) && one.missedRad * other.missedRad > 0;

/** Whether the solution is for the wind that was entered for a group here. */
const isInWindOf =
  ({ windageRadSigned }: BallisticSolution) =>
  ({ shot }: ShotResult): boolean =>
    Math.abs(shot.snapshot.calculation.windageRadSigned - windageRadSigned) <
    LEAST_MISS_MOA * RADIANS_PER_MOA;

const surest = (results: readonly SidewaysResult[]): SidewaysResult =>
  results.reduce((best, each) => (each.openRad < best.openRad ? each : best));
