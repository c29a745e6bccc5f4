import { type AllUnits, chosenUnit } from '../../../shared/units';
import type { ToldPoint } from '../../model/analysis/told-velocities';
import { effectiveDevelopmentDispositions, latestChoiceOnShot } from '../../model/evidence/dispositions';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentShot, SummaryCapture } from '../../model/records/run-types';
import { numberedPoint, type PointNames } from '../../run-editor/points';
import {
  ANALYSIS_COLUMNS,
  type CaptureRow,
  type Columns,
  effectiveFields,
  LOADED_COLUMNS,
  metricColumns,
  POINT_COLUMNS,
  type RecordedPoint,
  RUN_COLUMNS,
  type ShotRow,
} from './columns';

// The tables of the results workbook: what stands in each row and column.

const VIEWS = ['raw', 'curated'] as const;
type View = (typeof VIEWS)[number];

interface ShotViewRow extends ShotRow {
  view: View;
  /** What the owner chose, whether it leaves something out or takes it back in. */
  choice: ShotRow['excluded'];
}

export function shotRows(
  points: readonly RecordedPoint[],
  dispositions: readonly DevelopmentDisposition[],
): ShotViewRow[] {
  const effective = effectiveDevelopmentDispositions(dispositions);
  return points
    .flatMap(({ shots }) => shots)
    .flatMap((row) => {
      const { run, shot, excluded } = row;
      const choiceOn = (metric: 'velocity' | 'impact') =>
        excluded[metric] ?? latestChoiceOnShot(effective, run.id, shot.id, metric);
      const choice = { velocity: choiceOn('velocity'), impact: choiceOn('impact') };
      return VIEWS.map((view) => ({ ...row, view, choice }));
    });
}

const isLeftOut = ({ view, excluded }: ShotViewRow, metric: 'velocity' | 'impact'): boolean =>
  view === 'curated' && excluded[metric] !== null;

const ofShot =
  (member: keyof DevelopmentShot) =>
  ({ shot }: ShotViewRow) =>
    shot[member];

export const SHOT_COLUMNS: Columns<ShotViewRow> = {
  view: ({ view }) => view,
  ...RUN_COLUMNS,
  step_id: ({ run }) => run.stepId,
  result_id: ({ result }) => result.id,
  ...POINT_COLUMNS,
  shot_id: ofShot('id'),
  shot_number: ofShot('shotNumber'),
  velocity_fps: (row) => (isLeftOut(row, 'velocity') ? null : row.shot.velocityFps),
  impact_x_mm: (row) => (isLeftOut(row, 'impact') ? null : row.shot.impactXmm),
  impact_y_mm: (row) => (isLeftOut(row, 'impact') ? null : row.shot.impactYmm),
  velocity_excluded: (row) => isLeftOut(row, 'velocity'),
  impact_excluded: (row) => isLeftOut(row, 'impact'),
  velocity_disposition_id: ({ choice }) => choice.velocity?.id,
  impact_disposition_id: ({ choice }) => choice.impact?.id,
  source: ofShot('source'),
  source_reference: ofShot('sourceReference'),
  source_observation_id: ofShot('sourceObservationId'),
  velocity_source: ofShot('velocitySource'),
  velocity_source_reference: ofShot('velocitySourceReference'),
  velocity_source_observation_id: ofShot('velocitySourceObservationId'),
  impact_source: ofShot('impactSource'),
  impact_source_reference: ofShot('impactSourceReference'),
  impact_source_observation_id: ofShot('impactSourceObservationId'),
  fired_at: ({ shot }) => ({ time: shot.firedAt }),
  called_error_at_shot: ofShot('calledErrorAtShot'),
  notes: ofShot('notes'),
  ...LOADED_COLUMNS,
};

interface Metric {
  metric: string;
  unit: string;
  formula: string;
  definition: string;
  summary: Readonly<Record<View, (point: ToldPoint) => ToldPoint['rawVelocity']>>;
  limits?: Readonly<Record<View, string>>;
}

/** A text in every table, not a number. */
export const FORMULA_VERSION = '1';

export const METRICS: readonly Metric[] = [
  {
    metric: 'velocity',
    unit: 'fps',
    formula: 'sample_summary',
    definition: 'Mean from retained values; sample SD uses n-1; ES is max-min. Interpret all with n.',
    summary: { raw: ({ rawVelocity }) => rawVelocity, curated: ({ curatedVelocity }) => curatedVelocity },
  },
  {
    metric: 'group_size',
    unit: 'mm',
    formula: 'scalar_group_summary',
    definition: 'Summary of reviewed group scalars. It does not reconstruct impact geometry.',
    summary: {
      raw: ({ rawGroupSizeMm }) => rawGroupSizeMm,
      curated: ({ curatedGroupSizeMm }) => curatedGroupSizeMm,
    },
  },
  {
    metric: 'mean_radius',
    unit: 'mm',
    formula: 'reviewed_scalar_mean_radius',
    definition:
      'Summary of the latest effective reviewed mean-radius scalar per run. It is not derived from impact coordinates or recalculated after shot dispositions in this export.',
    summary: { raw: ({ meanRadiusMm }) => meanRadiusMm, curated: ({ meanRadiusMm }) => meanRadiusMm },
    limits: {
      raw: 'Stored reviewed mean-radius scalar; this export does not derive it from impact coordinates.',
      curated: 'Stored reviewed mean-radius scalars are not recalculated after shot dispositions.',
    },
  },
];

interface MetricRow {
  analysis: DevelopmentAnalysis;
  point: ToldPoint;
  name: string;
  view: View;
  metric: Metric;
  unit: string;
  summary: ToldPoint['rawVelocity'];
}

/** The same measured in the unit that the reader has chosen, if it is another. */
function inChosenUnit(row: MetricRow, units: AllUnits): MetricRow[] {
  const chosen = chosenUnit(row.unit, units);
  if (!chosen) return [];
  const shown = (value: number | null) => value && chosen.show(value);
  const { mean, sampleStandardDeviation, extremeSpread, minimum, maximum } = row.summary;
  const summary = {
    ...row.summary,
    mean: shown(mean),
    sampleStandardDeviation: shown(sampleStandardDeviation),
    extremeSpread: shown(extremeSpread),
    minimum: shown(minimum),
    maximum: shown(maximum),
  };
  return [{ ...row, unit: chosen.name, summary }];
}

export const metricRows = (
  analysis: DevelopmentAnalysis,
  points: readonly ToldPoint[],
  names: PointNames,
  units: AllUnits,
): MetricRow[] =>
  points.flatMap((point) => {
    const { testPointId, label, quantity, value, unit } = point;
    const name = numberedPoint(
      {
        testPointId,
        testPointLabel: label,
        testPointQuantity: quantity,
        testPointValue: value,
        testPointUnit: unit,
      },
      names,
    );
    return VIEWS.flatMap((view) =>
      METRICS.flatMap((metric) => {
        const summary = metric.summary[view](point);
        const row = { analysis, point, name, view, metric, unit: metric.unit, summary };
        return [row, ...inChosenUnit(row, units)];
      }),
    );
  });

function limitations({ point, view, metric, summary }: MetricRow): string {
  const isCurated = view === 'curated' && (point.excludedVelocityCount || point.excludedImpactCount);
  return [
    summary.n !== null && summary.n < 2 && 'Fewer than two observations; sample SD is unavailable.',
    summary.isSpreadAtLeast &&
      'Holds shots that only a chronograph summed up: the extreme spread is at least this.',
    metric.limits?.[view],
    isCurated && 'Curated result depends on reversible disposition records.',
  ]
    .filter(Boolean)
    .join(' ');
}

export const METRIC_COLUMNS: Columns<MetricRow> = {
  view: ({ view }) => view,
  ...ANALYSIS_COLUMNS,
  analysis_fingerprint: ({ analysis }) => analysis.analysisFingerprint,
  test_point_id: ({ point }) => point.testPointId,
  label: ({ name }) => name,
  metric: ({ metric }) => metric.metric,
  mean: ({ summary }) => summary.mean,
  sample_sd: ({ summary }) => summary.sampleStandardDeviation,
  extreme_spread: ({ summary }) => summary.extremeSpread,
  minimum: ({ summary }) => summary.minimum,
  maximum: ({ summary }) => summary.maximum,
  unit: ({ unit }) => unit,
  n: ({ summary }) => summary.n,
  run_count: ({ point }) => point.runCount,
  group_count: ({ point }) => point.groupCount,
  excluded_velocity_n: ({ point }) => point.excludedVelocityCount,
  excluded_impact_n: ({ point }) => point.excludedImpactCount,
  formula_id: ({ metric }) => metric.formula,
  formula_version: () => FORMULA_VERSION,
  limitations,
};

const ofCapture =
  (member: Exclude<keyof SummaryCapture, 'wentWith'>) =>
  ({ capture }: CaptureRow) =>
    capture[member];

export const CAPTURE_COLUMNS: Columns<CaptureRow> = {
  run_id: RUN_COLUMNS.run_id,
  result_id: ({ result }) => result.id,
  ...POINT_COLUMNS,
  capture_id: ofCapture('id'),
  source: ofCapture('source'),
  source_reference: ofCapture('sourceReference'),
  captured_at: ({ capture }) => ({ time: capture.capturedAt }),
  ...metricColumns<CaptureRow>(
    (name) => name,
    ({ capture }, metric) => capture[metric],
  ),
  effective_fields: effectiveFields,
  ...metricColumns<CaptureRow>(
    (name) => `${name}_state`,
    ({ states }, metric) => states[metric],
  ),
  notes: ofCapture('notes'),
};

export const DISPOSITION_COLUMNS: Columns<DevelopmentDisposition> = {
  disposition_id: ({ id }) => id,
  run_id: ({ runId }) => runId,
  target_type: ({ targetType }) => targetType,
  target_id: ({ targetId }) => targetId,
  decision: ({ decision }) => decision,
  reason: ({ reason }) => reason,
  timing: ({ timing }) => timing,
  note: ({ note }) => note,
  created_at: ({ createdAt }) => ({ time: createdAt }),
};
