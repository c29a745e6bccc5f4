/*
 * Puts the findings of an analysis into the shape that is sent. Each test point is crossed with a
 * fixed table of metrics for one view, raw or curated, and candidates are reworded one by one.
 * Both take the function that resolves point ids from the caller, so nothing here looks up a
 * record.
 */
import type {
  DevelopmentCandidate,
  DevelopmentPointAnalysis,
  EvidenceLevel,
} from '../../model/records/outcome-types';
import type { ServerReference } from '../evidence/references';

// What an analysis found, in the server's words.

/** Names a test point as the server knows it. */
type PointId = (testPointId: string) => string;

interface MetricRule {
  name: string;
  of: 'Velocity' | 'GroupSizeMm';
  statistic: 'mean' | 'sampleStandardDeviation';
  unit: string;
  formulaId: string;
}

/**
 * Three rules give nine metrics for a point: three raw, and three curated that are sent in two
 * places.
 */
const METRICS: readonly MetricRule[] = [
  { name: 'velocity_mean', of: 'Velocity', statistic: 'mean', unit: 'fps', formulaId: 'arithmetic_mean' },
  {
    name: 'velocity_sd',
    of: 'Velocity',
    statistic: 'sampleStandardDeviation',
    unit: 'fps',
    formulaId: 'sample_sd_n_minus_1',
  },
  { name: 'group_mean', of: 'GroupSizeMm', statistic: 'mean', unit: 'mm', formulaId: 'arithmetic_mean' },
];

/**
 * The cut is made at the end of a key, so the metric name would be lost first.
 */
const LONGEST_KEY = 120;
/**
 * Two samples still get the warning, three no longer do.
 */
const FEW = 3;

export interface MetricContext {
  pointId: PointId;
  runCount: number;
  /** What the numbers of a test point rest on. */
  provenanceOf(testPointId: string): readonly ServerReference[];
}

/** With everything that was measured, or without what the owner left out. */
export const metricsOf = (
  view: 'raw' | 'curated',
  points: readonly DevelopmentPointAnalysis[],
  { pointId, runCount, provenanceOf }: MetricContext,
) =>
  points.flatMap((point) =>
    METRICS.map(({ name, of, statistic, unit, formulaId }) => {
      // The name is put together from view and rule: 'raw' and 'GroupSizeMm' read rawGroupSizeMm.
      // A rule's `of` must therefore match the point's fields.
      const summary = point[`${view}${of}`];
      return {
        key: `${view}.${pointId(point.testPointId)}.${name}`.slice(0, LONGEST_KEY),
        value: summary[statistic],
        unit,
        sampleCount: summary.n,
        groupCount: of === 'GroupSizeMm' ? summary.n : 0,
        runCount,
        formulaId,
        formulaVersion: '1',
        provenance: provenanceOf(point.testPointId),
        limitations: summary.n < FEW ? ['Limited sample; treat this metric as exploratory.'] : [],
      };
    }),
  );

/** The raw ones, and the curated ones twice. */
export const METRICS_OF_POINT = 3 * METRICS.length;

/**
 * Partial on purpose: a level without an entry is told as 'exploratory_pattern'.
 */
const EVIDENCE_LANGUAGE: Partial<Record<EvidenceLevel, string>> = {
  confirmed_selected_runs: 'independent_confirmation',
  repeated_pattern: 'repeated_pattern',
  inconclusive: 'inconclusive',
};

export const candidateOf = (
  { id, kind, testPointIds, centreTestPointId, finding, evidenceLevel }: DevelopmentCandidate,
  pointId: PointId,
) => ({
  id,
  module: kind,
  ruleVersion: 'android-deterministic-v1',
  pointIds: testPointIds.map(pointId),
  midpointPointId: centreTestPointId && pointId(centreTestPointId),
  evidenceLanguage: EVIDENCE_LANGUAGE[evidenceLevel] ?? 'exploratory_pattern',
  satisfiedPredicates: [finding],
  failedPredicates: [],
  warnings: ['Candidate requires user review and independent confirmation.'],
});
