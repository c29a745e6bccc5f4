import { orderedDevelopmentCaptures, standingCaptures } from '../../model/analysis/captures';
import { isMeasured } from '../../model/analysis/numeric-summary';
import type { GroupMeasurements, SummaryCapture } from '../../model/records/run-types';

export type CaptureMetric = keyof GroupMeasurements;

/** What a capture can hold, in the order in which documents list it. */
export const DEVELOPMENT_CAPTURE_METRIC_LABELS: Readonly<Record<CaptureMetric, string>> = {
  groupSizeMm: 'group mm',
  groupSizeMoa: 'group MOA',
  meanRadiusMm: 'mean radius',
  centroidXmm: 'centroid X',
  centroidYmm: 'centroid Y',
  summaryAverageVelocityFps: 'summary velocity',
  summaryEsFps: 'summary ES',
  summarySdFps: 'summary SD',
};

export const DEVELOPMENT_CAPTURE_METRIC_FIELDS = Object.keys(
  DEVELOPMENT_CAPTURE_METRIC_LABELS,
) as readonly CaptureMetric[];

/** Whether a capture's value still counts, gave way to a later one, or was never there. */
export type CaptureMetricState = 'effective' | 'superseded_retained' | 'not_recorded';

type MetricStates = Readonly<Record<CaptureMetric, CaptureMetricState>>;

/** By the id of the capture. */
export type CaptureMetricStates = Readonly<Record<string, MetricStates>>;

/**
 * Each metric by itself: a correction that names one of them leaves the others as they were. With what the run shows, a value
 * that was emptied has given way, too.
 */
export function developmentCaptureMetricStates(
  captures: readonly SummaryCapture[],
  shown?: GroupMeasurements,
): CaptureMetricStates {
  const ordered = orderedDevelopmentCaptures(captures);
  const standing = shown ? standingCaptures(captures, shown) : ordered;
  const effective = new Map(
    DEVELOPMENT_CAPTURE_METRIC_FIELDS.map((metric) => [
      metric,
      standing.findLast((capture) => isMeasured(capture[metric]))?.id,
    ]),
  );
  const stateOf = (capture: SummaryCapture, metric: CaptureMetric): CaptureMetricState => {
    if (!isMeasured(capture[metric])) return 'not_recorded';
    return effective.get(metric) === capture.id ? 'effective' : 'superseded_retained';
  };
  return Object.fromEntries(
    ordered.map((capture) => [
      capture.id,
      Object.fromEntries(
        DEVELOPMENT_CAPTURE_METRIC_FIELDS.map((metric) => [metric, stateOf(capture, metric)]),
      ) as MetricStates,
    ]),
  );
}

export const effectiveDevelopmentCaptureFields = (states: MetricStates): CaptureMetric[] =>
  DEVELOPMENT_CAPTURE_METRIC_FIELDS.filter((metric) => states[metric] === 'effective');
