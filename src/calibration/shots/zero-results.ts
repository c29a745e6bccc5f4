import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { remembered } from '../../shared/remembered';
import { isNearlyAt } from '../ledger/distances';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';

/** What a load did at the distance that its rifle is zeroed for. */
export interface ZeroResult extends ShotResult {
  /** Whole clicks that the load needs there beyond the solution's, and so at every distance; up is positive, 0 that it hit. */
  missingClicks: number;
}

/** Of a group, less is as likely the shooter's. */
export const LEAST_MISS_MOA = 0.5;

/** The results at the zero that a solution counts from, with any load; the latest last. */
export const zeroResults = (
  ledger: CalibrationLedger,
  { rifleId, inputs }: BallisticSolution,
): readonly ZeroResult[] =>
  resultsAtZero(ledger).filter(({ shot: { snapshot } }) => {
    const { zeroDistanceM, clickUnit, clickValue } = snapshot.calculation.inputs;
    // With another turret comes another zero.
    return (
      snapshot.rifle.id === rifleId &&
      zeroDistanceM === inputs.zeroDistanceM &&
      clickUnit === inputs.clickUnit &&
      clickValue === inputs.clickValue
    );
  });

const resultsAtZero = remembered((ledger: CalibrationLedger) =>
  ledger.shotEvents
    .flatMap((shot): ZeroResult[] => {
      const { elevationRadSigned, inputs } = shot.snapshot.calculation;
      // Farther away, a miss also tells of the load's flight.
      if (!isNearlyAt(shot.target.distanceM, inputs.zeroDistanceM)) return [];
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation?.observedCorrection) return [];
      const missingRad = observation.observedCorrection.elevation.radians - elevationRadSigned;
      const isHit = Math.abs(missingRad) < LEAST_MISS_MOA * RADIANS_PER_MOA;
      return [
        { shot, observation, missingClicks: isHit ? 0 : Math.round(missingRad / clickRadians(inputs)) },
      ];
    })
    .sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? -1 : 1)),
);
