import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWorld } from '../../../account/record-sync/testing/world';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { portableRecordJson } from '../../kinds/portable-content';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { confirmDevelopmentReloadBatch } from '../../model/runs/reload-batches';
import { setDevelopmentRunStatus, updateDevelopmentPointResult } from '../../model/runs/runs';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { emptyDatabase } from '../testing/open-store';
import { photoOf, wholeWorkspace } from '../testing/whole-workspace';
import { LoadDevelopmentSyncConflictError } from './conflict-error';
import type { Payload } from './server-versions';

// No two things happen in the same millisecond.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-08-01T08:00:00Z') }));
afterEach(() => vi.useRealTimers());

type World = ReturnType<typeof createWorld>;

/** A server that hands every record on to all phones, in the order in which it came, and again after a broken sync. */
function createServer({ chance }: World, keepsOwn: number) {
  const feed: { entityType: string; record: Payload; canonicalCommandId: string }[] = [];
  const serverWords = new Map(
    COLLECTIONS.map((name) => [RECORD_KINDS[name].command.entityType, RECORD_KINDS[name].pulledAs]),
  );

  async function settle(repository: SQLiteLoadDevelopmentRepository, error: unknown) {
    if (!(error instanceof LoadDevelopmentSyncConflictError)) throw error;
    const { conflict } = error;
    await repository.resolveSyncConflict({
      ...conflict,
      expectedLocalFingerprint: conflict.localFingerprint,
      expectedRemoteFingerprint: conflict.remoteFingerprint,
      choice: chance(keepsOwn) ? 'keep_local' : 'accept_remote',
    });
  }

  return (repository: SQLiteLoadDevelopmentRepository) => {
    let cursor = 0;
    let reached = 0;
    let pushes = 0;
    return async ({ breaks = false, isOvertaken = false } = {}) => {
      // What another phone sends between this one's pull and push is only heard of the next time.
      const shown = isOvertaken ? cursor : feed.length;
      for (const [i, { entityType, record, canonicalCommandId }] of feed.slice(0, shown).entries()) {
        if (i < cursor) continue;
        const pull = () => repository.applyRemoteProjection(entityType, record, { canonicalCommandId });
        if (i >= reached) {
          const conflict = await pull().catch((error) => error);
          reached = i + 1;
          if (conflict instanceof Error) await settle(repository, conflict);
          // There is no reception, and the owner goes on.
          if (conflict instanceof Error && breaks) return;
        }
        // What was taken over or settled once is never asked about again.
        await pull();
      }
      if (!breaks) cursor = shown;
      const { outbox } = await repository.captureSyncSnapshot();
      pushes += 1;
      const push = { transactionId: `push-${pushes}`, outboxIds: outbox.map(({ id }) => id) };
      await repository.prepareSyncTransaction({ ...push, requestBodyJson: '{}' });
      for (const { id, entityType, payloadJson } of outbox) {
        const word = serverWords.get(entityType);
        if (word) feed.push({ entityType: word, record: JSON.parse(payloadJson), canonicalCommandId: id });
      }
      await repository.confirmSyncTransaction(push);
    };
  };
}

/** Something that the owner does on one of the phones. */
async function workOn(repository: SQLiteLoadDevelopmentRepository, { between, pick }: World, turn: number) {
  const { runs, plans, branches, revisions, developmentBatches } = await repository.loadSnapshot();
  const [run, plan, batch] = [runs[0]!, plans[0]!, developmentBatches[0]!];
  const works = [
    () => {
      const { testPointId, shots } = pick(run.results)!;
      const shot = pick([typedShot(turn, 2700), importedVelocity(turn, 2700, `file-${turn}`)])!;
      return repository.saveRun(updateDevelopmentPointResult(run, testPointId, { shots: [...shots, shot] }));
    },
    () => repository.saveRun(setDevelopmentRunStatus(run, pick(['complete', 'stopped'] as const)!)),
    () => {
      const current = revisions.find(({ id }) => id === plan.activeRevisionId)!;
      const patch = { title: `Plan ${turn}` };
      const revised = reviseDevelopmentPlan({ plan, current, patch, changeReason: 'Again' });
      return repository.savePlanBundle({ ...revised, branch: branches[0]! });
    },
    () =>
      repository.saveDevelopmentBatch(
        confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: between(1, 9) }),
      ),
    () => repository.saveDisposition(exclusionOf(run)),
    () => repository.saveEvidence(photoOf(run)),
  ];
  await pick(works)!();
}

/** What every phone has alike, whichever versions of plans and runs their owner chose. */
const withoutChoices = ({ plans, runs, ...records }: LoadDevelopmentSnapshot) =>
  Object.values(records).map((list) => list.map((record) => JSON.stringify(record)).sort());

const choices = ({ plans, runs }: LoadDevelopmentSnapshot) => [
  ...plans.map((plan) => portableRecordJson('plans', plan)),
  ...runs.map((run) => portableRecordJson('runs', run)),
];

const importedShots = ({ runs }: LoadDevelopmentSnapshot) =>
  runs
    .flatMap(({ results }) => results.flatMap(({ shots }) => shots))
    .filter(({ source }) => source !== 'manual');

test.each([
  [0.5, 1],
  [0.5, 2],
  [0, 112],
  [0, 163],
])(
  'whatever two phones do, no sync gets stuck and nothing is lost (own version kept: %f, seed %i)',
  async (keepsOwn, seed) => {
    const world = createWorld(seed);
    const connect = createServer(world, keepsOwn);
    const workspace = wholeWorkspace();
    const phones = [];
    for (let i = 0; i < 2; i += 1) {
      const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
      await repository.restoreCanonicalOwnerSnapshotAtomic(workspace);
      phones.push({ repository, sync: connect(repository) });
    }
    for (let turn = 10; turn < 40; turn += 1) {
      vi.advanceTimersByTime(60_000);
      const phone = world.pick(phones)!;
      if (world.chance(0.3)) await phone.sync({ breaks: world.chance(0.3), isOvertaken: world.chance(0.3) });
      else await workOn(phone.repository, world, turn);
    }
    for (const { sync } of [...phones, ...phones, ...phones]) await sync();
    const [here, there] = await Promise.all(phones.map(({ repository }) => repository.loadSnapshot()));
    expect(withoutChoices(here!)).toEqual(withoutChoices(there!));
    if (keepsOwn === 0) expect(choices(here!)).toEqual(choices(there!));
    for (const phone of [here!, there!]) {
      expect(importedShots(phone)).toHaveLength(phone.evidenceProjections[0]!.events.length);
    }
  },
);
