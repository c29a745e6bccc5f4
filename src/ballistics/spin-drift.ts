import type { RifleProfile } from '../records/record-types';
import type { BallisticSolution } from './firing-solution-types';
import { calculateG7Atmosphere } from './solver/atmosphere';
import { STANDARD_DENSITY_KG_M3 } from './solver/constants';

/** How stable a well chosen twist keeps a bullet at sea level. */
const USUAL_STABILITY = 1.76;

/** The solver knows no spin drift: about what the turret needs against it, right being positive. */
export const againstSpinDriftRad = (
  solution: Pick<BallisticSolution, 'flightTimeMs' | 'distanceM' | 'inputs'>,
  twistDirection: RifleProfile['twistDirection'] = 'right',
): number => ((twistDirection === 'left' ? 1 : -1) * spinDriftM(solution)) / solution.distanceM;

/** Thin air turns a bullet less, so that it flies more stable and drifts more in the same time. */
function spinDriftM({ flightTimeMs, inputs }: Pick<BallisticSolution, 'flightTimeMs' | 'inputs'>): number {
  const { temperatureC, pressureHpa, humidityPct } = inputs.environment;
  const { densityKgM3 } = calculateG7Atmosphere(temperatureC, pressureHpa, humidityPct);
  const stability = (USUAL_STABILITY * STANDARD_DENSITY_KG_M3) / densityKgM3;
  return 0.03175 * (stability + 1.2) * (flightTimeMs / 1000) ** 1.83;
}
