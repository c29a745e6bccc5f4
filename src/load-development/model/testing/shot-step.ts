import { createDevelopmentDisposition } from '../evidence/dispositions';
import type { DispositionTarget } from '../records/evidence-types';
import type { DevelopmentAnalysisRule, DevelopmentStep } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun, FunctionObservation } from '../records/run-types';
import { createReadyPlan, createRun, ladder } from './plan-fixture';
import { importedImpact, typedShot } from './shot-fixture';

/** What a run brought home from each test point, in their order. */
export type ShotPoints = readonly Partial<DevelopmentPointResult>[];

/** A ready plan whose only step was shot at 100 m, once for each entry: first the initial run, then its exact repeats. */
export function shootStep(step: DevelopmentStep, executions: readonly ShotPoints[]) {
  const plan = createReadyPlan([step]);
  const runs: DevelopmentRun[] = [];
  for (const points of executions) {
    const planned = createRun(plan, { existingRuns: runs, repeatOfRunId: runs[0]?.id });
    const results = planned.results.map((result, i) => ({ ...result, ...points[i] }));
    runs.push({ ...planned, status: 'complete', distanceM: 100, results });
  }
  return { ...plan, stepId: step.id, runs };
}

/** The step with a rule of its own; what it leaves out stays as in the manual one. */
export const judgedBy = (step: DevelopmentStep, rule: Partial<DevelopmentAnalysisRule>): DevelopmentStep => ({
  ...step,
  analysisRule: { ...step.analysisRule, ...rule },
});

export const velocities = (...fps: number[]) => ({
  shots: fps.map((velocityFps, i) => typedShot(i + 1, velocityFps)),
});

/** Three charges, each faster by 10 fps than the one before it; one run for each velocity of the first one. */
export function shootVelocityLadder(...firstFps: number[]) {
  const step = judgedBy(ladder(['41', '41.5', '42'], { kind: 'velocity_ladder' }), {
    strategy: 'velocity_adjacent_window',
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
    minimumVelocitySamplesPerPoint: 2,
    maximumVelocitySpreadFps: 100,
    maximumWithinPointSdFps: 50,
  });
  const shootAll = (fps: number) => [0, 10, 20].map((more) => velocities(fps + more, fps + more + 2));
  return shootStep(step, firstFps.map(shootAll));
}

export const holes = (...heightsMm: number[]) => ({
  shots: heightsMm.map((heightMm, i) => importedImpact(i + 1, 0, heightMm)),
});

export const group = (groupSizeMm: number) => ({ groupSizeMm });

export const centre = (centroidXmm: number, centroidYmm: number) => ({ centroidXmm, centroidYmm });

export const cycles = (passes: number, failures: number) => ({
  functionObservations: Array.from({ length: passes + failures }, (_, i) => cycle(i, i < passes)),
});

function cycle(position: number, passed: boolean): FunctionObservation {
  return {
    id: `cycle-${position}`,
    capturedAt: '2026-08-20T12:00:00.000Z',
    mode: 'magazine',
    magazineId: null,
    feed: passed ? 'pass' : 'fail',
    chamber: 'pass',
    boltClosure: 'pass',
    extraction: 'pass',
    ejection: 'pass',
    passed,
    failureCode: null,
    notes: '',
  };
}

/** Leaves a whole run out of the analysis, or one thing of it. */
export const exclusionOf = (run: DevelopmentRun, targetType: DispositionTarget = 'run', targetId = run.id) =>
  createDevelopmentDisposition({
    run,
    targetType,
    targetId,
    decision: 'exclude',
    reason: 'other',
    timing: 'after_review',
  });
