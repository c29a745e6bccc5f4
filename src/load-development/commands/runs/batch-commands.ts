/*
 * Turns reload batches and their allocations to runs into commands for the server, and reads such
 * commands back into the cabinet's server maps. A batch is first told as planned, then once for
 * each saved state, and an allocation ties it to a run. Replay depends on that order: updates and
 * allocations throw unless the batch was created before them. Records stay in the server's form
 * there, with its ids for tests, points and factors.
 */
import type { DevelopmentTestPoint } from '../../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentBatchAllocation } from '../../model/records/run-types';
import { fingerprinted } from '../../model/values/fingerprint';
import { iso, positiveInteger, uuid } from '../field-checks';
import { type PlannedStep, revisionOf, serverIds } from '../plans/planned-step';
import { factorValue } from '../quantities';
import { findPlan } from '../replayed-cabinet';
import type { CommandPlace, ServerCommand } from '../server-command';
import { firstTime, utcTime } from '../times';

export interface PlannedBatch extends PlannedStep {
  batch: DevelopmentBatch;
  point: DevelopmentTestPoint;
}

/**
 * Creation and update both take the factor's key from here, so they name the same factor even
 * where a later revision gives it another id than the phone has.
 */
const factorValuesOf = (source: PlannedBatch, place: CommandPlace) => ({
  [serverIds(source, place).factor()]: factorValue(source.point),
});

export const createDevelopmentBatch: ServerCommand<PlannedBatch> = {
  type: 'create_development_batch',
  key: ({ batch }) => batch.id,
  occurredAt: ({ batch }) => batch.createdAt,
  payload(source, place) {
    const { batch, point } = source;
    const ids = serverIds(source, place);
    // Says nothing of the batch's present state: rounds loaded, status and notes are fixed at
    // their planned values. A batch that is already loaded therefore yields the same creation
    // command as before.
    return fingerprinted({
      id: batch.id,
      planId: batch.planId,
      revisionId: batch.revisionId,
      testDefinitionVersionId: ids.definition(),
      testPointId: ids.point(point.id),
      loadVersionId: null,
      batchCode: batch.batchCode,
      plannedRoundCount: batch.intendedRounds,
      loadedRoundCount: 0,
      status: 'planned',
      components: [],
      factorValues: factorValuesOf(source, place),
      notes: '',
      assembledAt: null,
      createdAt: firstTime(batch.createdAt),
    });
  },
  // A batch that was planned elsewhere says more of itself than the phone keeps, and is loaded with it all the same.
  mayDiffer: [
    'loadVersionId',
    'loadedRoundCount',
    'status',
    'components',
    'factorValues',
    'notes',
    'assembledAt',
    'createdAt',
    'fingerprint',
  ],

  replay(payload, cabinet) {
    // Called for its check alone: it throws if the revision is unknown. The ids of test and point
    // below are only checked for their form.
    revisionOf(cabinet, { planId: payload.planId, revisionId: payload.revisionId }, 'development batch');
    const id = uuid(payload.id, 'Canonical development batch ID');
    uuid(payload.testDefinitionVersionId, 'Canonical batch test-definition ID');
    uuid(payload.testPointId, 'Canonical batch test-point ID');
    positiveInteger(payload.plannedRoundCount, 'Canonical planned round count');
    // The last argument lets zero pass, which creation sends here. The planned count above must be
    // at least one.
    positiveInteger(payload.loadedRoundCount, 'Canonical loaded round count', true);
    cabinet.server.batches.set(id, { ...payload, id });
  },
};

/** Each state of a batch is a command of its own. */
export const updateDevelopmentBatch: ServerCommand<PlannedBatch> = {
  type: 'update_development_batch',
  // The fingerprint makes a changed batch a new command, while the same state told again keeps its
  // key.
  key: ({ batch }) => `${batch.id}|${batch.fingerprint}`,
  occurredAt: ({ batch }) => batch.updatedAt,
  payload(source, place) {
    const { batch } = source;
    // A batch without a count of loaded rounds is told with 0.
    return fingerprinted({
      planId: batch.planId,
      batchId: batch.id,
      status: batch.status,
      loadedRoundCount: batch.actualRoundsLoaded ?? 0,
      components: [],
      factorValues: factorValuesOf(source, place),
      notes: batch.notes,
      assembledAt: utcTime(batch.loadedAt),
      updatedAt: firstTime(batch.updatedAt),
    });
  },
  mayDiffer: [],

  replay(payload, cabinet) {
    const plan = findPlan(cabinet, payload.planId);
    const { batches } = cabinet.server;
    const id = uuid(payload.batchId, 'Canonical development batch ID');
    const batch = batches.get(id);
    if (!batch) throw new Error('Canonical batch update referenced an unknown development batch.');
    // The stored batch is untyped, so its plan id is parsed again before it is compared.
    if (uuid(batch.planId, 'Canonical batch plan ID') !== plan.id) {
      throw new Error('Canonical batch update crossed its plan.');
    }
    const { status, loadedRoundCount, notes, assembledAt, fingerprint: updateFingerprint } = payload;
    positiveInteger(loadedRoundCount, 'Canonical loaded round count', true);
    const updatedAt = iso(payload.updatedAt, 'Canonical batch update time');
    // Only these members change. A batch created with 5 planned and 0 loaded rounds stands at 5
    // and 4 after an update to 4, and keeps its point, code and `createdAt`. The creation's own
    // `fingerprint` stays too, which is why the update's gets another name.
    batches.set(id, {
      ...batch,
      status,
      loadedRoundCount,
      notes,
      assembledAt,
      updatedAt,
      updateFingerprint,
    });
  },
};

/**
 * The point's id is resolved for the allocation's own revision: a point first seen in revision 1
 * goes out under a derived id when it is allocated in revision 2.
 */
export const allocateBatchToRun: ServerCommand<DevelopmentBatchAllocation> = {
  type: 'allocate_batch_to_run',
  key: ({ id }) => id,
  occurredAt: ({ createdAt }) => createdAt,
  payload: (allocation, { identities }) =>
    fingerprinted({
      id: allocation.id,
      planId: allocation.planId,
      batchId: allocation.batchId,
      runId: allocation.runId,
      testPointId: identities.resolve('point', allocation.revisionId, allocation.testPointId),
      plannedRoundCount: allocation.plannedRoundCount,
      actualRoundCount: allocation.actualRoundCount,
      createdAt: firstTime(allocation.createdAt),
    }),
  mayDiffer: [],

  replay(payload, cabinet) {
    const id = uuid(payload.id, 'Canonical batch-allocation ID');
    findPlan(cabinet, payload.planId);
    if (!cabinet.server.batches.has(uuid(payload.batchId, 'Canonical allocated batch ID'))) {
      throw new Error('Canonical allocation referenced an unknown development batch.');
    }
    positiveInteger(payload.plannedRoundCount, 'Canonical allocation planned round count');
    const { actualRoundCount } = payload;
    // Null stands for a count that isn't there and is kept as null, whereas zero is a count and
    // passes the check.
    if (actualRoundCount !== null) {
      positiveInteger(actualRoundCount, 'Canonical allocation actual round count', true);
    }
    cabinet.server.allocations.set(id, { ...payload, id });
  },
};

export const BATCH_COMMANDS = [createDevelopmentBatch, updateDevelopmentBatch, allocateBatchToRun];
