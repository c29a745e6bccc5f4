import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { remembered } from '../../shared/remembered';
import { isNearlyAt } from '../ledger/distances';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { isSameSighting, mountedOn, type Sighting } from './sighting';
import { elevationInWindOf } from './slope-shot';

/** What a load did at the distance that its rifle is zeroed for. */
export interface ZeroResult extends ShotResult {
  /**
   * Whole clicks that the load needs there beyond the solution's, and so at every distance. Up and right are positive, 0 is
   * a hit.
   */
  missingClicks: Readonly<Record<'elevation' | 'wind', number>>;
}

/** Of a group, less is as likely the shooter's. */
export const LEAST_MISS_MOA = 0.5;

/** The results at this zero of a rifle, with any load; the latest last. */
export const zeroResults = (
  ledger: CalibrationLedger,
  rifleId: string,
  sighting: Sighting,
): readonly ZeroResult[] =>
  resultsAtZero(ledger).filter(
    ({ shot: { snapshot } }) =>
      snapshot.rifle.id === rifleId &&
      isSameSighting({ ...snapshot.calculation.inputs, ...mountedOn(snapshot.rifle) }, sighting),
  );

const resultsAtZero = remembered((ledger: CalibrationLedger) =>
  ledger.shotEvents
    .flatMap((shot): ZeroResult[] => {
      const { elevationRadSigned, windageRadSigned, inputs } = shot.snapshot.calculation;
      // Farther away, a miss also tells of the load's flight.
      if (!isNearlyAt(shot.target.distanceM, inputs.zeroDistanceM)) return [];
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation?.observedCorrection) return [];
      const { elevation, wind } = observation.observedCorrection;
      const missing = (missingRad: number, explainedRad = 0) => {
        const isHit = Math.abs(missingRad) <= Math.max(LEAST_MISS_MOA * RADIANS_PER_MOA, explainedRad);
        return isHit ? 0 : Math.round(missingRad / clickRadians(inputs));
      };
      const missingClicks = {
        elevation: missing(elevation.radians - elevationRadSigned),
        // There may have been no wind at all, or twice as much.
        wind: missing(wind.radians - windageRadSigned, Math.abs(windageRadSigned)),
      };
      return [{ shot, observation, missingClicks }];
    })
    .sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? -1 : 1)),
);

/**
 * When the load last went farther away where its clicks alone would have it, and not lower or higher by what it had missed at the
 * zero; empty if it never did. The scope was corrected, or that group was luck.
 */
export function provenSince(ledger: CalibrationLedger, { shot, missingClicks }: ZeroResult): string {
  const missingRad = missingClicks.elevation * clickRadians(shot.snapshot.calculation.inputs);
  const later = ledger.shotEvents.findLast(
    ({ id, usedAt, snapshot }) =>
      usedAt > shot.usedAt &&
      snapshot.load.id === shot.snapshot.load.id &&
      effectiveObservationForShot(ledger, id)?.observedCorrection,
  );
  const correction = later && effectiveObservationForShot(ledger, later.id)?.observedCorrection;
  if (!later || !correction) return '';
  const missedRad = correction.elevation.radians - elevationInWindOf(later, later.snapshot.calculation);
  return Math.abs(missedRad) < Math.abs(missedRad - missingRad) ? later.usedAt : '';
}
