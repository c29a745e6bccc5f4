import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { isWindUnmeasured } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad, LEAST_MISS_MOA, leastMissRad } from '../../../ballistics/group-centre';
import { misjudgedWindRad, worstWindRad } from '../../../ballistics/misjudged-wind';
import { isNearlyAt } from '../../../ballistics/missing-at-zero';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { hasSameZero, isNoGroup, LARGE_MISS_MOA, type RepeatedMiss, resultsFor, toldMiss } from './told-miss';
import { type Beside, scopeBeside } from './wind-or-scope';

/** What a result says of its scope, sideways. */
interface SidewaysResult extends ShotResult, Beside {
  /** As much may be chance, or a misjudged wind. */
  openRad: number;
  isFelt: boolean;
}

/** What is known of the scope and the load, beside results. */
interface KnownSideways {
  /** When the scope was last turned. */
  turnedAt?: string;
  /** When its owner last said so, where only shots speak for a later turn, and nobody knows the zero of now. */
  saidAt?: string;
  /** What is dialled beyond the solution, to the right. */
  addedRad?: number;
  /** Shots have shown that it was knocked since it was zeroed. */
  wasKnocked?: boolean;
  /** Whether a shot tells of the load, whatever zero it counted from. */
  tellsOfFlight?: (shot: UsedSolutionShotEvent) => boolean;
}

/**
 * What results say of a scope that is off sideways, as it then is at every distance and in every wind: null where misjudged winds
 * may have done it.
 */
export function sidewaysMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  {
    turnedAt = '',
    saidAt = turnedAt,
    addedRad = 0,
    wasKnocked = false,
    tellsOfFlight = () => false,
  }: KnownSideways = {},
): RepeatedMiss | null {
  const ofNow = resultsFor(ledger, solution, load, turnedAt);
  // Until one was shot since, the last ones here are still worth knowing.
  const isZeroOpen = ofNow.length === 0;
  const known = isZeroOpen ? resultsFor(ledger, solution, load, saidAt).filter(isShotHere(solution)) : ofNow;
  const read = known.flatMap((each) => readSideways(each) ?? []);
  if (read.length === 0) return null;
  const { count, missedRad, spreadRad } = scopeBeside(read);
  const results = read.slice(0, count);
  const openRad = SURE_DEVIATIONS * spreadRad;
  if (!wasKnocked && isOfWind(results, addedRad)) return null;
  const [last] = results;
  const offRad = Math.abs(missedRad - addedRad);
  if (!last || offRad <= openRad) return null;
  // What was last shot with these clicks, and hit, speaks for them: here in whatever wind, elsewhere unless that may have hidden the miss.
  const wasHere = isNearlyAt(last.shot.target.distanceM, solution.distanceM);
  if (isNear(last.missedRad, addedRad) && (wasHere || offRad > last.openRad)) return null;
  const ofThatSide = results.filter(
    (result) => !isNear(result.missedRad, addedRad) && result.missedRad > addedRad === missedRad > addedRad,
  );
  const here = ofThatSide.filter(({ shot }) => isNearlyAt(shot.target.distanceM, solution.distanceM));
  // From elsewhere, only what must be the scope's tells of these clicks.
  const telling = offRad < LARGE_MISS_MOA * RADIANS_PER_MOA ? here : ofThatSide;
  if (telling.length === 0) return null;
  // A shot or two take nothing from what a group has shown.
  const groups = telling.filter((result) => !isNoGroup(result));
  const isHere = (result: SidewaysResult) => here.includes(result);
  const told = groups.find(isHere) ?? (groups.length > 0 ? surest(groups) : (here[0] ?? surest(telling)));
  const [lastHere] = here;
  const { twistDirection } = told.shot.snapshot.rifle;
  const solvedRad = solvedWithDrift(solution, twistDirection) + addedRad;
  const missingRad = askedRad(solution, twistDirection) + missedRad - solvedRad;
  const ofWindRad = isInWindOf(told, solution) ? 0 : LIKELY_SHARE * openRad;
  const miss = toldMiss(told, solution, {
    turret: 'wind',
    solvedRad,
    missedRads: [missingRad],
    neededRads:
      2 * ofWindRad <= LARGE_MISS_MOA * RADIANS_PER_MOA
        ? [missingRad - ofWindRad, missingRad + ofWindRad]
        : null,
    isOfOtherZero: isZeroOpen || (!hasSameZero(told.shot, solution) && !tellsOfFlight(told.shot)),
  });
  return miss && lastHere && lastHere !== told && isNoGroup(lastHere)
    ? { ...miss, laterOfFew: lastHere }
    : miss;
}

const isShotHere =
  ({ distanceM, inputs }: BallisticSolution) =>
  ({ shot }: ShotResult): boolean =>
    isNearlyAt(shot.target.distanceM, distanceM) && isSameClick(shot.actualInitialDial, inputs);

/** What is farther off is a miss, and no chance. */
const SURE_DEVIATIONS = 1.7;

/** Whether felt winds from one side explain how far these results are from where the scope has them hit. */
const isOfWind = (results: readonly SidewaysResult[], scopeRad: number): boolean =>
  new Set(results.map(sideOfWind)).size === 1 &&
  results.every(
    ({ missedRad, worstWindRad: worstRad, isFelt }) =>
      isFelt && Math.abs(missedRad - scopeRad) <= 2 * worstRad,
  );

const sideOfWind = ({ shot }: SidewaysResult): number =>
  Math.sign(shot.snapshot.calculation.windageRadSigned);

/** The truth is more often than not within this share of what a misjudged wind leaves open. */
const LIKELY_SHARE = 0.5;

/** Whether the wind of now may be misjudged as that of the group was: then the same clicks centre it, however it blew. */
function isInWindOf({ shot }: SidewaysResult, solution: BallisticSolution): boolean {
  const thenRad = shot.snapshot.calculation.windageRadSigned;
  const isHere = isNearlyAt(shot.target.distanceM, solution.distanceM);
  return thenRad === 0 || (isHere && Math.sign(thenRad) === Math.sign(solution.windageRadSigned));
}

const isNear = (missedRad: number, dialledRad: number): boolean =>
  Math.abs(missedRad - dialledRad) < LEAST_MISS_MOA * RADIANS_PER_MOA;

const surest = (results: readonly SidewaysResult[]): SidewaysResult =>
  results.reduce((best, each) => (each.openRad < best.openRad ? each : best));

/** Null where nobody knows its wind. */
export function readSideways(result: ShotResult): SidewaysResult | null {
  const { shot, observation } = result;
  const { calculation, unmeasured, rifle } = shot.snapshot;
  const { observedCorrection, wasCalm = false, group } = observation;
  const isCalm = !!unmeasured && isWindUnmeasured(unmeasured) && wasCalm;
  if (!observedCorrection || (unmeasured && isWindUnmeasured(unmeasured) && !isCalm)) return null;
  const centredRad = observedCorrection.wind.clicks * clickRadians(shot.actualInitialDial);
  const openWindRad = misjudgedWindRad(calculation, isCalm);
  const { windSpeedKmh, windFromClock } = calculation.inputs.environment;
  const isFelt = !isCalm && calculation.windageRadSigned !== 0;
  const solved = isCalm ? { ...calculation, windageRadSigned: 0 } : calculation;
  return {
    ...result,
    missedRad: centredRad - askedRad(solved, rifle.twistDirection),
    openRad: Math.max(leastMissRad(group, shot.target.distanceM), openWindRad),
    chanceRad: centreSpreadRad(group, shot.target.distanceM),
    wind: `${shot.usedAt.slice(0, 10)}${isFelt ? ` ${windSpeedKmh} from ${windFromClock}` : ''}`,
    windRad: openWindRad / 2,
    worstWindRad: (isFelt ? worstWindRad(calculation) : openWindRad) / 2,
    isFelt,
  };
}

const askedRad = (solution: BallisticSolution, twistDirection: RifleProfile['twistDirection']): number =>
  solution.windageRadSigned + againstSpinDriftRad(solution, twistDirection);

/** How far a shot went beside, if that is more than its wind is usually misjudged by; otherwise 0. */
export function missedBesideWindRad(result: ShotResult): number {
  const read = readSideways(result);
  return read && Math.abs(read.missedRad) > read.openRad ? read.missedRad : 0;
}

/** Spin drift stands beside the clicks, unless those were observed: they have it in them. */
const solvedWithDrift = (
  solution: BallisticSolution,
  twistDirection: RifleProfile['twistDirection'],
): number =>
  solution.calibrationAdjustment ? unroundedRad(solution).wind : askedRad(solution, twistDirection);
