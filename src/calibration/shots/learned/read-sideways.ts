import { clickRadians } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { centreSpreadRad, leastMissRad, type SeenGroup } from '../../../ballistics/group-centre';
import { knownWind, misjudgedWindRad, unnoticedWindRad } from '../../../ballistics/misjudged-wind';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { RifleProfile } from '../../../records/record-types';
import { firedOn } from '../../../records/shot-time';
import type { DopeObservation } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import type { Beside } from './wind-or-scope';

// What one result says of its scope, sideways.

interface ReadSideways extends Beside {
  /** As much may be chance, or a misjudged wind. */
  openRad: number;
  /** The wind that was entered explains it, from the other side: many type where it goes to. */
  isFromOtherSide: boolean;
}

export type SidewaysResult = ShotResult & ReadSideways;

/** What is read of a result, saved or not. */
interface SeenSideways extends Pick<ShotResult, 'shot'> {
  observation: Pick<DopeObservation, 'observedCorrection' | 'wasCalm'> & { group?: SeenGroup };
}

/**
 * Null where nobody knows its wind, and one may have sent it there. `besideRad`: what the scope needs to the right for this load anyway, which no
 * wind has to explain.
 */
export function readSideways<Result extends SeenSideways>(
  result: Result,
  besideRad = 0,
): (Result & ReadSideways) | null {
  const { shot, observation } = result;
  const { calculation, unmeasured, rifle } = shot.snapshot;
  const { observedCorrection, wasCalm, group = {} } = observation;
  if (!observedCorrection) return null;
  const known = knownWind(unmeasured, wasCalm);
  const solved = known === 'entered' ? calculation : { ...calculation, windageRadSigned: 0 };
  const centredRad = observedCorrection.wind.clicks * clickRadians(shot.actualInitialDial);
  const wentRad = centredRad - askedRad(solved, rifle.twistDirection);
  const misjudgedRad = misjudgedWindRad(calculation, known);
  const chanceRad = leastMissRad(group, shot.target.distanceM);
  const openRad = Math.hypot(chanceRad, misjudgedRad);
  if (known === 'unknown' && Math.abs(wentRad) <= openRad) return null;
  const missedRad = wentRad - besideRad;
  const { windageRadSigned: windRad } = solved;
  const isFromOtherSide =
    Math.abs(missedRad) > openRad && Math.abs(missedRad + 2 * windRad) <= Math.hypot(chanceRad, windRad / 2);
  const { windSpeedKmh, windFromClock } = calculation.inputs.environment;
  const felt = windRad === 0 ? '' : `${windSpeedKmh} from ${windFromClock}`;
  const day = firedOn(shot);
  return {
    ...result,
    missedRad,
    openRad,
    isFromOtherSide,
    scatterRad: centreSpreadRad(group, shot.target.distanceM),
    // Hardly ever is it as much as nobody notices.
    gustRad: unnoticedWindRad(calculation) / 3,
    day,
    wind: `${day} ${known === 'unknown' ? known : felt}`,
    windRad: (known === 'unknown' ? misjudgedRad : windRad) / 2,
  };
}

/** What they say of the scope beside what is dialled for it, to the right. */
export const readBeside = (results: readonly ShotResult[], addedRad: number): SidewaysResult[] =>
  results.flatMap((each) => readSideways(each, addedRad) ?? []);

/** How far beside the target the scope is to point, for the wind and the spin. */
export const askedRad = (
  solution: BallisticSolution,
  twistDirection: RifleProfile['twistDirection'],
): number => solution.windageRadSigned + againstSpinDriftRad(solution, twistDirection);

/** Spin drift stands beside the clicks, unless those were observed: they have it in them. */
export const solvedWithDrift = (
  solution: BallisticSolution,
  twistDirection: RifleProfile['twistDirection'],
): number =>
  solution.calibrationAdjustment ? unroundedRad(solution).wind : askedRad(solution, twistDirection);

/** Whether it went farther from where a scope that is off by so much sends it than its wind is usually misjudged by. */
export const isBeyondWind = ({ missedRad, openRad }: SidewaysResult, scopeRad = 0): boolean =>
  Math.abs(missedRad - scopeRad) > openRad;

/** How far a shot went beside, if that is more than its wind is usually misjudged by; otherwise 0. */
export function missedBesideWindRad(result: ShotResult): number {
  const read = readSideways(result);
  return read && isBeyondWind(read) ? read.missedRad : 0;
}
