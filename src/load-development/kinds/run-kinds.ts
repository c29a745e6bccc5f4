import { isRecord } from '../../shared/stored-values';
import { MATERIALIZED_NOTES } from '../model/evidence/hydration';
import { isCountOfShots, isNoteOfRun, saidByRun, withFieldsOfRun } from '../model/evidence/point-fields';
import {
  assertDevelopmentRunEvidenceAppendOnly,
  normalizeDevelopmentRunEvidenceCollections,
} from '../model/evidence/run-collections';
import {
  haveMeasuredApart,
  withAddedObservations,
  withAllObservations,
} from '../model/evidence/run-versions';
import type {
  DevelopmentBatch,
  DevelopmentBatchAllocation,
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  ExecutionKind,
} from '../model/records/run-types';
import { assertKeepsConfirmations, joinedBatch } from '../model/runs/batch-versions';
import { countedByHand } from '../model/runs/shots-among';
import { assertFingerprint } from '../model/values/fingerprint';
import {
  CHANGED,
  CREATED,
  type Find,
  IN_WORKSPACE,
  inAccount,
  inArchive,
  orNone,
  parent,
  REVISION,
  type RecordKind,
  RUN,
} from './kind';
import { isListOf, isNothingOr, isRecordWith, isText } from './needed-members';

const FIRST_RUN_COMMANDS: Record<ExecutionKind, string> = {
  initial: 'create_test_run',
  exact_repeat: 'repeat_test_run',
  additional_sample: 'add_sample_run',
};

/** Those of the run's step, in its frozen revision. */
function testPointsOf(run: DevelopmentRun | undefined, find: Find): ReadonlySet<string> {
  const step = run && find('revisions', run.revisionId)?.steps.find(({ id }) => id === run.stepId);
  if (!step) throw new Error('The run has no step.');
  return new Set(step.testPoints.map(({ id }) => id));
}

const isObservations = isNothingOr(isListOf(isRecord));

export const runs: RecordKind<DevelopmentRun> = {
  table: 'ld_runs',
  label: 'Development run',
  columns: { id: 'id', ...REVISION, step_id: 'stepId', status: 'status', ...CHANGED },
  indexes: { ld_runs_revision_idx: 'revision_id, step_id, updated_at' },
  refersTo: {
    ...IN_WORKSPACE,
    planId: parent('plans'),
    revisionId: parent('revisions', 'planId'),
    branchId: inArchive('branches', 'planId'),
    repeatOfRunId: orNone(inArchive('runs', 'planId')),
  },
  scope: ['revisionId', 'Run revision scope is invalid.'],
  versions: {
    columns: ['status', 'updated_at'],
    fixed: ['rifleProjectileProfileId', 'planId', 'revisionId', 'stepId'],
    moved: 'A run cannot be reassigned to another revision, step, or workspace.',
    assertFollows: assertDevelopmentRunEvidenceAppendOnly,
    // The shots that a run owes to its imported observations come and go with those, and each phone counts anew what follows from shots.
    portable: (run) => ({
      ...run,
      results: run.results.map((result) => ({
        ...result,
        actualShotsFired: countedByHand(result),
        shots: result.shots.filter(({ notes }) => notes !== MATERIALIZED_NOTES),
      })),
    }),
    meeting: {
      ownerChooses: {
        moved: 'A conflicted run cannot move to another plan, revision, step, or workspace.',
        said: saidByRun,
        together: [],
        withFields: withFieldsOfRun,
        isCount: isCountOfShots,
        isNote: isNoteOfRun,
        complete: withAllObservations,
        withAdded: withAddedObservations,
        areApart: haveMeasuredApart,
      },
    },
  },
  proof: null,
  file: null,
  command: {
    entityType: 'run',
    create: ({ executionKind }) => FIRST_RUN_COMMANDS[executionKind] ?? 'create_test_run',
    change: ({ status }) => (status === 'stopped' ? 'abandon_test_run' : 'continue_test_run'),
  },
  pulledAs: 'test_run',
  needs: {
    results: isListOf(
      isRecordWith<DevelopmentPointResult>({
        testPointId: isText,
        shots: isNothingOr(isListOf(isRecordWith<DevelopmentShot>({ source: isText }))),
        captures: isObservations,
        functionObservations: isObservations,
      }),
    ),
    status: isText,
    executionKind: isText,
    intendedSampleCountsByTestPoint: isRecord,
  },
  repair: normalizeDevelopmentRunEvidenceCollections,
  fits(run, find) {
    const points = testPointsOf(run, find);
    return run.results.every(({ testPointId }) => points.has(testPointId));
  },
};

export const developmentBatches: RecordKind<DevelopmentBatch> = {
  table: 'ld_development_batches',
  label: 'Development batch',
  columns: { id: 'id', ...RUN, test_point_id: 'testPointId', status: 'status', ...CHANGED },
  indexes: { ld_batches_run_idx: 'run_id, test_point_id, updated_at' },
  refersTo: { runId: parent('runs', 'revisionId'), revisionId: inAccount('revisions', 'planId') },
  scope: ['runId', 'Development batch run scope is invalid.'],
  versions: {
    columns: ['status', 'updated_at'],
    fixed: ['runId', 'testPointId', 'revisionId'],
    moved: 'A development batch cannot be reassigned.',
    assertFollows: assertKeepsConfirmations,
    portable: null,
    meeting: { join: joinedBatch },
  },
  seal: 'fingerprint',
  proof: (batch) => assertFingerprint(batch, 'Development batch'),
  file: null,
  isAlwaysSent: true,
  command: {
    entityType: 'development_batch',
    create: 'create_development_batch',
    change: 'update_development_batch',
  },
  pulledAs: 'development_batch',
  fits: ({ runId, testPointId }, find) => testPointsOf(find('runs', runId), find).has(testPointId),
};

export const batchAllocations: RecordKind<DevelopmentBatchAllocation> = {
  table: 'ld_batch_allocations',
  label: 'Development batch allocation',
  columns: { id: 'id', ...RUN, batch_id: 'batchId', test_point_id: 'testPointId', ...CREATED },
  indexes: { ld_batch_allocations_run_idx: 'run_id, test_point_id, created_at' },
  refersTo: {
    runId: parent('runs', 'revisionId', 'planId'),
    batchId: parent('developmentBatches', 'runId', 'testPointId'),
  },
  scope: ['batchId', 'Development batch allocation scope is invalid.'],
  versions: null,
  seal: 'fingerprint',
  proof: (allocation) => assertFingerprint(allocation, 'Development batch allocation'),
  file: null,
  command: { entityType: 'batch_allocation', create: 'allocate_batch_to_run', change: null },
  pulledAs: 'run_batch_allocation',
};
