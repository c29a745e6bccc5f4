/*
 * Works out how fast each round was at a shared list of distances, sums up the rounds at each of
 * them, and shapes both for a graph. The list of distances comes first, and each round's
 * velocities must stand in its order, because the statistics find them by position. Gaps stay null
 * in a round and are dropped from figures and curves, never counted as zero.
 */
import { summaryOf } from '../../shared/summary';
import type {
  LabradarDistanceStatistic,
  LabradarDistanceVelocity,
  LabradarShot,
  LabradarTracePoint,
  LabradarVelocityGraph,
} from './labradar-types';

const STEP_M = 10;
/** Farther than the device can follow a projectile: what lies beyond is a misreading. */
const FARTHEST_M = 200;

/** The muzzle and the distances that the Reports name; without any, every ten metres as far as a Track reaches. */
export function comparedDistancesM(
  reportedM: readonly number[],
  traces: readonly (readonly LabradarTracePoint[])[],
): number[] {
  // The set drops repeats and a second zero, and the comparison sorts by number where the default
  // would sort as text: 100, 50, 50 becomes 0, 50, 100.
  if (reportedM.length > 0) return [...new Set([0, ...reportedM])].sort((a, b) => a - b);
  let reachM = 0;
  for (const trace of traces) for (const { distanceM } of trace) reachM = Math.max(reachM, distanceM ?? 0);
  // A reach of 47 m gives 0, 10, 20, 30 and 40; one beyond the limit stops at 200. Without any
  // measured point, only the muzzle is left.
  return Array.from(
    { length: Math.floor(Math.min(reachM, FARTHEST_M) / STEP_M) + 1 },
    (_, step) => step * STEP_M,
  );
}

/**
 * A round's velocity at a distance: measured there, or between two measured points; never beyond them, where only the device's own
 * Report may tell one.
 */
export function velocityAt(
  distanceM: number,
  v0Fps: number | null,
  trace: readonly LabradarTracePoint[],
  reportedFps: number | null = null,
): LabradarDistanceVelocity {
  const unavailable: LabradarDistanceVelocity = {
    distanceM,
    velocityFps: null,
    provenance: 'unavailable',
    lowerTraceDistanceM: null,
    upperTraceDistanceM: null,
  };
  // The muzzle is answered from V0 alone, even if the trace has a point at zero.
  if (distanceM === 0) {
    return v0Fps === null ? unavailable : { ...unavailable, velocityFps: v0Fps, provenance: 'report_v0' };
  }
  let lower: { distanceM: number; velocityFps: number } | null = null;
  let upper: { distanceM: number; velocityFps: number } | null = null;
  // The points may come in any order, since the nearest on each side is sought. Those without a
  // distance or a positive speed are passed over, and an exact hit ends the search.
  for (const { distanceM: atM, velocityFps } of trace) {
    if (atM === null || velocityFps <= 0) continue;
    if (atM === distanceM) return { ...unavailable, velocityFps, provenance: 'trace_exact' };
    if (atM < distanceM && atM > (lower?.distanceM ?? Number.NEGATIVE_INFINITY)) {
      lower = { distanceM: atM, velocityFps };
    }
    if (atM > distanceM && atM < (upper?.distanceM ?? Number.POSITIVE_INFINITY)) {
      upper = { distanceM: atM, velocityFps };
    }
  }
  // A Report's own value counts only here, so measured points on both sides take precedence over
  // it.
  if (!lower || !upper) {
    return reportedFps === null
      ? unavailable
      : { ...unavailable, velocityFps: reportedFps, provenance: 'report_distance' };
  }
  // Lower and upper lie strictly on either side, so the divisor is above zero. With 2700 at 20 m
  // and 2680 at 30 m, 25 m gives a part of 0.5 and 2690.
  const part = (distanceM - lower.distanceM) / (upper.distanceM - lower.distanceM);
  return {
    distanceM,
    velocityFps: lower.velocityFps + part * (upper.velocityFps - lower.velocityFps),
    provenance: 'trace_interpolated',
    lowerTraceDistanceM: lower.distanceM,
    upperTraceDistanceM: upper.distanceM,
  };
}

type MeasuredShot = LabradarShot & Required<Pick<LabradarShot, 'distanceVelocities'>>;

/** Only the distances at which some round has a velocity. */
export function distanceStatistics(
  columnsM: readonly number[],
  shots: readonly MeasuredShot[],
): LabradarDistanceStatistic[] {
  return columnsM.flatMap((distanceM, column) => {
    // Each round needs an entry for every column, also where its velocity is null; a shorter list
    // would throw here.
    const summary = summaryOf(shots.flatMap((shot) => shot.distanceVelocities[column]!.velocityFps ?? []));
    if (!summary) return [];
    return {
      distanceM,
      count: summary.n,
      meanFps: summary.mean,
      standardDeviationFps: summary.sampleStandardDeviation,
      extremeSpreadFps: summary.extremeSpread,
      minimumFps: summary.minimum,
      maximumFps: summary.maximum,
    };
  });
}

/**
 * A round without a velocity at some distance simply has fewer points, so its series can't be
 * matched to the mean's by position.
 */
export function velocityGraph(
  statistics: readonly LabradarDistanceStatistic[],
  shots: readonly MeasuredShot[],
): LabradarVelocityGraph {
  return {
    xUnit: 'm',
    yUnit: 'fps',
    roundSeries: shots.map(({ physicalRoundId, shotId, distanceVelocities }) => ({
      id: physicalRoundId,
      label: shotId,
      points: distanceVelocities.flatMap(({ distanceM, velocityFps, provenance }) =>
        velocityFps === null ? [] : { distanceM, velocityFps, provenance },
      ),
    })),
    meanSeries: statistics.map(({ distanceM, meanFps, count }) => ({
      distanceM,
      velocityFps: meanFps,
      count,
    })),
  };
}
