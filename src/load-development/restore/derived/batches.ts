/*
 * Turns the server's batches, which several runs may draw from, into batches that belong to one
 * run each. `restoreBatches` groups the allocations by batch and makes a `Share` of each pair.
 * `restoreShare` first has `destinationOf` check that batch, allocation, run and test point fit
 * together, then builds the batch and its allocation, and stores them last. `batchIdOf` ties the
 * two records together, and what phones sent themselves is not made again. As a generator it
 * yields between the pieces, so that the caller can spread the work.
 */
import { grouped } from '../../../shared/grouped';
import type { Steps } from '../../../shared/in-turns';
import { type Stored, textOf } from '../../../shared/stored-values';
import {
  isoOrNull,
  optionalText,
  positiveInteger,
  text,
  uuid,
  uuidOrNull,
} from '../../commands/field-checks';
import { findRevision, findRun, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import { firstTime } from '../../commands/times';
import { scopeOfRun } from '../../model/records/run-scope';
import type {
  DevelopmentBatch,
  DevelopmentBatchAllocation,
  DevelopmentBatchStatus,
} from '../../model/records/run-types';
import { fingerprinted } from '../../model/values/fingerprint';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { orLeaveOut } from './leave-out';
import type { IsSent } from './projections';

// The server loads a batch for a test and gives rounds of it to runs. Here every run has batches of its own.

const STATUSES: readonly DevelopmentBatchStatus[] = [
  'planned',
  'loading',
  'loaded',
  'partially_consumed',
  'consumed',
  'voided',
];

/** A batch of the server, and the place of one run among those that got rounds of it. */
interface Share {
  batch: Stored;
  allocation: Stored;
  /**
   * Counts from 0. It decides whether the server's ID is kept or a new one derived.
   */
  position: number;
}

/** The run that got the rounds, and the test point that they were loaded for. */
function destinationOf({ batch, allocation }: Share, cabinet: ReplayedCabinet) {
  const { localIds } = cabinet;
  const run = findRun(cabinet, allocation.runId);
  const pointId = uuid(batch.testPointId, 'Canonical batch point ID');
  // Server IDs are compared with each other here, before `localIds` translates those of the
  // definition and the point.
  const isOfRun =
    run.planId === uuid(batch.planId, 'Canonical batch plan ID') &&
    run.revisionId === uuid(batch.revisionId, 'Canonical batch revision ID') &&
    run.planId === uuid(allocation.planId, 'Canonical allocation plan ID') &&
    pointId === uuid(allocation.testPointId, 'Canonical allocation point ID');
  if (!isOfRun) {
    throw new Error('Canonical development batch allocation crossed its plan, revision, run, or test point.');
  }
  const testId = localIds.of(uuid(batch.testDefinitionVersionId, 'Canonical batch definition ID'));
  const { steps } = findRevision(cabinet, run.revisionId);
  // The revision's steps are searched by local IDs. The point must be in the step of that
  // definition, and the run must have been shot for the same step.
  const step = steps.find(({ testDefinitionVersionId }) => testDefinitionVersionId === testId);
  const point = step?.testPoints.find(({ id }) => id === localIds.of(pointId));
  if (step && point && run.stepId === step.id) return { run, testId, point };
  throw new Error('Canonical development batch is outside its frozen Android test definition.');
}

type Destination = ReturnType<typeof destinationOf>;

/** What was loaded, and when. */
function loadedPart({ batch }: Share) {
  const loadedRounds = positiveInteger(batch.loadedRoundCount, 'Canonical loaded round count', true);
  const loadedAt = isoOrNull(batch.assembledAt, 'Canonical batch assembly time');
  const createdAt = firstTime(textOf(batch.createdAt));
  const updatedAt = firstTime(textOf(batch.updatedAt), loadedAt, createdAt);
  const notes = optionalText(batch.notes, 'Canonical batch notes');
  // Either sign is enough. Four rounds without an assembly time count as loaded, and the
  // confirmation then takes `updatedAt` as its time. A time with 0 rounds counts too, and gives a
  // count of 0. With neither, the count is null and there is no confirmation.
  const isLoaded = loadedAt !== null || loadedRounds > 0;
  // The ID has nothing of the allocation in it, so the copies of one batch share the same
  // confirmation.
  const confirmation = {
    id: stableDevelopmentUuid(`owner-restore-batch-confirmation|${batch.id}|${updatedAt}`),
    actualRoundsLoaded: loadedRounds,
    loadedAt: loadedAt ?? updatedAt,
    notes,
  };
  return {
    actualRoundsLoaded: isLoaded ? loadedRounds : null,
    loadedAt,
    notes,
    confirmations: isLoaded ? [confirmation] : [],
    createdAt,
    updatedAt,
  };
}

/**
 * An unknown status isn't replaced by a likely one: it throws, and the share is left out.
 */
function statusOf({ status }: Stored): DevelopmentBatchStatus {
  const known = STATUSES.find((each) => each === status);
  if (known) return known;
  throw new Error('Canonical development batch status is invalid.');
}

/** The first run has the server's own batch, each further one a copy. */
const batchIdOf = ({ batch, allocation, position }: Share): string =>
  position === 0
    ? textOf(batch.id)
    : stableDevelopmentUuid(`owner-restore-batch|${batch.id}|${allocation.id}`);

/**
 * `scopeOfRun` and the point give the batch its place, and the server's batch the rest. `notes`
 * has to come after `...loaded`, as the joined text replaces the plain one.
 */
function batchOf(share: Share, { run, testId, point }: Destination): DevelopmentBatch {
  const { batch, position } = share;
  const loaded = loadedPart(share);
  // False for the first share, and dropped by the filter below. At position 1 it reads "Restored
  // allocation 2 …" and follows the owner's own notes on a new line.
  const copied = position > 0 && `Restored allocation ${position + 1} of canonical batch ${batch.id}.`;
  return fingerprinted({
    schemaVersion: 1,
    id: batchIdOf(share),
    ...scopeOfRun(run),
    testDefinitionVersionId: testId,
    testPointId: point.id,
    testPointLabel: point.label,
    plannedValue: point.value,
    plannedQuantity: point.quantity,
    plannedUnit: point.unit,
    batchCode: text(batch.batchCode, 'Canonical batch code'),
    intendedRounds: positiveInteger(batch.plannedRoundCount, 'Canonical planned round count'),
    ...loaded,
    status: statusOf(batch),
    notes: [loaded.notes, copied].filter(Boolean).join('\n'),
    linkedFinalLoadId: uuidOrNull(batch.loadVersionId, 'Canonical batch load version ID'),
  });
}

/**
 * Takes its `batchId` from the same function as the batch, so the allocation of a further run
 * points to that run's copy and not to the server's batch.
 */
function allocationOf(share: Share, { run, point }: Destination): DevelopmentBatchAllocation {
  const { id, plannedRoundCount, actualRoundCount, createdAt } = share.allocation;
  const label = 'Canonical allocation';
  return fingerprinted({
    schemaVersion: 1,
    id: textOf(id),
    ...scopeOfRun(run),
    batchId: batchIdOf(share),
    testPointId: point.id,
    plannedRoundCount: positiveInteger(plannedRoundCount, `${label} planned round count`),
    actualRoundCount:
      actualRoundCount === null
        ? null
        : positiveInteger(actualRoundCount, `${label} actual round count`, true),
    createdAt: firstTime(textOf(createdAt)),
  });
}

/** Both or neither, unless a phone sent one of them. */
function restoreShare(share: Share, cabinet: ReplayedCabinet, isSent: IsSent): void {
  // Both records are built before either is stored. An error in the allocation therefore leaves no
  // batch behind without it.
  const destination = destinationOf(share, cabinet);
  // Asked for the ID that the batch will have here, which for a copy is the derived one.
  const batch = isSent('development_batch', batchIdOf(share)) ? null : batchOf(share, destination);
  const allocation = isSent('run_batch_allocation', textOf(share.allocation.id))
    ? null
    : allocationOf(share, destination);
  if (batch) cabinet.batches.set(batch.id, batch);
  if (allocation) cabinet.batchAllocations.set(allocation.id, allocation);
}

export function* restoreBatches(cabinet: ReplayedCabinet, isSent: IsSent): Steps<void> {
  const { server, warnings } = cabinet;
  // Allocations are keyed in lower case to be found by the keys of `server.batches`.
  const allocations = grouped(server.allocations.values(), ({ batchId }) => textOf(batchId).toLowerCase());
  for (const [id, batch] of server.batches) {
    const shares = allocations.get(id) ?? [];
    // A batch without allocations has no run to belong to. If a phone sent it, its record stands
    // already and no warning is due.
    if (shares.length === 0 && !isSent('development_batch', id)) {
      warnings.push(
        `Canonical batch ${id} has no run allocation and was not assigned to an Android run by guesswork.`,
      );
    }
    // The position is counted over all shares, also those left out. If the first one fails, the
    // second still gets a derived ID and "allocation 2" in its notes.
    for (const [position, allocation] of shares.entries()) {
      orLeaveOut(cabinet, 'A loaded batch', () =>
        restoreShare({ batch, allocation, position }, cabinet, isSent),
      );
      yield;
    }
    yield;
  }
}
