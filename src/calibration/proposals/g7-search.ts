/*
 * Searches for the coefficient whose predicted elevations miss the observed ones least. The
 * evaluator flies the shots and remembers each finished trial, while bestBc chooses the trials and
 * narrows the interval. Both are generators, so progress passes up through yield* and a caller can
 * stop between two trajectories.
 */
import { flown, predictedElevationMoa } from '../profiles/predicted-elevation';
import type { FitPoint } from './fit-data';

/**
 * Each step keeps about 0.618 of the interval, so 64 of them shrink it to some 4e-14 of its width.
 */
const SEARCH_STEPS = 64;
const GOLDEN_SECTION = (Math.sqrt(5) - 1) / 2;

/** What a coefficient makes of the results. */
export interface Evaluation {
  predictedMoa: readonly number[];
  misfit: number;
}

type Evaluate = (bcG7: number) => Generator<number, Evaluation, void>;

/** The trials of the search, the base, the fitted coefficient and its two neighbours. */
const MOST_EVALUATIONS = SEARCH_STEPS + 6;

/** Flies every shot with a coefficient, once for each coefficient. */
export function evaluator(points: readonly FitPoint[], lower: number, upper: number): Evaluate {
  const known = new Map<string, Evaluation>();
  let asked = 0;
  return function* evaluate(wantedBcG7) {
    const bcG7 = Math.min(upper, Math.max(lower, wantedBcG7));
    // Trials that agree to twelve decimals count as one, which saves flights late in the search.
    const key = bcG7.toFixed(12);
    let evaluation = known.get(key);
    if (!evaluation) {
      const predictedMoa: number[] = [];
      for (const { shot } of points) {
        // With four shots, the third one of the second trial reports (1 + 2/4) / 70.
        yield (asked + predictedMoa.length / points.length) / MOST_EVALUATIONS;
        const { rifle, load, ballisticProfileVersionId } = shot.snapshot;
        predictedMoa.push(predictedElevationMoa(rifle, flown(load, bcG7), shot, ballisticProfileVersionId));
      }
      const misfit = sum(
        points.map(({ weight, observedMoa }, i) => weight * (predictedMoa[i]! - observedMoa) ** 2),
      );
      evaluation = { predictedMoa, misfit };
      // Stored only when every shot has been flown, so a cancelled trial leaves nothing half done.
      known.set(key, evaluation);
    }
    // Remembered trials count as well, or the progress would stall on them.
    asked += 1;
    return evaluation;
  };
}

/** Narrows the interval by the golden section around the coefficient with the smallest misfit. */
export function* bestBc(evaluate: Evaluate, lower: number, upper: number): Generator<number, number, void> {
  // Relies on the misfit having a single valley between the bounds; with several, it may settle in
  // a lesser one.
  let low = lower;
  let high = upper;
  let left = high - GOLDEN_SECTION * (high - low);
  let right = low + GOLDEN_SECTION * (high - low);
  let leftMisfit = (yield* evaluate(left)).misfit;
  let rightMisfit = (yield* evaluate(right)).misfit;
  for (let step = 0; step < SEARCH_STEPS; step += 1) {
    if (leftMisfit <= rightMisfit) {
      // The golden ratio puts the old left trial exactly where the new right one belongs, so each
      // step needs just one new trial.
      [high, right, rightMisfit] = [right, left, leftMisfit];
      left = high - GOLDEN_SECTION * (high - low);
      leftMisfit = (yield* evaluate(left)).misfit;
    } else {
      [low, left, leftMisfit] = [left, right, rightMisfit];
      right = low + GOLDEN_SECTION * (high - low);
      rightMisfit = (yield* evaluate(right)).misfit;
    }
  }
  return (low + high) / 2;
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
