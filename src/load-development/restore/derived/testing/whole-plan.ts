/*
 * Builds one connected set of records with the app's own model functions, for tests that need a
 * full history. Each step feeds the next: the revised plan gives the run, the run its batch and
 * analysis, the analysis its decision, and all of them the accepted load. The ids therefore agree
 * throughout, and the order of the calls can't be changed.
 */
import { knownProfile, receipt, serverId } from '../../../commands/testing/history';
import { resolveAcceptedLoad } from '../../../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../../model/analysis/run-analysis';
import { reviseDevelopmentPlan } from '../../../model/plans/plans';
import { createDevelopmentSafetyAcknowledgement } from '../../../model/plans/safety-notice';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../../../model/runs/reload-batches';
import { analysisWithCandidate } from '../../../model/testing/analysis-fixture';
import { createRun } from '../../../model/testing/plan-fixture';
import { typedShot } from '../../../model/testing/shot-fixture';
import { exclusionOf } from '../../../model/testing/shot-step';
import { createReadyBundle } from '../../../store/testing/ready-plan';

const START = Date.parse('2026-05-01T07:00:00.000Z');

/**
 * From a plan to its accepted load. The plan was revised before it was loaded, so the server calls its steps and points
 * otherwise than the phone does.
 */
export function wholePlan() {
  const profile = knownProfile;
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const first = createReadyBundle(profile, acknowledgement, { now: START });
  // The patch is empty, yet it gives a second revision, dated one minute after the first. The run,
  // batch, analysis and load below all hang on this second one.
  const { plan, revision } = reviseDevelopmentPlan(
    { plan: first.plan, current: first.revision, patch: {}, changeReason: 'Ready to load' },
    { now: START + 60_000 },
  );
  const { rifleConfigurationEpochId } = receipt;
  const planned = createRun({ revision, acknowledgement }, { rifleConfigurationEpochId });
  const [result, ...others] = planned.results;
  // The third shot is 85 fps above the second and is the one excluded below. Impacts run (0, 10),
  // (1, 9), (2, 8), so no two shots share a place.
  const shots = [2700, 2705, 2790].map((fps, i) => ({
    ...typedShot(i + 1, fps),
    impactXmm: i,
    impactYmm: 10 - i,
    impactSource: 'manual' as const,
  }));
  const run = { ...planned, results: [{ ...result!, shots, actualShotsFired: 3 }, ...others] };
  const [batch] = createDevelopmentReloadBatches({ revision, run });
  // Four rounds loaded against three shots fired: a mix-up of the two counts shows in a
  // comparison.
  const loaded = confirmDevelopmentReloadBatch({
    batch: batch!,
    actualRoundsLoaded: 4,
    notes: 'One neck split',
  });
  const dispositions = [exclusionOf(run, 'shot_all', shots[2]!.id)];
  // The candidate comes from a fixture with a fixed id and replaces whatever the real analysis
  // found. Without it and the status set below, the decision would depend on what three shots
  // happen to yield.
  const { candidates } = analysisWithCandidate(revision, result!.testPointId, { id: serverId('candidate') });
  const analysis = {
    ...runDevelopmentAnalysis({ revision, stepId: run.stepId, runs: [run], dispositions }),
    candidates,
    status: 'candidate_found' as const,
  };
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: candidates[0]!.id,
    decision: 'selected_for_confirmation',
    note: 'Calm day',
  });
  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Winter load' });
  // Both revisions go in, but just the revised plan and the one branch that the first bundle made.
  const records: Partial<LoadDevelopmentSnapshot> = {
    plans: [plan],
    branches: [first.branch],
    revisions: [first.revision, revision],
    runs: [run],
    developmentBatches: [loaded],
    batchAllocations: createDevelopmentRunBatchAllocations({ run, batches: [loaded] }),
    dispositions,
    analyses: [analysis],
    decisions: [decision],
    acceptedLoads: [load],
  };
  return { run, analysis, decision, load, records };
}
