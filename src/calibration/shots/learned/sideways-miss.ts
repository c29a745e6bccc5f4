import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { isWindUnmeasured } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad, LEAST_MISS_MOA, leastMissRad } from '../../../ballistics/group-centre';
import { misjudgedWindRad, unnoticedWindRad } from '../../../ballistics/misjudged-wind';
import { isNearlyAt } from '../../../ballistics/missing-at-zero';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { hasSameZero, isNoGroup, type RepeatedMiss, resultsFor, toldMiss } from './told-miss';
import { type Beside, scopeBeside } from './wind-or-scope';

/** What a result says of its scope, sideways. */
interface SidewaysResult extends ShotResult, Beside {
  /** As much may be chance, or a misjudged wind. */
  openRad: number;
}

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
    isZeroSure = true,
    wasKnocked = false,
    tellsOfFlight = () => false,
  }: KnownSideways = {},
): RepeatedMiss | null {
  const ofNow = resultsFor(ledger, solution, load, turnedAt);
  // Until one was shot since, the last ones here are still worth knowing.
  const isZeroOpen = ofNow.length === 0;
  const known = isZeroOpen ? resultsFor(ledger, solution, load, saidAt).filter(isShotHere(solution)) : ofNow;
  const read = known.flatMap((each) => {
    const result = readSideways(each);
    return result ? { ...result, missedRad: result.missedRad - addedRad } : [];
  });
  if (read.length === 0) return null;
  const { count, missedRad, spreadRad } = scopeBeside(read, isZeroSure && !wasKnocked);
  if (Math.abs(missedRad) <= SURE_DEVIATIONS * spreadRad) return null;
  const telling = read.slice(0, count).filter((result) => isMiss(result) && result.missedRad * missedRad > 0);
  const here = telling.filter(({ shot }) => isNearlyAt(shot.target.distanceM, solution.distanceM));
  if (telling.length === 0) return null;
  // A shot or two take nothing from what a group has shown.
  const groups = telling.filter((result) => !isNoGroup(result));
  const isHere = (result: SidewaysResult) => here.includes(result);
  const told = groups.find(isHere) ?? (groups.length > 0 ? surest(groups) : (here[0] ?? surest(telling)));
  const [lastHere] = here;
  const { twistDirection } = told.shot.snapshot.rifle;
  const solvedRad = solvedWithDrift(solution, twistDirection);
  const miss = toldMiss(told, solution, {
    turret: 'wind',
    solvedRad: solvedRad + addedRad,
    missedRads: [askedRad(solution, twistDirection) - solvedRad + missedRad],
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

const isMiss = ({ missedRad }: SidewaysResult): boolean =>
  Math.abs(missedRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA;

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
  const gustRad = unnoticedWindRad(calculation);
  const { windSpeedKmh, windFromClock } = calculation.inputs.environment;
  const isFelt = !isCalm && calculation.windageRadSigned !== 0;
  const solved = isCalm ? { ...calculation, windageRadSigned: 0 } : calculation;
  return {
    ...result,
    missedRad: centredRad - askedRad(solved, rifle.twistDirection),
    openRad: Math.hypot(leastMissRad(group, shot.target.distanceM), misjudgedWindRad(calculation, isCalm)),
    chanceRad: Math.hypot(centreSpreadRad(group, shot.target.distanceM), gustRad / 2),
    wind: `${shot.usedAt.slice(0, 10)}${isFelt ? ` ${windSpeedKmh} from ${windFromClock}` : ''}`,
    // Nobody notices half as much all day.
    windRad: Math.hypot(solved.windageRadSigned, gustRad / 2) / 2,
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
