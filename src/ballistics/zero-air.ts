import { METRES_PER_FOOT } from '../shared/units';
import { clickRadians, RADIANS_PER_MOA } from './angles';
import type { BallisticSolution, SolutionInputs, ZeroAtmosphere } from './firing-solution-types';
import { calculateG7Atmosphere } from './solver/atmosphere';
import { STANDARD_DENSITY_KG_M3 } from './solver/constants';

// A scope that is zeroed far out hits there in the air of that day only: thinner air slows the bullet less, and it lands high.

/** The air of the day of zeroing that a solution was calculated with; undefined where it took that of the shot. */
export function zeroedInAir({ inputs }: Pick<BallisticSolution, 'inputs'>): ZeroAtmosphere | undefined {
  // Shots of earlier releases may lack it.
  if (inputs.zeroAtmosphere?.source !== 'preserved_zero') return undefined;
  const { source: _, ...air } = inputs.zeroAtmosphere;
  return air;
}

/** A solution of which it became known later. Whoever solves its shot anew takes that. */
export const asZeroedIn = (solution: BallisticSolution, air: ZeroAtmosphere): BallisticSolution => ({
  ...solution,
  inputs: { ...solution.inputs, zeroAtmosphere: { source: 'preserved_zero', ...air } },
});

/** What is lost of the speed on each metre with a G7 of 1, at the speeds of rifles. */
const SLOWED_PER_M = 0.00022;

/** About how far a zero moves with air that is thinner by such a share of the standard one. */
export function zeroMovedMoa(
  {
    muzzleVelocityFps,
    bcG7,
    zeroDistanceM,
  }: Pick<SolutionInputs, 'muzzleVelocityFps' | 'bcG7' | 'zeroDistanceM'>,
  thinnerBy: number,
): number {
  const speedMps = muzzleVelocityFps * METRES_PER_FOOT;
  const fallenByAirRad = (9.81 * zeroDistanceM ** 2 * SLOWED_PER_M) / bcG7 / (3 * speedMps ** 2);
  return (fallenByAirRad * thinnerBy) / RADIANS_PER_MOA;
}

/** Whether a solution would have other clicks with what is known by now of the air in which its rifle was zeroed. */
export function isZeroAirOther(
  { inputs }: Pick<BallisticSolution, 'inputs'>,
  known?: ZeroAtmosphere,
): boolean {
  const [then = 0, now = 0] = [zeroedInAir({ inputs }), known].map((air) => density(inputs, air));
  const movedMoa = zeroMovedMoa(inputs, (now - then) / STANDARD_DENSITY_KG_M3);
  return Math.abs(movedMoa) * RADIANS_PER_MOA > clickRadians(inputs) / 2;
}

/** Where nobody knows it, that of the shot stands in. */
function density({ environment }: SolutionInputs, zeroAir?: ZeroAtmosphere): number {
  const { temperatureC, stationPressureHpa, relativeHumidityPercent } = zeroAir ?? {
    temperatureC: environment.temperatureC,
    stationPressureHpa: environment.pressureHpa,
    relativeHumidityPercent: environment.humidityPct,
  };
  return calculateG7Atmosphere(temperatureC, stationPressureHpa, relativeHumidityPercent).densityKgM3;
}
