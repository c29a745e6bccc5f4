import { calculateG7Atmosphere, type StationAtmosphere } from './atmosphere';
import {
  FEET_TO_METRES,
  G7_CD_TO_RETARD_ICAO,
  METRES_TO_FEET,
  STANDARD_DENSITY_KG_M3,
  STANDARD_GRAVITY_MPS2,
} from './constants';
import { G7_REFERENCE_ATTESTATION, type G7ReferenceAttestation, interpolateStandardG7Cd } from './g7-table';

export interface RoundInAir {
  bcG7: number;
  muzzleVelocityFps: number;
  atmosphere: StationAtmosphere;
}

export interface G7VelocityPredictor {
  reference: G7ReferenceAttestation;
  /** The speed left at a distance; NaN when the round doesn't get there. */
  predictVelocityFps(request: RoundInAir & { distanceM: number }): number;
  /** The very same numbers for several distances above 0: one flight passes all that come in ascending order. */
  predictVelocitiesFps?(request: RoundInAir & { distancesM: readonly number[] }): number[];
}

const STEP_M = 0.5;
/** The classical Runge-Kutta method: how far along the step each slope is taken, and its weight. */
const SLOPE_PLACES = [0, 0.5, 0.5, 1];
const SLOPE_WEIGHTS = [1, 2, 2, 1];

function predictStandardG7VelocitiesFps({
  bcG7,
  muzzleVelocityFps,
  atmosphere,
  distancesM,
}: RoundInAir & { distancesM: readonly number[] }): number[] {
  const air = calculateG7Atmosphere(
    atmosphere.temperatureC,
    atmosphere.stationPressureHpa,
    atmosphere.relativeHumidityPercent,
  );
  const machPerMps = 1 / air.speedOfSoundMps;
  // Drag takes `retardation` x speed x Cd off every part of the velocity, for each second of flight.
  const retardation =
    (METRES_TO_FEET * G7_CD_TO_RETARD_ICAO * (air.densityKgM3 / STANDARD_DENSITY_KG_M3)) / bcG7;
  const velocitiesFps: number[] = [];
  const muzzleVelocityMps = muzzleVelocityFps * FEET_TO_METRES;
  let flownM = 0;
  let along = muzzleVelocityMps;
  let up = 0;
  while (velocitiesFps.length < distancesM.length) {
    const distanceM = distancesM[velocitiesFps.length]!;
    if (distanceM < flownM) {
      flownM = 0;
      along = muzzleVelocityMps;
      up = 0;
    }
    const restM = distanceM - flownM;
    const stepM = Math.min(STEP_M, restM);
    let alongSlope = 0;
    let upSlope = 0;
    let alongSum = 0;
    let upSum = 0;
    for (let i = 0; i < 4; i += 1) {
      const reachM = stepM * SLOPE_PLACES[i]!;
      const u = along + reachM * alongSlope;
      const w = up + reachM * upSlope;
      const speed = u > 0 ? Math.sqrt(u * u + w * w) : Number.NaN;
      alongSlope = -retardation * speed * interpolateStandardG7Cd(speed * machPerMps);
      upSlope = (alongSlope * w - STANDARD_GRAVITY_MPS2) / u;
      alongSum += SLOPE_WEIGHTS[i]! * alongSlope;
      upSum += SLOPE_WEIGHTS[i]! * upSlope;
    }
    const nextAlong = along + (stepM / 6) * alongSum;
    const nextUp = up + (stepM / 6) * upSum;
    const speedMps = Math.sqrt(nextAlong * nextAlong + nextUp * nextUp);
    const isFlying = nextAlong > 0 && speedMps < Number.POSITIVE_INFINITY;
    if (!isFlying) velocitiesFps.push(Number.NaN);
    else if (stepM === restM) velocitiesFps.push(speedMps * METRES_TO_FEET);
    // A shortened step ends at its own distance: the next one goes on from the last whole step.
    if (isFlying && stepM === STEP_M) {
      flownM += STEP_M;
      along = nextAlong;
      up = nextUp;
    }
  }
  return velocitiesFps;
}

export function predictStandardG7VelocityFps(request: RoundInAir & { distanceM: number }): number {
  const { bcG7, muzzleVelocityFps, distanceM, atmosphere } = request;
  const isPossible =
    Number.isFinite(bcG7) &&
    bcG7 > 0 &&
    Number.isFinite(muzzleVelocityFps) &&
    muzzleVelocityFps > 0 &&
    Number.isFinite(distanceM) &&
    distanceM >= 0;
  if (!isPossible) return Number.NaN;
  if (distanceM === 0) return muzzleVelocityFps;
  return predictStandardG7VelocitiesFps({ bcG7, muzzleVelocityFps, atmosphere, distancesM: [distanceM] })[0]!;
}

export const standardG7VelocityPredictor: Readonly<G7VelocityPredictor> = Object.freeze({
  reference: G7_REFERENCE_ATTESTATION,
  predictVelocityFps: predictStandardG7VelocityFps,
  predictVelocitiesFps: predictStandardG7VelocitiesFps,
});
