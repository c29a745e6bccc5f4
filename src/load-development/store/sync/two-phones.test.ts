import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWorld } from '../../../account/record-sync/testing/world';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { MATERIALIZED_NOTES } from '../../model/evidence/hydration';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import type { DevelopmentRun, SummaryCapture } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { confirmDevelopmentReloadBatch } from '../../model/runs/reload-batches';
import {
  NOTHING_MEASURED,
  setDevelopmentRunStatus,
  updateDevelopmentPointResult,
} from '../../model/runs/runs';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { createDevelopmentId } from '../../model/values/ids';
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
function createServer({ between, chance }: World, keepsOwn: number) {
  const feed: { entityType: string; record: Payload; canonicalCommandId: string }[] = [];
  const serverWords = new Map(
    COLLECTIONS.map((name) => [RECORD_KINDS[name].command.entityType, RECORD_KINDS[name].pulledAs]),
  );
  let questions = 0;

  /** Asks the owner about a record that was changed on both phones, if that is still open. */
  async function ask(repository: SQLiteLoadDevelopmentRepository, pull: () => Promise<unknown>) {
    const error = await pull().catch((failure) => failure);
    if (!(error instanceof Error)) return false;
    if (!(error instanceof LoadDevelopmentSyncConflictError)) throw error;
    const { conflict } = error;
    questions += 1;
    await repository.resolveSyncConflict({
      ...conflict,
      expectedLocalFingerprint: conflict.localFingerprint,
      expectedRemoteFingerprint: conflict.remoteFingerprint,
      choice: chance(keepsOwn) ? 'keep_local' : 'accept_remote',
    });
    return true;
  }

  /** Takes over a page, and gives whether the owner was asked about anything. */
  async function read(repository: SQLiteLoadDevelopmentRepository, page: typeof feed) {
    const contested = [];
    for (const { entityType, record, canonicalCommandId } of page) {
      const pull = () => repository.applyRemoteProjection(entityType, record, { canonicalCommandId });
      const answer = await pull().catch((error) => error);
      if (answer instanceof Error) contested.push(pull);
      // What was taken over once is never asked about again.
      else await pull();
    }
    let isAsked = false;
    // The newest version of a record comes first, and settles the others.
    for (const pull of contested.reverse()) isAsked = (await ask(repository, pull)) || isAsked;
    return isAsked;
  }

  function connect(repository: SQLiteLoadDevelopmentRepository) {
    let cursor = 0;
    let pushes = 0;

    async function push(): Promise<void> {
      const { outbox } = await repository.captureSyncSnapshot();
      const outboxIds = outbox.map(({ id }) => id);
      pushes += 1;
      const prepared = { transactionId: `push-${pushes}`, outboxIds };
      await repository.prepareSyncTransaction({ ...prepared, requestBodyJson: '{}' });
      const isNext = cursor === feed.length;
      for (const { id, entityType, payloadJson } of outbox) {
        const word = serverWords.get(entityType);
        if (word) feed.push({ entityType: word, record: JSON.parse(payloadJson), canonicalCommandId: id });
      }
      await repository.confirmSyncTransaction(prepared);
      // Nobody reads again what he has only just sent.
      if (!isNext) return;
      await repository.noteShownCommands(outboxIds);
      cursor = feed.length;
    }

    return async ({ breaks = false, isOvertaken = false } = {}) => {
      const start = cursor;
      // What another phone sends between this one's pull and push is only heard of the next time.
      while (!isOvertaken && cursor < feed.length) {
        const page = feed.slice(cursor, cursor + between(1, 9));
        const isAsked = await read(repository, page);
        // There is no reception, and the owner goes on.
        if (isAsked && breaks) return;
        cursor += page.length;
      }
      // It isn't noted either how far this phone has read.
      if (breaks) cursor = start;
      await push();
    };
  }

  return {
    connect,
    questions: () => questions,
    newest: (id: string) => feed.findLast(({ record }) => record.id === id)?.record as unknown,
  };
}

type Work = (repository: SQLiteLoadDevelopmentRepository, world: World, turn: number) => Promise<void>;

const firstRun = async (repository: SQLiteLoadDevelopmentRepository): Promise<DevelopmentRun> =>
  (await repository.loadSnapshot()).runs[0]!;

/** Something that is only ever added to a run or beside it. */
const add: Work = async (repository, { between, pick }, turn) => {
  const run = await firstRun(repository);
  const result = pick(run.results)!;
  const observe = (patch: object) =>
    repository.saveRun(updateDevelopmentPointResult(run, result.testPointId, patch));
  const shoot = (shot: ReturnType<typeof typedShot>) => {
    const shots = [...result.shots, { ...shot, shotNumber: result.shots.length + 1 }];
    return observe({ shots, actualShotsFired: shots.length });
  };
  const [batch] = (await repository.loadSnapshot()).developmentBatches;
  const works = [
    () => shoot(typedShot(turn, 2700)),
    () => shoot(importedVelocity(turn, 2700, `file-${turn}`)),
    () => observe({ captures: [...result.captures, captured(turn)] }),
    () => observe({}),
    () =>
      repository.saveDevelopmentBatch(
        confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded: between(1, 9) }),
      ),
    () => repository.saveDisposition(exclusionOf(run)),
    () => repository.saveEvidence(photoOf(run)),
  ];
  await pick(works)!();
};

const captured = (turn: number): SummaryCapture => ({
  id: createDevelopmentId('manual_result_capture'),
  source: 'manual',
  sourceReference: null,
  capturedAt: new Date().toISOString(),
  ...NOTHING_MEASURED,
  groupSizeMm: turn,
  notes: '',
});

/** Something that takes the place of what stood there. */
const change: Work = async (repository, { pick }, turn) => {
  const { plans, branches, revisions } = await repository.loadSnapshot();
  const [plan] = plans;
  const works = [
    async () => {
      const status = pick(['complete', 'stopped'] as const)!;
      await repository.saveRun(setDevelopmentRunStatus(await firstRun(repository), status));
    },
    () => {
      const current = revisions.find(({ id }) => id === plan!.activeRevisionId)!;
      const patch = { title: `Plan ${turn}` };
      const revised = reviseDevelopmentPlan({ plan: plan!, current, patch, changeReason: 'Again' });
      return repository.savePlanBundle({ ...revised, branch: branches[0]! });
    },
  ];
  await pick(works)!();
};

const anything: Work = (repository, world, turn) => world.pick([add, add, change])!(repository, world, turn);
const nothing: Work = async () => {};

/** What every phone must have alike. Of what was imported for a run only the order may differ. */
const contentOf = ({ evidenceProjections, ...snapshot }: LoadDevelopmentSnapshot) =>
  [...Object.values(snapshot), evidenceProjections.flatMap(({ events }) => events)].map((list) =>
    list.map((record: object) => JSON.stringify(record)).sort(),
  );

/** All that was entered. What was made of a projection gives way to the shot that was imported. */
const observationsOf = ({ results }: DevelopmentRun): string[] =>
  results
    .flatMap(({ shots, captures }) => [...shots, ...captures])
    .filter(({ notes }) => notes !== MATERIALIZED_NOTES)
    .map(({ id }) => id);

test.each<[name: string, works: Work[], keepsOwn: number, seed: number]>([
  ['one phone changes things and the other looks on', [anything, nothing], 0, 1],
  ['both only add', [add, add], 0, 2],
  ['both do anything', [anything, anything], 0.5, 20],
  ['both do anything', [anything, anything], 0, 84],
  ['three do anything', [anything, anything, anything], 0.5, 30],
])('%s: nothing is lost, and nobody is asked without cause (%#)', async (_, works, keepsOwn, seed) => {
  const world = createWorld(seed);
  const server = createServer(world, keepsOwn);
  const workspace = wholeWorkspace();
  const phones = [];
  for (const work of works) {
    const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
    await repository.restoreCanonicalOwnerSnapshotAtomic(workspace);
    phones.push({ repository, work, sync: server.connect(repository) });
  }
  const observed = new Set<string>();
  for (let turn = 10; turn < 40; turn += 1) {
    vi.advanceTimersByTime(60_000);
    const { repository, work, sync } = world.pick(phones)!;
    if (world.chance(0.3)) await sync({ breaks: world.chance(0.3), isOvertaken: world.chance(0.3) });
    else await work(repository, world, turn);
    for (const id of observationsOf(await firstRun(repository))) observed.add(id);
  }
  for (const { sync } of [...phones, ...phones, ...phones]) await sync();
  const [here, ...others] = await Promise.all(phones.map(({ repository }) => repository.loadSnapshot()));
  for (const there of others) expect(contentOf(there)).toEqual(contentOf(here!));
  const [run] = here!.runs;
  expect(new Set(observationsOf(run!))).toEqual(observed);
  expect(server.newest(run!.id) ?? run).toEqual(run);
  if (!works.every((work) => work === anything)) expect(server.questions()).toBe(0);
});
