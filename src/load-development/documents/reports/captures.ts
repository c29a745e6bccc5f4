import { compareText } from '../../../shared/text-order';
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

export const orderedDevelopmentCaptures = (captures: readonly SummaryCapture[]): SummaryCapture[] =>
  [...captures].sort((a, b) => compareText(a.capturedAt, b.capturedAt) || compareText(a.id, b.id));

/** Each metric by itself: a correction that names one of them leaves the others as they were. */
export function developmentCaptureMetricStates(captures: readonly SummaryCapture[]): CaptureMetricStates {
  const ordered = orderedDevelopmentCaptures(captures);
  const effective = new Map(
    DEVELOPMENT_CAPTURE_METRIC_FIELDS.map((metric) => [
      metric,
      ordered.findLast((capture) => isMeasured(capture[metric])),
    ]),
  );
  const stateOf = (capture: SummaryCapture, metric: CaptureMetric): CaptureMetricState => {
    if (!isMeasured(capture[metric])) return 'not_recorded';
    return effective.get(metric) === capture ? 'effective' : 'superseded_retained';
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
