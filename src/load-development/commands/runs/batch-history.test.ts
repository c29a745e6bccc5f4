/*
 * Follows one batch of five planned rounds from the phone's records to commands and back through
 * replay. The fixtures build on each other: the run gives the batch, confirming it gives the
 * loaded state, and that gives the allocation. The tests then look at which commands are told,
 * what the replayed server maps hold, and which records or commands are refused.
 */
import { expect, test } from 'vitest';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../../model/runs/reload-batches';
import type { SyncCommand } from '../envelope';
import { replayed, serverId, toldOf } from '../testing/history';
import { bundle, planned, shotRun, toldBesidePlan } from '../testing/shot-runs';

const run = shotRun();
const [batch] = createDevelopmentReloadBatches({ revision: bundle.revision, run });
const loaded = confirmDevelopmentReloadBatch({
  batch: batch!,
  actualRoundsLoaded: 4,
  notes: 'One neck split',
  loadedAt: '2026-08-16T19:00:00.000Z',
});
const [allocation] = createDevelopmentRunBatchAllocations({ run, batches: [loaded] });

const told = (records: Parameters<typeof toldBesidePlan>[0]) => {
  // The run has commands of its own. They are told once without the batch and left out by id,
  // which works because the same records give the same command ids.
  const ofRun = new Set(toldBesidePlan({ runs: [run] }).map(({ commandId }) => commandId));
  return toldBesidePlan({ runs: [run], ...records }).filter(({ commandId }) => !ofRun.has(commandId));
};
const typesOf = (commands: ReturnType<typeof told>) => commands.map(({ type }) => type);

test('a batch is told as planned once, and then in each state that it was saved in', () => {
  const plannedBatch = told({ developmentBatches: [batch!] });
  const loadedBatch = told({ developmentBatches: [loaded] });
  const recounted = told({
    developmentBatches: [confirmDevelopmentReloadBatch({ batch: loaded, actualRoundsLoaded: 3 })],
  });
  expect(typesOf(plannedBatch)).toEqual(['create_development_batch']);
  expect(typesOf(loadedBatch)).toEqual(['create_development_batch', 'update_development_batch']);
  // The creation command must be equal as a whole in all three cases, or a later save would
  // contradict what was already sent.
  expect([loadedBatch[0], recounted[0]]).toEqual([plannedBatch[0], plannedBatch[0]]);
  expect(recounted[1]!.commandId).not.toBe(loadedBatch[1]!.commandId);
});

test('the server’s history keeps the batch as it was loaded last, for the point that it is of', () => {
  const commands = told({ developmentBatches: [loaded], batchAllocations: [allocation!] });
  // The plan's commands go first, since replay looks up plan and revision before it takes a batch.
  const { server } = replayed([...toldOf(planned), ...commands]);
  const [point] = bundle.revision.steps[0]!.testPoints;
  const ofPoint = { planId: run.planId, testPointId: point!.id };
  // Two commands leave one record: code, `createdAt` and the 5 planned rounds come from the
  // creation, the 4 loaded rounds, notes and times of loading and update from the later command.
  expect([...server.batches.values()]).toEqual([
    expect.objectContaining({
      ...ofPoint,
      id: batch!.id,
      batchCode: batch!.batchCode,
      plannedRoundCount: 5,
      loadedRoundCount: 4,
      status: 'loaded',
      notes: 'One neck split',
      assembledAt: '2026-08-16T19:00:00.000Z',
      updatedAt: loaded.updatedAt,
      createdAt: batch!.createdAt,
    }),
  ]);
  expect([...server.allocations.values()]).toEqual([
    expect.objectContaining({
      ...ofPoint,
      id: allocation!.id,
      batchId: batch!.id,
      runId: run.id,
      actualRoundCount: 4,
    }),
  ]);
});

test('a batch of another test, point or run isn’t told', () => {
  // Each case changes one member and leaves the others right, so each of the three has to be
  // checked by itself.
  for (const members of [
    { testPointId: 'other' },
    { testDefinitionVersionId: 'other' },
    { runId: 'other' },
  ]) {
    expect(() => told({ developmentBatches: [{ ...batch!, ...members }] })).toThrow(
      'Canonical development batch crossed its frozen test definition, point, or run scope.',
    );
  }
});

/**
 * Taken apart by position, so the names hold only while creation, update and allocation are told
 * in this order.
 */
const [create, update, allocate] = told({ developmentBatches: [loaded], batchAllocations: [allocation!] });
/**
 * Only the payload's named members change; the command's id and the payload's fingerprint stay
 * those of the valid one.
 */
const createdWith = (members: object): SyncCommand => ({
  ...create!,
  payload: { ...create!.payload, ...members },
});

test.each([
  ['an update before its batch', update, 'Canonical batch update referenced an unknown development batch.'],
  [
    'an allocation before its batch',
    allocate,
    'Canonical allocation referenced an unknown development batch.',
  ],
  [
    'a batch without rounds',
    createdWith({ plannedRoundCount: 0 }),
    'Canonical planned round count must be a whole number.',
  ],
  [
    'a batch of an unknown revision',
    createdWith({ revisionId: serverId('other') }),
    `Canonical history referenced unknown revision ${serverId('other')}.`,
  ],
])('refuses %s', (_, command, message) => {
  // The history before the command holds the plan but no batch, so the update and the allocation
  // pass the plan's lookup and fail at the batch's.
  expect(() => replayed([...toldOf(planned), command!])).toThrow(message);
});
