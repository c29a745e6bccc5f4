import type { RifleProfile } from '../records/record-types';
import type { BallisticSolution } from './firing-solution-types';
import { calculateG7Atmosphere } from './solver/atmosphere';
import { FEET_TO_METRES, STANDARD_DENSITY_KG_M3 } from './solver/constants';

/** How stable a well chosen twist keeps a bullet at sea level: for rifles and loads that don’t tell it. */
const USUAL_STABILITY = 1.76;

type Flight = Pick<BallisticSolution, 'flightTimeMs' | 'distanceM' | 'inputs' | 'spinStability'>;

/**
 * The solver knows no spin drift: about what the turret needs against it, right being positive. Whoever centres a group at the zero
 * has that distance's drift in the scope already.
 */
export function againstSpinDriftRad(
  flight: Flight,
  twistDirection: RifleProfile['twistDirection'] = 'right',
): number {
  const [there, atZero] = [flight.distanceM, flight.inputs.zeroDistanceM].map(
    (distanceM) => spinDriftM(flight, distanceM) / distanceM,
  ) as [number, number];
  return (twistDirection === 'left' ? 1 : -1) * (there - atZero);
}

/** Thin air turns a bullet less, so that it flies more stable and drifts more in the same time. */
function spinDriftM(flight: Flight, distanceM: number): number {
  const { temperatureC, pressureHpa, humidityPct } = flight.inputs.environment;
  const { densityKgM3 } = calculateG7Atmosphere(temperatureC, pressureHpa, humidityPct);
  const stability = ((flight.spinStability ?? USUAL_STABILITY) * STANDARD_DENSITY_KG_M3) / densityKgM3;
  return 0.03175 * (stability + 1.2) * flightTimeS(flight, distanceM) ** 1.83;
}

/** On the way to the target; what drag adds to it grows with the square of the distance. */
function flightTimeS({ flightTimeMs, distanceM: targetM, inputs }: Flight, distanceM: number): number {
  const unslowedS = (metres: number) => metres / (inputs.muzzleVelocityFps * FEET_TO_METRES);
  const slowedS = flightTimeMs / 1000 - unslowedS(targetM);
  return unslowedS(distanceM) + slowedS * (distanceM / targetM) ** 2;
}
