/*
 * Computes how strongly air slows a projectile, from the standard G7 curve scaled by speed
 * squared, air density and ballistic coefficient. Callers pass SI units; the formula runs in feet
 * because its constant does, and the result is converted back.
 */
import { FEET_TO_METRES, G7_CD_TO_RETARD_ICAO, METRES_TO_FEET } from './constants';
import { G7_REFERENCE_ATTESTATION, type G7ReferenceAttestation, interpolateStandardG7Cd } from './g7-table';

export interface DragConditions {
  mach: number;
  airRelativeSpeedMps: number;
  densityRatio: number;
  bcG7: number;
}

export interface G7DragModel {
  reference: G7ReferenceAttestation;
  /** The deceleration's magnitude; NaN for conditions that can't be. */
  accelerationMps2(conditions: DragConditions): number;
}

export const standardG7DragModel: Readonly<G7DragModel> = Object.freeze({
  reference: G7_REFERENCE_ATTESTATION,
  accelerationMps2({ mach, airRelativeSpeedMps, densityRatio, bcG7 }: DragConditions) {
    // A zero speed or density is allowed and gives no drag. The coefficient must be above zero
    // because it divides. Impossible conditions give NaN, which the flight integrator turns into
    // an error.
    const isPossible =
      Number.isFinite(mach) &&
      Number.isFinite(airRelativeSpeedMps) &&
      Number.isFinite(densityRatio) &&
      Number.isFinite(bcG7) &&
      airRelativeSpeedMps >= 0 &&
      densityRatio >= 0 &&
      bcG7 > 0;
    if (!isPossible) return Number.NaN;
    const speedFps = airRelativeSpeedMps * METRES_TO_FEET;
    const retardationFps2 =
      (speedFps * speedFps * interpolateStandardG7Cd(mach) * G7_CD_TO_RETARD_ICAO * densityRatio) / bcG7;
    return retardationFps2 * FEET_TO_METRES;
  },
});
