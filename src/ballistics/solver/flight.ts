/*
 * Flies a point mass from the muzzle to a plane by integrating its motion with steps that adapt to
 * the estimated error. integrateToPlane builds each trial step from stages: advance makes a state
 * and findSlope its derivative, with the air taken at that height. errorNorm then judges the step,
 * and nextStep sizes the following one. The state is position and velocity along east, north and
 * up, starting at the muzzle, and the slope and state buffers are reused throughout.
 */
import { localHumidAtmosphere, type StationAtmosphere } from './atmosphere';
import { MAXIMUM_ATTEMPTS, MINIMUM_DRAG_SPEED_MPS, MINIMUM_STEP_S, STANDARD_GRAVITY_MPS2 } from './constants';
import type { G7DragModel } from './drag';
import type { FlightDiagnostics, IntegratorControls } from './point-mass-types';
import type { Vector } from './vectors';

export const STILL_AIR: Vector = [0, 0, 0];

/** One shot from the muzzle to a plane across the line of sight. */
export interface Flight {
  launchVelocity: Vector;
  /** The plane's unit normal, and its distance from the muzzle. */
  line: Vector;
  distanceM: number;
  /**
   * Measured at the muzzle, because the heights in the flight count from there.
   */
  atmosphere: StationAtmosphere;
  /**
   * The velocity of the air itself, in the same axes as the launch velocity: it is subtracted from
   * the projectile's to get the speed through the air.
   */
  wind: Vector;
  /** The Earth's rotation, or null to leave it out. */
  earthRotation: Vector | null;
  drag: G7DragModel;
  bcG7: number;
  controls: IntegratorControls;
}

export interface Arrival {
  position: Vector;
  velocity: Vector;
  timeS: number;
  diagnostics: FlightDiagnostics;
}

/**
 * The Dormand-Prince 5(4) pair: each row weighs the slopes found so far into the next stage. The last stage is the
 * fifth-order solution itself, so its slope opens the next step.
 */
const STAGES = [
  [1 / 5],
  [3 / 40, 9 / 40],
  [44 / 45, -56 / 15, 32 / 9],
  [19372 / 6561, -25360 / 2187, 64448 / 6561, -212 / 729],
  [9017 / 3168, -355 / 33, 46732 / 5247, 49 / 176, -5103 / 18656],
  [35 / 384, 0, 500 / 1113, 125 / 192, -2187 / 6784, 11 / 84],
];
/** The fifth-order weights less the fourth-order ones. */
const ERROR_WEIGHTS = [71 / 57600, 0, -71 / 16695, 71 / 1920, -17253 / 339200, 22 / 525, -1 / 40];

/** Position, then velocity. */
type State = number[];

export function integrateToPlane(flight: Flight): Arrival {
  const { line, distanceM, controls } = flight;
  // The first slope belongs to the current state and the last to the proposed one; those between
  // belong to the intermediate stages.
  const slopes: State[] = Array.from({ length: 7 }, () => [0, 0, 0, 0, 0, 0]);
  let state: State = [0, 0, 0, ...flight.launchVelocity];
  let next: State = [0, 0, 0, 0, 0, 0];
  let timeS = 0;
  let along = 0;
  let stepS = controls.initialStepS;
  let acceptedSteps = 0;
  let maxEstimatedError = 0;

  // The loop expects the first slope to be ready. After an accepted step the swap below supplies
  // it.
  findSlope(flight, state, slopes[0]!);
  for (let attempts = 1; attempts <= MAXIMUM_ATTEMPTS; attempts += 1) {
    // Each stage starts again from the current state and overwrites `next`. After the sixth,
    // `next` is the proposed result.
    for (let stage = 0; stage < STAGES.length; stage += 1) {
      advance(state, stepS, STAGES[stage]!, slopes, next);
      findSlope(flight, next, slopes[stage + 1]!);
    }
    const error = errorNorm(next, stepS, slopes, controls);
    maxEstimatedError = Math.max(maxEstimatedError, error);

    // Kept because stepS now becomes the size of the following attempt, while time and
    // interpolation need the size just flown.
    const triedS = stepS;
    stepS = nextStep(triedS, error, controls.maxStepS);
    // A rejected step leaves state and first slope untouched, so the retry starts from the same
    // point with a shorter step. At the minimum step the result is accepted whatever its error, or
    // the loop would repeat it until the attempts ran out.
    if (error > 1 && triedS > MINIMUM_STEP_S) continue;

    acceptedSteps += 1;
    const nextAlong = next[0]! * line[0] + next[1]! * line[1] + next[2]! * line[2];
    if (nextAlong >= distanceM) {
      // The plane lies within this step, so the arrival is interpolated on a straight line: for a
      // plane at 100 m, between 98 and 102 m, the fraction is 0.5. Equal distances would divide by
      // zero.
      const fraction =
        nextAlong === along ? 1 : Math.min(1, Math.max(0, (distanceM - along) / (nextAlong - along)));
      const at = state.map((value, i) => value + (next[i]! - value) * fraction);
      const position: Vector = [at[0]!, at[1]!, at[2]!];
      return {
        position,
        velocity: [at[3]!, at[4]!, at[5]!],
        timeS: timeS + triedS * fraction,
        diagnostics: {
          acceptedSteps,
          rejectedSteps: attempts - acceptedSteps,
          finalStepS: triedS,
          terminalRangeErrorM:
            position[0] * line[0] + position[1] * line[1] + position[2] * line[2] - distanceM,
          maxEstimatedError,
        },
      };
    }
    // The buffers trade places instead of being copied. The old state may be overwritten, since
    // the next attempt fills `next` anew.
    [state, next] = [next, state];
    // The slope at the accepted state opens the next step, which saves one evaluation per step.
    // This holds only after acceptance.
    [slopes[0], slopes[6]] = [slopes[6]!, slopes[0]!];
    timeS += triedS;
    along = nextAlong;
  }
  // Rejected attempts count too. A shot that doesn't reach the plane may fail earlier, when
  // findSlope asks for air outside the supported heights.
  throw new Error('Trajectory integrator exceeded its step limit.');
}

/** `next` = the state carried on for the step along the weighed slopes. */
function advance(state: State, stepS: number, weights: number[], slopes: State[], next: State): void {
  for (let i = 0; i < 6; i += 1) {
    let slope = 0;
    // A row of weights is as long as the number of slopes already found for this attempt, so
    // leftovers from the previous one are not read.
    for (let j = 0; j < weights.length; j += 1) slope += weights[j]! * slopes[j]![i]!;
    next[i] = state[i]! + stepS * slope;
  }
}

/** At 1 the estimated error is just what the tolerances allow. */
function errorNorm(next: State, stepS: number, slopes: State[], controls: IntegratorControls): number {
  let squares = 0;
  for (let i = 0; i < 6; i += 1) {
    let difference = 0;
    for (let j = 0; j < 7; j += 1) difference += ERROR_WEIGHTS[j]! * slopes[j]![i]!;
    const allowed = controls.absoluteTolerance + controls.relativeTolerance * Math.abs(next[i]!);
    const quotient = (stepS * difference) / allowed;
    squares += quotient * quotient;
  }
  // A root mean square over six components: one at twice its allowance and five without error give
  // √(4/6) = 0.82, which still passes.
  return Math.sqrt(squares / 6);
}

function nextStep(stepS: number, error: number, maxStepS: number): number {
  // An error of 32 gives 0.9 × 32^-0.2 = 0.45, a step less than half as long; 1/32 gives 1.8. The
  // limits 0.2 and 4 keep one estimate from changing the step too abruptly.
  const factor = Math.min(4, Math.max(0.2, 0.9 * Math.max(error, 1e-14) ** -0.2));
  return Math.max(MINIMUM_STEP_S, Math.min(maxStepS, stepS * factor));
}

/** The velocity, and the acceleration by gravity, drag against the moving air, and the turning Earth. */
function findSlope(flight: Flight, state: State, slope: State): void {
  const { wind, earthRotation, bcG7 } = flight;
  const east = state[3]!;
  const north = state[4]!;
  const up = state[5]!;
  const air = localHumidAtmosphere(flight.atmosphere, state[2]!);
  let eastward = 0;
  let northward = 0;
  let upward = -STANDARD_GRAVITY_MPS2;

  const airEast = east - wind[0];
  const airNorth = north - wind[1];
  const airUp = up - wind[2];
  const airRelativeSpeedMps = Math.sqrt(airEast * airEast + airNorth * airNorth + airUp * airUp);
  // Also keeps the division by the speed below away from zero.
  if (airRelativeSpeedMps > MINIMUM_DRAG_SPEED_MPS) {
    const deceleration = flight.drag.accelerationMps2({
      mach: airRelativeSpeedMps / air.speedOfSoundMps,
      airRelativeSpeedMps,
      densityRatio: air.densityRatio,
      bcG7,
    });
    // The negated range catches NaN as well as negative and infinite values.
    if (!(deceleration >= 0 && deceleration < Number.POSITIVE_INFINITY)) {
      throw new Error('G7 drag model returned an invalid deceleration.');
    }
    // Divided by the speed so that multiplying by the velocity's components gives a vector of the
    // right length: 200 m/s² at 800 m/s is -0.25 per second, and 800 m/s eastward yields -200.
    const drag = -deceleration / airRelativeSpeedMps;
    eastward += drag * airEast;
    northward += drag * airNorth;
    upward += drag * airUp;
  }
  // The Coriolis acceleration, minus twice the cross product of rotation and velocity. It takes
  // the velocity over the ground, not the one through the air.
  if (earthRotation) {
    eastward -= 2 * (earthRotation[1] * up - earthRotation[2] * north);
    northward -= 2 * (earthRotation[2] * east - earthRotation[0] * up);
    upward -= 2 * (earthRotation[0] * north - earthRotation[1] * east);
  }
  slope[0] = east;
  slope[1] = north;
  slope[2] = up;
  slope[3] = eastward;
  slope[4] = northward;
  slope[5] = upward;
}
