/*
 * Checks how the server's batches and allocations come back as batches that belong to a single
 * run. One run with its batches is the common ground; a repeat of that run then shares a batch
 * with it, to show the copy that is made. The last cases add a faulty command to a good history
 * and expect exactly one warning.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { serverId } from '../../commands/testing/history';
import { bundle, shotRun } from '../../commands/testing/shot-runs';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../../model/runs/reload-batches';
import { isIntact } from '../../model/values/fingerprint';
import { restored, restoredFrom, sent, toldWithPlan } from './testing/restored';

const run = shotRun();
const [planned, other] = createDevelopmentReloadBatches({ revision: bundle.revision, run });
/**
 * Four rounds and the note are what the restored batch and its copy are compared by further down.
 */
const loaded = confirmDevelopmentReloadBatch({ batch: planned!, actualRoundsLoaded: 4, notes: 'One split' });
const [ofLoaded, ofOther] = createDevelopmentRunBatchAllocations({ run, batches: [loaded, other!] });

test('a batch comes back as it was loaded, and its rounds with the run that they are for', () => {
  const records = {
    runs: [run],
    developmentBatches: [loaded, other!],
    batchAllocations: [ofLoaded!, ofOther!],
  };
  const { batches, batchAllocations, warnings } = restored(records);
  // The restored confirmation has an ID derived from the batch and its update time, and no
  // `after`, so both are taken out before comparing. The fingerprint then differs too.
  const [{ id, after, ...confirmation }] = loaded.confirmations as [(typeof loaded.confirmations)[number]];
  expect([...batches.values()]).toEqual([
    { ...loaded, confirmations: [expect.objectContaining(confirmation)], fingerprint: expect.any(String) },
    other,
  ]);
  expect([...batchAllocations.values()]).toEqual([ofLoaded, ofOther]);
  // Above, any string would do as a fingerprint. This checks that it fits the content of the
  // batch.
  expect([...batches.values()].every(isIntact)).toBe(true);
  expect(warnings).toEqual([]);
});

const repeat = shotRun([], { existingRuns: [run], repeatOfRunId: run.id });
/**
 * The batch is given to the first run only. `share` adds the second allocation where a test wants
 * one.
 */
const told = toldWithPlan({
  runs: [run, repeat],
  developmentBatches: [loaded],
  batchAllocations: [ofLoaded!],
});
/**
 * Gives two rounds of the loaded batch to the repeat run, with any member replaced by the test.
 */
const share = (members: Stored) =>
  sent('allocate_batch_to_run', {
    id: serverId('share'),
    batchId: loaded.id,
    runId: repeat.id,
    testPointId: loaded.testPointId,
    plannedRoundCount: 2,
    actualRoundCount: null,
    createdAt: loaded.createdAt,
    ...members,
  });

test('a batch that two runs were shot with is a batch of each', () => {
  const { batches } = restoredFrom([...told, share({})]);
  // Maps keep the order of insertion: the batch with the server's ID comes first, the copy second.
  // The copy has position 1, hence "allocation 2" in its notes.
  const [first, second] = batches.values();
  expect(first).toMatchObject({ id: loaded.id, runId: run.id, notes: 'One split' });
  expect(second).toMatchObject({
    runId: repeat.id,
    actualRoundsLoaded: 4,
    notes: `One split\nRestored allocation 2 of canonical batch ${loaded.id}.`,
    confirmations: first!.confirmations,
  });
});

// The first case names a point that isn't the batch's, the second a status outside the known list,
// and the third keeps just the last command told for a batch that no run got rounds of.
test.each<[string, Parameters<typeof restoredFrom>[0], string]>([
  [
    'for a run of another point',
    [share({ testPointId: serverId('other') })],
    'Canonical development batch allocation crossed its plan, revision, run, or test point.',
  ],
  [
    'in an unknown state',
    [
      sent('update_development_batch', {
        batchId: loaded.id,
        status: 'ready',
        loadedRoundCount: 4,
        updatedAt: loaded.updatedAt,
        assembledAt: null,
      }),
    ],
    'Canonical development batch status is invalid.',
  ],
  [
    'for no run',
    toldWithPlan({ runs: [run], developmentBatches: [other!] }).slice(-1),
    `Canonical batch ${other!.id} has no run allocation and was not assigned to an Android run by guesswork.`,
  ],
])('a batch %s is left out, with a sentence', (_, commands, warning) => {
  const { warnings } = restoredFrom([...told, ...commands]);
  expect(warnings).toEqual([expect.stringContaining(warning)]);
});
