/*
 * Turns saved records into commands for the server, with one generator for each kind of record. A
 * generator looks up what the command needs besides the record, such as the frozen step or the
 * analysis, finds the place by the rifle profile, and passes both to `writeCommand`. Where a run,
 * batch or decision lacks what it refers to, it throws, so that no incomplete command is written.
 */
import type { DevelopmentStep } from '../../model/records/plan-types';
import { changeObservationDisposition, dispositionEvent } from '../evidence/disposition-commands';
import { tellMeasurements } from '../evidence/tell-measurements';
import { acceptLoadFromDecision } from '../outcomes/accepted-load-commands';
import { basisOf } from '../outcomes/analysis-basis';
import { createAnalysisRun } from '../outcomes/analysis-commands';
import { recordDecision } from '../outcomes/decision-commands';
import { writeCommand } from '../server-command';
import { type CommandWorld, type Telling, telling } from '../telling';
import { allocateBatchToRun, createDevelopmentBatch, updateDevelopmentBatch } from './batch-commands';
import { RUN_COMMANDS } from './run-commands';

/** The step of a record, in the frozen revision that it belongs to. */
function plannedStep(
  { revisionId }: { revisionId: string },
  isIts: (step: DevelopmentStep) => boolean,
  { find }: CommandWorld,
) {
  const revision = find('revisions', revisionId);
  const step = revision?.steps.find(isIts);
  // The result is falsy when either the revision or the step is missing, so one test by the caller
  // covers both.
  return revision && step && { revision, step };
}

const runs = telling<'runs'>(function* (run, world) {
  // What the server has heard of isn't planned again.
  if (!world.heardRun(run.id)) {
    const planned = plannedStep(run, ({ id }) => id === run.stepId, world);
    if (!planned) throw new Error('Every canonical run needs its frozen test-definition version.');
    const place = world.placeOf(run.rifleProjectileProfileId);
    yield writeCommand(RUN_COMMANDS[run.executionKind], { run, ...planned }, place);
  }
  // This stands outside the condition because a run that the server knows already can still have
  // measurements to tell of.
  yield* tellMeasurements(run, world);
});

const developmentBatches = telling<'developmentBatches'>(function* (batch, world) {
  const { runId, testDefinitionVersionId: testId, testPointId, revisionId } = batch;
  const planned = plannedStep(batch, (step) => step.testDefinitionVersionId === testId, world);
  const point = planned?.step.testPoints.find(({ id }) => id === testPointId);
  // Without a `runId` the run isn't checked. With one, a run that can't be found yields undefined,
  // which differs from `revisionId`, so it is refused just like a run of another revision.
  if (!planned || !point || (runId && world.find('runs', runId)?.revisionId !== revisionId)) {
    throw new Error('Canonical development batch crossed its frozen test definition, point, or run scope.');
  }
  const place = world.placeOf(batch.rifleProjectileProfileId);
  const source = { batch, point, ...planned };
  yield writeCommand(createDevelopmentBatch, source, place);
  const { actualRoundsLoaded, status, notes, loadedAt } = batch;
  // The creation tells only the plan of a batch, so anything noted since needs a second command,
  // after the first. The rounds are compared with null because 0 loaded rounds are news too: a
  // test for falsy values would drop them.
  const isUntouched = actualRoundsLoaded === null && status === 'planned' && !notes && !loadedAt;
  if (!isUntouched) yield writeCommand(updateDevelopmentBatch, source, place);
});

const batchAllocations = telling<'batchAllocations'>(function* (allocation, { placeOf }) {
  yield writeCommand(allocateBatchToRun, allocation, placeOf(allocation.rifleProjectileProfileId));
});

const dispositions = telling<'dispositions'>(function* (disposition, world) {
  const event = dispositionEvent(disposition, world);
  // A disposition that yields no event is passed over without an error.
  if (!event) return;
  const { planId, rifleProjectileProfileId } = disposition;
  const told = { planId, occurredAt: event.occurredAt, item: event };
  yield writeCommand(changeObservationDisposition, told, world.placeOf(rifleProjectileProfileId));
});

/**
 * Unlike its neighbours this isn't wrapped in `telling`: `yield*` passes on whatever `basisOf`
 * yields and takes the basis from its return value, and the command leaves in the returned array.
 */
const analyses: Telling<'analyses'> = function* tell(analysis, world) {
  const place = world.placeOf(analysis.rifleProjectileProfileId);
  return [writeCommand(createAnalysisRun, { analysis, basis: yield* basisOf(analysis, world) }, place)];
};

const decisions = telling<'decisions'>(function* (decision, world) {
  // The command is written from the decision and its analysis together, so a decision can't be
  // told without the analysis.
  const analysis = world.find('analyses', decision.analysisRunId);
  if (!analysis) throw new Error('Every canonical decision needs the analysis that it was made on.');
  yield writeCommand(
    recordDecision,
    { decision, analysis },
    world.placeOf(decision.rifleProjectileProfileId),
  );
});

const acceptedLoads = telling<'acceptedLoads'>(function* (load, { placeOf }) {
  yield writeCommand(acceptLoadFromDecision, load, placeOf(load.rifleProjectileProfileId));
});

export const RUN_TELLINGS = {
  runs,
  developmentBatches,
  batchAllocations,
  dispositions,
  analyses,
  decisions,
  acceptedLoads,
};
