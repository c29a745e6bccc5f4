import { numberOrNull } from '../../../shared/stored-values';
import { positiveInteger, record, text } from '../../commands/field-checks';
import type { Mutable, ReplayedCabinet } from '../../commands/replayed-cabinet';
import { pointAnalysis } from '../../model/analysis/point-analysis';
import type { DevelopmentNumericSummary, DevelopmentPointAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentTestPoint } from '../../model/records/plan-types';

// The server keeps what an analysis found as single numbers, each under a key that names its test point and what it is.

type PointAnalysis = Mutable<DevelopmentPointAnalysis>;

/** A test point before any number is known. */
export const emptyPointAnalysis = (point: DevelopmentTestPoint): PointAnalysis =>
  pointAnalysis(point, [], new Map());

/** What a key means here: the first that fits. */
const METRICS: readonly [
  key: RegExp,
  of: 'Velocity' | 'GroupSizeMm',
  statistic: keyof DevelopmentNumericSummary,
][] = [
  [/velocity_(?:mean|average)|mean_velocity/, 'Velocity', 'mean'],
  [/velocity_(?:sd|sample_sd)/, 'Velocity', 'sampleStandardDeviation'],
  [/velocity_(?:es|extreme_spread)/, 'Velocity', 'extremeSpread'],
  [/group_(?:mean|size)/, 'GroupSizeMm', 'mean'],
];

const ID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi;

type View = 'raw' | 'curated';

/** Writes a number on the test point that its key names. */
function applyMetric(
  view: View,
  sent: unknown,
  points: readonly PointAnalysis[],
  { localIds, warnings }: ReplayedCabinet,
): void {
  const metric = record(sent, 'Canonical analysis metric');
  const key = text(metric.key, 'Canonical analysis metric key');
  const pointIds = (key.match(ID) ?? []).map((id) => localIds.of(id.toLowerCase()));
  const point = points.find(({ testPointId }) => pointIds.includes(testPointId));
  if (!point) {
    warnings.push(`Canonical analysis metric ${key} has no Android test-point key and was not coerced.`);
    return;
  }
  const value = numberOrNull(metric.value);
  if (value === null && metric.value !== null) throw new Error(`Canonical metric ${key} must be finite.`);
  const countOf = (noun: 'sample' | 'group' | 'run') =>
    positiveInteger(metric[`${noun}Count`], `Canonical metric ${key} ${noun} count`, true);
  const n = countOf('sample');
  point.groupCount = Math.max(point.groupCount, countOf('group'));
  point.runCount = Math.max(point.runCount, countOf('run'));
  const [, of, statistic] = METRICS.find(([pattern]) => pattern.test(key)) ?? [];
  if (of && statistic) Object.assign(point[`${view}${of}`], { [statistic]: value, n });
  else {
    warnings.push(
      `Canonical analysis metric ${key} remains canonical-only; no Android metric was fabricated.`,
    );
  }
}

/** Writes the numbers of one view on the step's points, and gives the view's candidates. */
export function applyMetrics(
  view: View,
  sent: unknown,
  points: readonly PointAnalysis[],
  cabinet: ReplayedCabinet,
): readonly unknown[] {
  const { metrics, candidates } = record(sent, `Canonical ${view} analysis view`);
  if (!Array.isArray(metrics)) throw new Error('Canonical analysis metrics are malformed.');
  for (const metric of metrics) applyMetric(view, metric, points, cabinet);
  if (!Array.isArray(candidates)) throw new Error('Canonical analysis candidates are malformed.');
  return candidates;
}
