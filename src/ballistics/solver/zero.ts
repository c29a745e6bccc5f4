import type { StationAtmosphere } from './atmosphere';
import { ZERO_BRACKET_RAD, ZERO_HALVINGS, ZERO_TOLERANCE_M } from './constants';
import type { G7DragModel } from './drag';
import { integrateToPlane, STILL_AIR } from './flight';
import type { IntegratorControls } from './point-mass-types';
import { direction, scaled, type Vector } from './vectors';

/** All that decides the angle between bore and line of sight. */
export interface ZeroProblem {
  muzzleVelocityMps: number;
  bcG7: number;
  rangeM: number;
  sightHeightM: number;
  atmosphere: StationAtmosphere;
  controls: IntegratorControls;
}

const NORTH: Vector = [0, 1, 0];

/** How far above the line of sight a level shot with this bore angle arrives, in metres. */
function zeroImpactError(problem: ZeroProblem, drag: G7DragModel, boreRad: number): number {
  const { position } = integrateToPlane({
    launchVelocity: scaled(direction(0, boreRad), problem.muzzleVelocityMps),
    line: NORTH,
    distanceM: problem.rangeM,
    atmosphere: problem.atmosphere,
    wind: STILL_AIR,
    earthRotation: null,
    drag,
    bcG7: problem.bcG7,
    controls: problem.controls,
  });
  return position[2] - problem.sightHeightM;
}

function solveZero(problem: ZeroProblem, drag: G7DragModel): number {
  let low = -ZERO_BRACKET_RAD;
  let high = ZERO_BRACKET_RAD;
  let lowError = zeroImpactError(problem, drag, low);
  if (lowError * zeroImpactError(problem, drag, high) > 0) {
    throw new Error('Zero-angle root is not bracketed. Check zero range, muzzle velocity and drag inputs.');
  }
  for (let halving = 0; halving < ZERO_HALVINGS; halving += 1) {
    const middle = (low + high) / 2;
    const error = zeroImpactError(problem, drag, middle);
    if (Math.abs(error) < ZERO_TOLERANCE_M) return middle;
    if (lowError * error <= 0) {
      high = middle;
    } else {
      low = middle;
      lowError = error;
    }
  }
  return (low + high) / 2;
}

/** Most solutions in a row share rifle, load and air, and finding the zero takes most of a solution's time. */
const REMEMBERED_ZEROS = 64;
const rememberedZeros = new WeakMap<G7DragModel, Map<string, number>>();

/** The bore's angle above the line of sight. */
export function zeroBoreOffset(problem: ZeroProblem, drag: G7DragModel): number {
  const zeros = rememberedZeros.get(drag) ?? new Map<string, number>();
  rememberedZeros.set(drag, zeros);
  const { atmosphere, controls } = problem;
  const inputs = [
    ...[problem.muzzleVelocityMps, problem.bcG7, problem.rangeM, problem.sightHeightM],
    ...[atmosphere.temperatureC, atmosphere.stationPressureHpa, atmosphere.relativeHumidityPercent],
    ...[controls.absoluteTolerance, controls.relativeTolerance, controls.initialStepS, controls.maxStepS],
  ].join();
  const known = zeros.get(inputs);
  if (known !== undefined) return known;
  const boreRad = solveZero(problem, drag);
  if (zeros.size >= REMEMBERED_ZEROS) zeros.clear();
  zeros.set(inputs, boreRad);
  return boreRad;
}
