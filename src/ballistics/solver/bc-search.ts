import { bestBetweenFlights } from './between-flights';
import type { Round } from './gate-trace';
import type { FlyRound } from './round-flights';

const GOLDEN_SECTION = (Math.sqrt(5) - 1) / 2;
const SEARCH_STEPS = 72;

/**
 * The coefficient that explains the rounds best, or null: a golden-section search that flies the rounds for its first
 * steps, and then finds the rest between those flights. It pauses before every new coefficient.
 */
export function* minimizeBc(
  rounds: readonly Round[],
  fly: FlyRound,
  lowerBcG7: number,
  upperBcG7: number,
  flownSteps: number,
): Generator<void, number | null, void> {
  if (rounds.length === 0) return null;
  const misfitAt = (bcG7: number): number => {
    let misfit = 0;
    for (const round of rounds) misfit += fly(round, bcG7).misfit;
    return misfit;
  };
  let lower = lowerBcG7;
  let upper = upperBcG7;
  let left = upper - GOLDEN_SECTION * (upper - lower);
  let right = lower + GOLDEN_SECTION * (upper - lower);
  let leftMisfit = misfitAt(left);
  yield;
  let rightMisfit = misfitAt(right);
  if (!Number.isFinite(leftMisfit) && !Number.isFinite(rightMisfit)) return null;
  for (let step = 0; step < SEARCH_STEPS; step += 1) {
    yield;
    if (step === flownSteps) {
      const best = bestBetweenFlights(rounds, fly, [lower, left, upper]);
      if (best !== null) return best;
    }
    if (leftMisfit <= rightMisfit) {
      upper = right;
      right = left;
      rightMisfit = leftMisfit;
      left = upper - GOLDEN_SECTION * (upper - lower);
      leftMisfit = misfitAt(left);
    } else {
      lower = left;
      left = right;
      leftMisfit = rightMisfit;
      right = lower + GOLDEN_SECTION * (upper - lower);
      rightMisfit = misfitAt(right);
    }
  }
  return leftMisfit <= rightMisfit ? left : right;
}
