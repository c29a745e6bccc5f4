import { runWithout, takenBackShots } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentStep, DevelopmentStepKind } from '../records/plan-types';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentRunStatus,
  GroupMeasurements,
} from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { asLoaded } from '../runs/reload-batches';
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

type Log = readonly DevelopmentDisposition[];
type Known = Pick<LoadDevelopmentSnapshot, 'dispositions' | 'developmentBatches'>;

/** Whether anything came of a test point: a group that was typed without its shots counts, too. */
export const holdsResult = (result: DevelopmentPointResult): boolean =>
  result.actualShotsFired > 0 ||
  result.shots.length > 0 ||
  isMeasured(result.meanRadiusMm) ||
  ALL_METRICS.some((metric) => hasMetricEvidence(result, metric));

/** What was taken back out of a run never came of it, though it stays there. */
export const holdsResults = (run: DevelopmentRun, log: Log): boolean =>
  runWithout(run, takenBackShots(log)).results.some(holdsResult);

/** The runs of which anything came: one that is still to be shot says nothing, and stops no others. */
export const runsShot = <Run extends DevelopmentRun>(runs: readonly Run[], log: Log): Run[] =>
  runs.filter((run) => holdsResults(run, log));

/** Whether each test point has what its step looks at, of every shot that was planned. */
export const holdsAllResults = (run: DevelopmentRun, kind: DevelopmentStepKind): boolean =>
  run.results.every((result) => {
    const planned = run.intendedSampleCountsByTestPoint[result.testPointId] ?? 1;
    if (planned === 0) return true;
    const metric = evidenceMetricOf(kind);
    const { actualShotsFired, shots, functionObservations } = result;
    if (metric === 'function') return functionObservations.length >= planned;
    const holes = shots.filter((shot) => isMeasured(shot.impactYmm)).length;
    if (metric === 'impact' && holes > 0 && holes < planned) return false;
    // A group may be typed without its shots.
    const isUncounted = actualShotsFired === 0 && shots.length === 0;
    return hasMetricEvidence(result, metric) && (isUncounted || actualShotsFired >= planned);
  });

/** Whoever writes results down seldom says besides that the run was shot, or that those were all. */
export function stateOf(
  run: DevelopmentRun,
  step: Pick<DevelopmentStep, 'kind'> | null | undefined,
  { dispositions: log, developmentBatches }: Known,
): DevelopmentRunStatus | 'shot' {
  if (!['planned', 'loaded', 'at_range'].includes(run.status) || !holdsResults(run, log)) return run.status;
  const shot = asLoaded(runWithout(run, takenBackShots(log)), developmentBatches);
  return step && holdsAllResults(shot, step.kind) ? 'complete' : 'shot';
}

/** Whether nothing more is to come: a run that was stopped keeps what it has. */
export const isOver = (run: DevelopmentRun, step: Parameters<typeof stateOf>[1], known: Known): boolean =>
  stateOf(run, step, known) === 'complete' ||
  (run.status === 'stopped' && holdsResults(run, known.dispositions));

/** It was begun by mistake, or nobody has fired its rounds: nothing waits for it. */
export const isGivenUp = (run: DevelopmentRun, log: Log): boolean =>
  run.status === 'stopped' && !holdsResults(run, log);

export function hasMetricEvidence(result: DevelopmentPointResult, metric: EvidenceMetric): boolean {
  const { shots, captures, functionObservations } = result;
  const isHeld = (member: keyof GroupMeasurements) =>
    isMeasured(result[member]) ||
    standingCaptures(captures, result).some((capture) => isMeasured(capture[member]));
  switch (metric) {
    case 'velocity':
      return shots.some(({ velocityFps }) => isMeasured(velocityFps)) || isHeld('summaryAverageVelocityFps');
    case 'impact':
      return shots.some(({ impactYmm }) => isMeasured(impactYmm)) || isHeld('centroidYmm');
    case 'function':
      return functionObservations.length > 0;
    case 'centroid':
      return isHeld('centroidXmm') && isHeld('centroidYmm');
    case 'group':
      return isHeld('groupSizeMm') || isHeld('groupSizeMoa');
  }
}
