import type { DevelopmentStepKind } from '../records/plan-types';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentRunStatus,
  GroupMeasurements,
} from '../records/run-types';
import { standingCaptures } from './captures';
import { isMeasured } from './numeric-summary';

export type EvidenceMetric = 'velocity' | 'impact' | 'function' | 'centroid' | 'group';

/** What a run must hold to count for a step; every other kind of step looks at groups. */
const METRICS: Partial<Record<DevelopmentStepKind, EvidenceMetric>> = {
  velocity_ladder: 'velocity',
  temperature: 'velocity',
  audette_ladder: 'impact',
  magazine_function: 'function',
  ocw: 'centroid',
};

export function evidenceMetricOf(kind: DevelopmentStepKind): EvidenceMetric {
  return METRICS[kind] ?? 'group';
}

/** Also with what the owner excluded: the run was shot all the same. */
export function runsWithEvidence(
  runs: readonly DevelopmentRun[],
  metric: EvidenceMetric,
): readonly DevelopmentRun[] {
  return runs.filter(({ results }) => results.some((result) => hasMetricEvidence(result, metric)));
}

const ALL_METRICS: readonly EvidenceMetric[] = ['velocity', 'impact', 'function', 'centroid', 'group'];

/** Whether anything came of a test point: a group that was typed without its shots counts, too. */
export const holdsResult = (result: DevelopmentPointResult): boolean =>
  result.actualShotsFired > 0 ||
  result.shots.length > 0 ||
  isMeasured(result.meanRadiusMm) ||
  ALL_METRICS.some((metric) => hasMetricEvidence(result, metric));

export const holdsResults = ({ results }: DevelopmentRun): boolean => results.some(holdsResult);

/** Whoever writes results down seldom says besides that the run was shot. */
export const stateOf = (run: DevelopmentRun): DevelopmentRunStatus | 'shot' =>
  ['planned', 'loaded', 'at_range'].includes(run.status) && holdsResults(run) ? 'shot' : run.status;

export function hasMetricEvidence(result: DevelopmentPointResult, metric: EvidenceMetric): boolean {
  const { shots, captures, functionObservations } = result;
  const isHeld = (member: keyof GroupMeasurements) =>
    isMeasured(result[member]) ||
    standingCaptures(captures, result).some((capture) => isMeasured(capture[member]));
  switch (metric) {
    case 'velocity':
      return shots.some(({ velocityFps }) => isMeasured(velocityFps)) || isHeld('summaryAverageVelocityFps');
    case 'impact':
      return shots.some(({ impactYmm }) => isMeasured(impactYmm));
    case 'function':
      return functionObservations.length > 0;
    case 'centroid':
      return isHeld('centroidXmm') && isHeld('centroidYmm');
    case 'group':
      return isHeld('groupSizeMm') || isHeld('groupSizeMoa');
  }
}
