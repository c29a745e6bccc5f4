import type { StationAtmosphere } from './atmosphere';
import type { Round } from './gate-trace';
import type { G7VelocityPredictor } from './velocity-predictor';

export type PredictRound = (round: Round, bcG7: number) => readonly number[];

/** A long session would fill the phone's memory; the coefficients that many fits try are soon flown again. */
const REMEMBERED_FLIGHTS = 2000;

/** A round's velocities at its gates. Resampled fits begin with the same coefficients, so each is flown only once. */
export function rememberedFlights(
  predictor: G7VelocityPredictor,
  atmosphere: StationAtmosphere,
): PredictRound {
  const flights = new Map<Round, Map<number, readonly number[]>>();
  return (round, bcG7) => {
    const known = flights.get(round) ?? new Map<number, readonly number[]>();
    flights.set(round, known);
    let velocitiesFps = known.get(bcG7);
    if (!velocitiesFps) {
      const { muzzleVelocityFps, distancesM } = round;
      const request = { bcG7, muzzleVelocityFps, atmosphere };
      velocitiesFps =
        predictor.predictVelocitiesFps?.({ ...request, distancesM }) ??
        distancesM.map((distanceM) => predictor.predictVelocityFps({ ...request, distanceM }));
      if (known.size >= REMEMBERED_FLIGHTS) known.clear();
      known.set(bcG7, velocitiesFps);
    }
    return velocitiesFps;
  };
}

export const HUBER_LIMIT = 1.5;

/** Counts a stray gate by its distance, not by its square. */
function huber(ratio: number): number {
  const size = Math.abs(ratio);
  return size <= HUBER_LIMIT ? 0.5 * ratio * ratio : HUBER_LIMIT * (size - HUBER_LIMIT / 2);
}

/** How badly a coefficient explains the rounds. */
function objective(rounds: readonly Round[], bcG7: number, predict: PredictRound): number {
  let sum = 0;
  for (const round of rounds) {
    const predictedFps = predict(round, bcG7);
    for (let i = 0; i < predictedFps.length; i += 1) {
      const predicted = predictedFps[i]!;
      if (!(predicted > 0 && predicted < Number.POSITIVE_INFINITY)) return Number.POSITIVE_INFINITY;
      sum += huber((round.velocitiesFps[i]! - predicted) / round.sigmasFps[i]!);
    }
  }
  return sum;
}

const GOLDEN_SECTION = (Math.sqrt(5) - 1) / 2;
const SEARCH_STEPS = 72;

/** The coefficient that explains the rounds best, or null. It pauses before every new coefficient. */
export function* minimizeBc(
  rounds: readonly Round[],
  predict: PredictRound,
  lowerBcG7: number,
  upperBcG7: number,
): Generator<void, number | null, void> {
  if (rounds.length === 0) return null;
  let lower = lowerBcG7;
  let upper = upperBcG7;
  let left = upper - GOLDEN_SECTION * (upper - lower);
  let right = lower + GOLDEN_SECTION * (upper - lower);
  let leftMisfit = objective(rounds, left, predict);
  yield;
  let rightMisfit = objective(rounds, right, predict);
  if (!Number.isFinite(leftMisfit) && !Number.isFinite(rightMisfit)) return null;
  for (let step = 0; step < SEARCH_STEPS; step += 1) {
    yield;
    if (leftMisfit <= rightMisfit) {
      upper = right;
      right = left;
      rightMisfit = leftMisfit;
      left = upper - GOLDEN_SECTION * (upper - lower);
      leftMisfit = objective(rounds, left, predict);
    } else {
      lower = left;
      left = right;
      leftMisfit = rightMisfit;
      right = lower + GOLDEN_SECTION * (upper - lower);
      rightMisfit = objective(rounds, right, predict);
    }
  }
  return leftMisfit <= rightMisfit ? left : right;
}
