/*
 * Walks one workspace through the repository on a real store, from planned run to accepted load,
 * and checks the two traces this leaves: the queued commands and the snapshot. Records are built
 * by the model's own functions and saved one by one, parents before children, since a child's save
 * needs its parents stored. Both checks come after the last save, so they see the sum of all
 * steps.
 */
import { expect, test } from 'vitest';
import { COLLECTIONS } from '../kinds/kinds';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../model/analysis/decisions';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../model/runs/reload-batches';
import { setDevelopmentRunStatus, updateDevelopmentPointResult } from '../model/runs/runs';
import { analysisWithCandidate } from '../model/testing/analysis-fixture';
import { createRun } from '../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../model/testing/shot-fixture';
import { exclusionOf } from '../model/testing/shot-step';
import { openPlannedStore, queuedCommands } from './testing/open-store';

test('keeps all that leads from a plan to a load, and tells the server in the same order', async () => {
  const store = await openPlannedStore();
  const { database, repository, profile, acknowledgement, plan, branch, revision } = store;
  const planned = createRun({ revision, acknowledgement });
  await repository.saveRun(planned);
  const [batch] = createDevelopmentReloadBatches({ revision, run: planned });
  const loaded = confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded: 5 });
  const [allocation] = createDevelopmentRunBatchAllocations({ run: planned, batches: [loaded] });
  // Saved twice under one id: the first save queues the create command, the second the update. The
  // snapshot then holds only the loaded batch.
  await repository.saveDevelopmentBatch(batch!);
  await repository.saveDevelopmentBatch(loaded);
  await repository.saveBatchAllocation(allocation!);

  const [point] = revision.steps[0]!.testPoints;
  const shots = [typedShot(1, 2700), importedVelocity(2, 2710)];
  const run = updateDevelopmentPointResult(planned, point!.id, { shots }, planned.createdAt);
  // This one save queues four commands: the run's change, its evidence projection and a raw
  // observation for each of the two shots. The test never saves those records itself.
  await repository.saveRun(run);
  const form = createDevelopmentEvidenceEnvelope({ run, kind: 'controlled_form', payload: { wind: 'calm' } });
  await repository.saveEvidence(form);
  const exclusion = exclusionOf(run, 'shot_velocity', shots[0]!.id);
  await repository.saveDisposition(exclusion);

  const analysis = analysisWithCandidate(revision, point!.id);
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  });
  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Winter load' });
  // The order matters: a decision names its analysis as parent, and an accepted load names its
  // decision.
  await repository.saveAnalysis(analysis);
  await repository.saveDecision(decision);
  await repository.saveAcceptedLoad(load);
  // The status picks the command: a changed run that is stopped queues the abandon command, any
  // other the continue command.
  const stopped = setDevelopmentRunStatus(run, 'stopped');
  await repository.saveRun(stopped);

  // The first five come from opening the planned store. Of the three raw observations, two belong
  // to the shots and the last to the form.
  expect(queuedCommands(database)).toEqual([
    'create_rifle_projectile_profile',
    'acknowledge_safety_notice',
    'create_plan',
    'branch_plan',
    'create_plan_revision',
    'create_test_run',
    'create_development_batch',
    'update_development_batch',
    'allocate_batch_to_run',
    'continue_test_run',
    'record_evidence_projection',
    'record_raw_observation',
    'record_raw_observation',
    'record_raw_observation',
    'change_observation_disposition',
    'create_analysis_run',
    'record_decision',
    'accept_load_from_decision',
    'abandon_test_run',
  ]);
  // Every kind starts out empty here, so one that this test doesn't fill, such as templates or
  // audits, must stay empty. The evidence is matched in any order, and extra items wouldn't fail
  // it; the command list above limits their number.
  expect(await repository.loadSnapshot()).toEqual({
    ...Object.fromEntries(COLLECTIONS.map((name) => [name, []])),
    profiles: [profile],
    plans: [plan],
    branches: [branch],
    revisions: [revision],
    safetyAcknowledgements: [acknowledgement],
    runs: [stopped],
    developmentBatches: [loaded],
    batchAllocations: [allocation],
    dispositions: [exclusion],
    analyses: [analysis],
    decisions: [decision],
    acceptedLoads: [load],
    evidence: expect.arrayContaining([
      ...shots.map((shot) =>
        expect.objectContaining({ createdAt: run.updatedAt, payload: expect.objectContaining({ shot }) }),
      ),
      form,
    ]),
    evidenceProjections: [expect.objectContaining({ runId: run.id, events: [expect.any(Object)] })],
  });
});
