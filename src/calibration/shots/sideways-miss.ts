import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { isWindUnmeasured } from '../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { againstSpinDriftRad } from '../../ballistics/spin-drift';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { METRES_PER_FOOT } from '../../shared/units';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';
import { hasSameZero, LARGE_MISS_MOA, type RepeatedMiss, resultsFor, toldMiss } from './told-miss';

/**
 * The last result that went beside by more than its wind can have done: a scope that is off sideways is so at every distance.
 * `addedClicks`: what is dialled beyond the solution, to the right.
 */
export function sidewaysMiss(
  ledger: CalibrationLedger,
  solution: BallisticSolution,
  load: LoadProfile,
  zeroedAt = '',
  addedClicks = 0,
  tellsOfFlight: (shot: UsedSolutionShotEvent) => boolean = () => false,
): RepeatedMiss | null {
  for (const result of resultsFor(ledger, solution, load, zeroedAt)) {
    const { target, snapshot } = result.shot;
    const missedRad = missedSidewaysRad(result);
    if (missedRad === null) continue;
    const isHere = isNearlyAt(target.distanceM, solution.distanceM);
    const { twistDirection } = snapshot.rifle;
    const isHit = Math.abs(missedRad) < LEAST_MISS_MOA * RADIANS_PER_MOA;
    // What the wind may have done says nothing for or against an earlier result.
    if (!isHit && Math.abs(missedRad) <= mostOfWind(result)) continue;
    // From elsewhere, only what must be the scope's tells of these clicks.
    if (!isHere && !isHit && Math.abs(missedRad) < LARGE_MISS_MOA * RADIANS_PER_MOA) continue;
    const dialledRad =
      dialledWithDrift(solution, twistDirection) + addedClicks * clickRadians(solution.inputs);
    return toldMiss(result, solution, {
      turret: 'wind',
      dialledRad,
      missingRads: [askedRad(solution, twistDirection) + missedRad - dialledRad],
      isOfOtherZero: !hasSameZero(result.shot, solution) && !tellsOfFlight(result.shot),
    });
  }
  return null;
}

const askedRad = (solution: BallisticSolution, twistDirection: RifleProfile['twistDirection']): number =>
  solution.windageRadSigned + againstSpinDriftRad(solution, twistDirection);

/** How far from its wind and spin drift a shot needed its wind turret; null where nobody knows. */
export function missedSidewaysRad({
  shot: { snapshot, actualInitialDial },
  observation,
}: ShotResult): number | null {
  const centred = observation.observedCorrection?.wind.clicks;
  if (centred === undefined) return null;
  const { calculation, rifle } = snapshot;
  return centred * clickRadians(actualInitialDial) - askedRad(calculation, rifle.twistDirection);
}

/** Winds are often read wrong by that part of them, and a light one by as much as a calm. */
const USUAL_WIND_ERROR = 1 / 3;
const LEAST_WIND_ERROR_MPS = 1;

/** Whether a shot went beside by more than its wind is usually misjudged. */
export function isBesideItsWind(result: ShotResult): boolean {
  const leastRad = Math.max(
    LEAST_MISS_MOA * RADIANS_PER_MOA,
    USUAL_WIND_ERROR * mostOfWind(result),
    LEAST_WIND_ERROR_MPS * radPerMps(result.shot.snapshot.calculation),
  );
  return Math.abs(missedSidewaysRad(result) ?? 0) > leastRad;
}

/** Wind moves a bullet for as long as the air delays it. */
function radPerMps({ flightTimeMs, distanceM, inputs }: BallisticSolution): number {
  const inVacuumS = distanceM / (inputs.muzzleVelocityFps * METRES_PER_FOOT);
  return (flightTimeMs / 1000 - inVacuumS) / distanceM;
}

/** There may have been no wind at all, or twice as much. */
function mostOfWind({ shot: { snapshot }, observation }: ShotResult): number {
  const isOpen = !!snapshot.unmeasured && isWindUnmeasured(snapshot.unmeasured) && !observation.wasCalm;
  return isOpen ? Number.POSITIVE_INFINITY : Math.abs(snapshot.calculation.windageRadSigned);
}

/** Spin drift stands beside the clicks, unless those were observed: they have it in them. */
function dialledWithDrift(
  solution: BallisticSolution,
  twistDirection: RifleProfile['twistDirection'],
): number {
  const { calibrationAdjustment, windClicks, windDirection, inputs } = solution;
  const clicksRad = (windDirection === 'LEFT' ? -1 : 1) * windClicks * clickRadians(inputs);
  return calibrationAdjustment ? clicksRad : clicksRad + againstSpinDriftRad(solution, twistDirection);
}
