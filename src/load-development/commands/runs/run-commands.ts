/*
 * Writes a run as a command for the server and reads such a command back into a `DevelopmentRun`.
 * The three execution kinds share one payload builder and one replay; their commands differ in
 * type, and the `relation` in the payload carries the kind. The replay finds the plan, revision
 * and definition first, then the points, then the counts, and stores the run only after every
 * check has passed. The stored run still lacks its group, number and label, which `groupRuns`
 * fills in later.
 */
import { membersOf, textOf } from '../../../shared/stored-values';
import type { DevelopmentRun, DevelopmentRunStatus, ExecutionKind } from '../../model/records/run-types';
import { NOTHING_NOTED } from '../../model/runs/runs';
import { positiveInteger, uuid, uuidOrNull } from '../field-checks';
import { type PlannedStep, serverIds } from '../plans/planned-step';
import { restoredResult } from '../point-results';
import {
  findDefinition,
  findPlan,
  findRevision,
  placeOf,
  type ReplayedCabinet,
  type ReplayedDefinition,
} from '../replayed-cabinet';
import type { Replay, ServerCommand } from '../server-command';
import { firstTime, utcTime } from '../times';

export interface PlannedRun extends PlannedStep {
  run: DevelopmentRun;
}

/**
 * Two statuses are sent as 'planned', so a loaded run comes back as planned. The order of the keys
 * decides this, because `runStatusOf` takes the first match: with `loaded` above `planned`,
 * planned runs would come back as loaded.
 */
const SERVER_STATUSES: Record<DevelopmentRunStatus, string> = {
  planned: 'planned',
  loaded: 'planned',
  at_range: 'started',
  partial: 'partial',
  complete: 'complete',
  stopped: 'not_shot_abandoned',
};

/**
 * Only a run in one of these statuses is sent with an `endedAt`.
 */
const ENDED: readonly DevelopmentRunStatus[] = ['partial', 'complete', 'stopped'];

const STATUSES = Object.keys(SERVER_STATUSES) as readonly DevelopmentRunStatus[];

/** What the phone doesn't know of counts as planned. */
const runStatusOf = (sent: unknown): DevelopmentRunStatus =>
  sent === 'voided' ? 'stopped' : (STATUSES.find((status) => SERVER_STATUSES[status] === sent) ?? 'planned');

/** The planned test points in the order in which they are to be shot, each under the server's id. */
function plannedPoints(order: unknown, { step }: ReplayedDefinition, { localIds }: ReplayedCabinet) {
  if (!Array.isArray(order)) throw new Error('Canonical run point order is malformed.');
  // The step's points are keyed by the phone's ids, so each id that was sent goes through
  // `localIds` before the lookup.
  const points = new Map(step.testPoints.map((point) => [point.id, point]));
  return order.map((sent) => {
    const serverId = uuid(sent, 'Canonical run point ID');
    const point = points.get(localIds.of(serverId));
    if (point) return { serverId, point };
    throw new Error('Canonical run references a point outside its frozen test definition.');
  });
}

type PlannedPoints = ReturnType<typeof plannedPoints>;

/**
 * The protocol's counts are keyed by server id, the result by the phone's point id. Initial runs
 * and exact repeats take the planned count of each point, or `sampleCount` where none is planned.
 */
function intendedCounts(
  relation: ExecutionKind,
  sampleCount: number,
  points: PlannedPoints,
  { protocol }: ReplayedDefinition,
): Record<string, number> {
  const planned = membersOf(protocol.intendedCountsByPoint);
  // Only phones plan each point by itself. They tell the count of the whole run, and shoot as many more at each point.
  const isTotal = points.every(({ serverId }) => planned[serverId]) && sampleCount % points.length === 0;
  // With three points that all have planned counts, a sample of 36 means 12 at each. A sample of
  // 37 can't be shared out evenly, so it is taken as 37 at each point, as it is when a point has
  // no planned count. Without points the remainder is NaN, so nothing is divided by zero.
  const further = isTotal ? sampleCount / points.length : sampleCount;
  const counts = points.map(({ serverId, point }) => {
    const count = relation === 'additional_sample' ? further : (planned[serverId] ?? sampleCount);
    // A planned count of 0 doesn't fall back to `sampleCount`, since `??` passes over null and
    // undefined only. It gets here and is refused.
    return [point.id, positiveInteger(count, 'Canonical intended point count')];
  });
  return Object.fromEntries(counts);
}

const replay: Replay = (payload, cabinet, occurredAt) => {
  const plan = findPlan(cabinet, payload.planId);
  const revision = findRevision(cabinet, payload.planRevisionId);
  const definition = findDefinition(cabinet, payload.testDefinitionVersionId);
  // The revisions are compared as objects, not by id: the definition has to hold the very revision
  // that the cabinet holds.
  const isInScope =
    definition.revision === revision &&
    revision.planId === plan.id &&
    uuid(payload.rifleProjectileProfileId, 'Canonical run profile') ===
      cabinet.scope.rifleProjectileProfileId &&
    uuid(payload.branchId, 'Canonical run branch') === revision.branchId;
  if (!isInScope) {
    throw new Error('Canonical run crossed its plan, branch, revision, definition, or profile scope.');
  }
  const points = plannedPoints(payload.plannedPointOrder, definition, cabinet);
  const id = uuid(payload.id, 'Canonical run ID');
  const executionKind = textOf(payload.relation) as ExecutionKind;
  // The cast above checks nothing, so the text is compared with the table's own keys; `hasOwn`
  // keeps out inherited names such as 'toString'. The table is declared further down, but it is
  // filled before a replay can run.
  if (!Object.hasOwn(RUN_COMMANDS, executionKind)) throw new Error('Canonical run relation is invalid.');
  const sampleCount = positiveInteger(payload.intendedSampleCount, 'Canonical intended sample count');
  const counts = intendedCounts(executionKind, sampleCount, points, definition);
  const createdAt = firstTime(textOf(payload.createdAt), occurredAt);
  const shotAt = utcTime(textOf(payload.startedAt));
  // `updatedAt` is the end of the run, or else its start, or else its creation. A run already held
  // under this id is replaced.
  cabinet.runs.set(id, {
    ...placeOf(cabinet),
    id,
    planId: plan.id,
    branchId: revision.branchId,
    revisionId: revision.id,
    stepId: definition.step.id,
    rifleConfigurationEpochId: uuid(payload.rifleConfigurationEpochId, 'Canonical run configuration epoch'),
    repeatOfRunId: uuidOrNull(payload.sourceRunId, 'Canonical source run ID'),
    executionKind,
    // What depends on other runs follows once all are read: see `groupRuns`.
    testConfigurationFingerprint: '',
    sampleGroupId: '',
    repeatNumber: 1,
    label: '',
    intendedSampleCountsByTestPoint: counts,
    intendedTotalShots: Object.values(counts).reduce((total, count) => total + count, 0),
    status: runStatusOf(payload.status),
    loadedAt: null,
    shotAt,
    ...NOTHING_NOTED,
    results: points.map(({ point }) => restoredResult(id, point)),
    createdAt,
    updatedAt: utcTime(textOf(payload.endedAt)) ?? shotAt ?? createdAt,
  });
};

const runCommand = (type: string): ServerCommand<PlannedRun> => ({
  type,
  key: ({ run }) => run.id,
  occurredAt: ({ run }) => run.createdAt,
  payload(source, place) {
    const { run } = source;
    const ids = serverIds(source, place);
    // The count sent is the total over all points, which `intendedCounts` divides again for an
    // additional sample. The point order is that of `results`, which the replay builds in the
    // order sent, so it survives the way there and back. `startedAt` falls back to the time of
    // loading when the time of shooting can't be read.
    return {
      id: run.id,
      planId: run.planId,
      planRevisionId: run.revisionId,
      branchId: run.branchId,
      testDefinitionVersionId: ids.definition(),
      rifleProjectileProfileId: place.receipt.scope.rifleProjectileProfileId,
      rifleConfigurationEpochId: run.rifleConfigurationEpochId,
      relation: run.executionKind,
      sourceRunId: run.repeatOfRunId,
      intendedSampleCount: run.intendedTotalShots,
      plannedPointOrder: run.results.map(({ testPointId }) => ids.point(testPointId)),
      status: SERVER_STATUSES[run.status],
      startedAt: utcTime(run.shotAt) ?? utcTime(run.loadedAt),
      endedAt: ENDED.includes(run.status) ? firstTime(run.updatedAt) : null,
      createdAt: firstTime(run.createdAt),
    };
  },
  // The last three only where the run was planned elsewhere, in words of its own, and is shot with this phone.
  mayDiffer: ['status', 'startedAt', 'endedAt', 'sourceRunId', 'intendedSampleCount', 'createdAt'],
  replay,
});

/**
 * The keys are also the relations that the replay accepts, so a new execution kind needs an entry
 * here to be read back.
 */
export const RUN_COMMANDS: Record<ExecutionKind, ServerCommand<PlannedRun>> = {
  initial: runCommand('create_test_run'),
  exact_repeat: runCommand('repeat_test_run'),
  additional_sample: runCommand('add_sample_run'),
};
