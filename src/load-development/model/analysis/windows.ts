/*
 * Finds the run of neighbouring test points that varies least, by velocity, group size, centroid
 * or vertical impact. A finder scores every stretch of the set length in key order, and the lowest
 * score wins. Each strategy runs its finder twice, on raw and on curated values, and gives a
 * result only if both settle on the same middle point. A limit that is missed, or too few samples,
 * takes a window out instead of worsening its score.
 */
import { textOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { type PlacedPoint, pointsInKeyOrder } from '../plans/point-order';
import type {
  DevelopmentNumericSummary,
  DevelopmentPointAnalysis,
  EvidenceLevel,
} from '../records/outcome-types';
import { meanOf, spreadOf } from './numeric-summary';
import {
  type AnalysedStep,
  confirmedLevel,
  type EvidenceView,
  isAtMost,
  repeatedLevel,
  type Strategy,
  withoutTraces,
} from './strategy';

// Neighbouring settings between which little changes: there, a small error at the bench does no harm.

interface AdjacentWindow {
  points: readonly DevelopmentPointAnalysis[];
  middle: DevelopmentPointAnalysis;
  /**
   * Lower is better, and 0 is a valid score, so a missing one must be told by null and not by
   * falsiness.
   */
  score: number;
}

type FindWindow = (step: AnalysedStep, view: EvidenceView) => AdjacentWindow | null;

/** A window that misses a limit has no score. Of equal ones, the first in key order is the best. */
function bestWindow(
  { points, rule: { adjacentPointCount }, rejected }: AnalysedStep,
  scoreOf: (neighbours: readonly PlacedPoint<DevelopmentPointAnalysis>[]) => number | null,
  compareEqual: (a: AdjacentWindow, b: AdjacentWindow) => number = () => 0,
): AdjacentWindow | null {
  const placed = pointsInKeyOrder(points);
  const windows: AdjacentWindow[] = [];
  // Windows overlap: five points and a count of 3 give starts 0, 1 and 2. With fewer points than
  // the count, the loop never runs and the result is null.
  for (let first = 0; first + adjacentPointCount <= placed.length; first += 1) {
    const neighbours = placed.slice(first, first + adjacentPointCount);
    const score = scoreOf(neighbours);
    // Halving rounds down, so 3 points give index 1 and 4 give index 2, the later of the two in
    // the middle.
    const middle = neighbours[adjacentPointCount >> 1]!.point;
    // Only a rejected middle rules a window out; a rejected point may still stand at its edge.
    // Skipping here, before the sort, lets the next best window come forward.
    if (score === null || rejected.has(middle.testPointId)) continue;
    windows.push({ points: neighbours.map(({ point }) => point), middle, score: withoutTraces(score) });
  }
  // The sort is stable, so windows that also tie in compareEqual keep the key order in which they
  // were pushed.
  const [best] = windows.sort((a, b) => a.score - b.score || compareEqual(a, b));
  return best ?? null;
}

const byMiddleValue = (a: AdjacentWindow, b: AdjacentWindow): number =>
  compareText(textOf(a.middle.value), textOf(b.middle.value));

/** Null when one of them rests on too few values. */
function sampledMeans(summaries: readonly DevelopmentNumericSummary[], minimum: number): number[] | null {
  // A summary with too few values, or without a mean, adds nothing, and the shorter list gives it
  // away below. A mean of 0 is kept, which matters for centroids and impacts.
  const means = summaries.flatMap(({ n, mean }) => (n >= minimum ? (mean ?? []) : []));
  return means.length === summaries.length ? means : null;
}

const bestVelocityWindow: FindWindow = (step, view) =>
  bestWindow(
    step,
    (neighbours) => {
      const velocities = neighbours.map(({ point }) => point[`${view}Velocity`]);
      const means = sampledMeans(velocities, step.rule.minimumVelocitySamplesPerPoint);
      // Deviations that don't pass the limit drop out here. The check on the length below then
      // rejects the whole window, so the mean deviation is never taken over only some of its
      // points.
      const deviations = velocities
        .map(({ sampleStandardDeviation }) => sampleStandardDeviation)
        .filter((deviation) => isAtMost(deviation, step.rule.maximumWithinPointSdFps));
      if (!means || deviations.length < neighbours.length) return null;
      const spread = spreadOf(means);
      if (!isAtMost(spread, step.rule.maximumVelocitySpreadFps)) return null;
      // The width only decides between windows that are equal otherwise.
      const width = neighbours.at(-1)!.key - neighbours[0]!.key;
      // Means that lie 8 fps apart with a mean deviation of 10 score 8 + 3.5 = 11.5, plus the tiny
      // share of the width. The spread between points thus weighs more than that within them.
      return spread + meanOf(deviations) * 0.35 + width * 1e-9;
    },
    byMiddleValue,
  );

const bestSeatingWindow: FindWindow = (step, view) =>
  bestWindow(
    step,
    (neighbours) => {
      const groups = neighbours.map(({ point }) => point[`${view}GroupSizeMm`]);
      const means = sampledMeans(groups, step.rule.minimumGroupSamplesPerPoint);
      if (!means) return null;
      const average = meanOf(means);
      const spread = spreadOf(means);
      const isMet =
        isAtMost(average, step.rule.maximumAverageGroupSizeMm) &&
        isAtMost(spread, step.rule.maximumGroupMeanSpreadMm);
      // Group means of 20, 22 and 24 mm average 22 and spread 4, which scores 22 + 3.2 = 25.2. A
      // somewhat larger but steadier window can therefore beat a smaller, uneven one.
      return isMet ? average + spread * 0.8 : null;
    },
    byMiddleValue,
  );

const bestCentroidWindow: FindWindow = (step, view) =>
  bestWindow(step, (neighbours) => {
    const { maximumAverageGroupSizeMm: largestGroup, minimumGroupSamplesPerPoint: minimum } = step.rule;
    const meansOf = (axis: 'X' | 'Y') =>
      sampledMeans(
        neighbours.map(({ point }) => point[`${view}Centroid${axis}mm`]),
        minimum,
      );
    const x = meansOf('X');
    const y = meansOf('Y');
    // A rule without a group size limit skips this check, while the limit on the centroid spread
    // below still applies.
    const areSmall = neighbours.every(
      ({ point }) => largestGroup === null || isAtMost(point[`${view}GroupSizeMm`].mean, largestGroup),
    );
    if (!x || !y || !areSmall) return null;
    // Every centroid is measured against all of them, itself included, so the list holds at least
    // a 0. Centroids at (0, 0), (3, 0) and (3, 4) have a greatest distance of 5.
    const distances = x.flatMap((xOfOne, one) =>
      x.map((xOfOther, other) => Math.hypot(xOfOne - xOfOther, y[one]! - y[other]!)),
    );
    const greatest = Math.max(...distances);
    return isAtMost(greatest, step.rule.maximumCentroidSpreadMm) ? greatest : null;
  });

const bestVerticalWindow: FindWindow = (step, view) =>
  bestWindow(step, (neighbours) => {
    const impacts = neighbours.map(({ point }) => point[`${view}ImpactYmm`]);
    const means = sampledMeans(impacts, step.rule.minimumImpactSamplesPerPoint);
    // Null means pass through as a null spread, which ends as no score. An array is truthy
    // whatever it holds, so a spread of 0 is still worked out and kept.
    const spread = means && spreadOf(means);
    return isAtMost(spread, step.rule.maximumVerticalSpreadMm) ? spread : null;
  });

/** The best curated window, where the best raw one has the same middle: an exclusion can't move a candidate. */
function windowStrategy(
  findWindow: FindWindow,
  levelOf: (runCount: number, points: readonly DevelopmentPointAnalysis[]) => EvidenceLevel,
): Strategy {
  return (step) => {
    const raw = findWindow(step, 'raw');
    const curated = findWindow(step, 'curated');
    // Middles are compared by identity, which works because both searches read the points of the
    // same step. With the same middle and the same count, both windows cover the same points, and
    // only their scores can differ.
    if (!raw || !curated || raw.middle !== curated.middle) return null;
    return {
      points: curated.points,
      centre: curated.middle,
      evidenceLevel: levelOf(step.runCount, curated.points),
      exclusionSensitive: raw.score !== curated.score,
      score: curated.score,
    };
  };
}

/** Runs confirm a window only when each of its points was sampled well. */
const levelIfSampled =
  (summary: 'curatedVelocity' | 'curatedGroupSizeMm', samples: number) =>
  (runCount: number, points: readonly DevelopmentPointAnalysis[]): EvidenceLevel =>
    points.every((point) => point[summary].n >= samples) ? confirmedLevel(runCount) : 'exploratory';

export const velocityWindow = windowStrategy(bestVelocityWindow, levelIfSampled('curatedVelocity', 3));
export const seatingWindow = windowStrategy(bestSeatingWindow, levelIfSampled('curatedGroupSizeMm', 2));
/**
 * Centroids are judged by the number of curated group sizes, at least 2 at each point, as in the
 * seating window.
 */
export const centroidWindow = windowStrategy(bestCentroidWindow, levelIfSampled('curatedGroupSizeMm', 2));
/**
 * The level rests on the run count alone here; no sample count can hold it at exploratory.
 */
export const verticalWindow = windowStrategy(bestVerticalWindow, repeatedLevel);
