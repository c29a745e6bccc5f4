/*
 * Handmade pages of server commands are taken over into a repository, and the tests check what is
 * stored, asked, refused or put aside afterwards. `commandOf` wraps one payload as a pulled
 * command, and `pageOf` strings several versions of a run together in the order the server would
 * tell them. Most tests call `applyPulledLoadDevelopmentChanges` directly and must hand its
 * refused changes in again themselves. One goes through `createTakeOver`, which carries them from
 * page to page.
 */
import { expect, test } from 'vitest';
import { PROJECTION } from '../commands/projections';
import { COLLECTIONS, RECORD_KINDS } from '../kinds/kinds';
import { keyOf } from '../kinds/record-members';
import type { AcceptedLoad } from '../model/records/outcome-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { createRun } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { createDevelopmentId } from '../model/values/ids';
import { createLoadDevelopmentRepository } from '../store/repository';
import { ACCOUNT } from '../store/testing/account';
import { emptyDatabase, openPlannedStore } from '../store/testing/open-store';
import { conflictOf, openSharedRun } from '../store/testing/shared-run';
import { wholeWorkspace } from '../store/testing/whole-workspace';
import { applyPulledLoadDevelopmentChanges, createTakeOver } from './take-over';

/**
 * Each call makes a new command id. To show the server's same commands twice, a test has to keep
 * the page in a variable; building it again would make them new commands.
 */
const commandOf = (type: string, payload: object) => ({
  entity_type: 'load_development_command',
  payload: {
    command: { commandId: createDevelopmentId('outbox'), type, scope: { ownerUserId: ACCOUNT }, payload },
  },
});

/** One page of the server, in which other phones have changed the run one after the other. */
const pageOf = (...versions: DevelopmentRun[]) =>
  versions.map((snapshot) =>
    commandOf(PROJECTION, { entityType: 'test_run', entityId: snapshot.id, operation: 'updated', snapshot }),
  );

test('whoever keeps his own label doesn’t bring back what the other phone has corrected', async () => {
  const { repository, planned, change, choose, run } = await openSharedRun();
  await change({ label: 'Here' });
  // Three versions in a row, of which only the later two touch the label that was changed here.
  // The first would fit in without a question if it were taken alone.
  const changes = pageOf(
    { ...planned, status: 'stopped' },
    { ...planned, status: 'stopped', label: 'There' },
    { ...planned, status: 'complete', label: 'There' },
  );
  const { conflict } = await conflictOf(applyPulledLoadDevelopmentChanges({ repository, changes }));
  // The local side still says `planned`. Had "stopped" been saved on the way to the question,
  // keeping the own version would keep another phone's outdated status with it.
  expect(conflict.localPayload).toMatchObject({ status: 'planned', label: 'Here' });
  await choose(conflict, 'keep_local');
  // The server shows them again, for the pass had ended with the question.
  await applyPulledLoadDevelopmentChanges({ repository, changes: changes.slice(0, 2) });
  // Now the last version comes along as well. The commands still have their ids, so none of them
  // may undo the choice or raise the question again.
  await applyPulledLoadDevelopmentChanges({ repository, changes });
  expect(await run()).toMatchObject({ status: 'planned', label: 'Here' });
  expect(await repository.listSyncConflicts()).toEqual([]);
});

test('nor does it where the versions stand on two pages', async () => {
  const { repository, planned, change } = await openSharedRun();
  await change({ label: 'Here' });
  const { takeOver } = createTakeOver({ repository: () => repository, isReadAnew: async () => false });
  // `hasMore` says that later versions may follow. What this page leaves over is put before the
  // next page's changes, so both versions can be weighed together.
  await takeOver(pageOf({ ...planned, status: 'stopped' }), { nextCursor: 1, hasMore: true });
  const page = pageOf({ ...planned, status: 'complete', label: 'There' });
  const { conflict } = await conflictOf(takeOver(page, { nextCursor: 2, hasMore: false }));
  // `planned` shows that "stopped" from the first page was not written into the local run before
  // the question came up.
  expect(conflict.localPayload).toMatchObject({ status: 'planned', label: 'Here' });
});

test('what stood before an open question is news when a server that was set back is told it anew', async () => {
  const { repository, planned, change, show } = await openSharedRun();
  await change({ label: 'Here' });
  // The version with the new label comes first and the one that also stops the run last, so the
  // label alone is what stood before the question.
  const changes = pageOf({ ...planned, label: 'There' }, { ...planned, label: 'There', status: 'stopped' });
  await conflictOf(applyPulledLoadDevelopmentChanges({ repository, changes }));
  await repository.queueUnheardRecords(new Set());
  // The label comes under a new command id. Although that version was already passed over once in
  // favour of a newer one, it has to lead to a question again.
  await conflictOf(show({ label: 'There' }, createDevelopmentId('outbox'), true));
});

test('a run that had to wait for its revision keeps its last words when its page is read again', async () => {
  const { revision, acknowledgement, profile, plan, branch } = await openPlannedStore();
  // The records are made in one store and told to another, empty one. So the page itself has to
  // bring everything that the run needs.
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
  const run = createRun({ revision, acknowledgement });
  const told = (entityType: string, snapshot: { id: string }) =>
    commandOf(PROJECTION, { entityType, entityId: snapshot.id, operation: 'created', snapshot });
  // The run comes before its revision, which is only on the second page. It is refused, and its
  // three later versions have to wait with it: if one of them overtook the others, the notes could
  // end as "Tehre" or "Three".
  const first = [
    told('rifle_projectile_profile', profile),
    told('development_plan', plan),
    told('plan_branch', branch),
    told('test_run', run),
    ...pageOf(...['Tehre', 'Three', 'There'].map((notes) => ({ ...run, notes }))),
  ];
  const second = [told('plan_revision', revision)];
  const stored = async () => (await repository.loadSnapshot()).runs[0]!;
  // The second time, the app had ended before it had noted how far it had read.
  for (const status of ['planned', 'complete'] as const) {
    const { refused } = await applyPulledLoadDevelopmentChanges({ repository, changes: first });
    // What was refused goes in front of the new page, as `createTakeOver` does it. The revision is
    // read after the run, so the run gets in only on a further try.
    await applyPulledLoadDevelopmentChanges({ repository, changes: [...refused, ...second] });
    expect(await stored()).toMatchObject({ notes: 'There', status });
    // After the first round the phone completes the run. The second round reads the same commands
    // again, and must keep this status although none of them has it.
    await repository.saveRun({ ...(await stored()), status: 'complete' });
  }
});

test('a shot stays that only an earlier version of the page has', async () => {
  const { repository, planned, run } = await openSharedRun();
  const [{ testPointId }] = planned.results as [DevelopmentPointResult];
  // Only the first version has the shot. The two after it are built from the planned run and don't
  // mention it, so taking just the newest version would lose it.
  const withShot = updateDevelopmentPointResult(planned, testPointId, { shots: [typedShot(1, 2700)] });
  const changes = pageOf(withShot, { ...planned, notes: 'Gusts' }, { ...planned, notes: 'Calm' });
  await applyPulledLoadDevelopmentChanges({ repository, changes });
  // The lengths of the lists are what is checked: one shot at the first test point, and three test
  // points. An empty object matches whatever stands there.
  expect(await run()).toMatchObject({ notes: 'Calm', results: [{ shots: [{}] }, {}, {}] });
});

test('an accepted load that can’t be read keeps no other from the phone', async () => {
  const { repository } = await openPlannedStore();
  const whole = wholeWorkspace();
  const [load] = whole.acceptedLoads as [AcceptedLoad];
  // Accepted loads are left out here because they come in a command of their own type, which is
  // added below.
  const records = COLLECTIONS.filter((name) => !['profiles', 'acceptedLoads'].includes(name)).flatMap(
    (name) =>
      whole[name].map((snapshot) =>
        commandOf(PROJECTION, {
          entityType: RECORD_KINDS[name].pulledAs,
          entityId: keyOf(name, snapshot),
          snapshot,
        }),
      ),
  );
  // The changed `decisionId` no longer fits the fingerprint of the load. The spoilt load comes
  // first, so the good one is saved only if the page is read on past the failure.
  const loads = [{ ...load, decisionId: 'other' }, load].map((recordSnapshot) =>
    commandOf('accept_load_from_decision', { recipe: { recordSnapshot } }),
  );
  const { putAside } = await applyPulledLoadDevelopmentChanges({
    repository,
    changes: [...records, ...loads],
  });
  // Exactly one reason is given, so nothing else on the page was put aside.
  expect(putAside).toEqual([expect.stringContaining('fingerprint is invalid')]);
  expect((await repository.loadSnapshot()).acceptedLoads).toEqual([load]);
});
