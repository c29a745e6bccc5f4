/*
 * Runs sync conflicts through a real planned store, from the pull that finds one to the choice
 * that settles it. Most tests start from openConflict, which leaves one run with two queued
 * commands and a differing version of the server, and then pull, choose, and look at the stored
 * run and the outbox. A choice carries the fingerprints of the conflict that was shown, so after a
 * change to the local run a test has to pull again and choose for the new conflict.
 */
import { expect, test } from 'vitest';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createRun } from '../../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { createDevelopmentId } from '../../model/values/ids';
import { openPlannedStore } from '../testing/open-store';
import { conflictOf } from '../testing/shared-run';
import type { LoadDevelopmentConflictResolutionRequest } from './conflict-resolution';

/** A run that was stopped here and renamed elsewhere. */
async function openConflict() {
  const store = await openPlannedStore();
  const { database, repository, revision, acknowledgement } = store;
  const planned = createRun({ revision, acknowledgement });
  const local = { ...planned, status: 'stopped' as const };
  const remote = { ...planned, label: 'Windy', updatedAt: '2026-06-01T00:00:00.000Z' };
  await repository.saveRun(planned);
  // The second save queues a second command, so two are waiting when the server's version arrives.
  await repository.saveRun(local);
  // Each pull hands over a fresh copy, by default of the same remote version, so pulling twice
  // stands for a server that repeats itself.
  const pull = (version: object = remote) => repository.applyRemoteProjection('test_run', { ...version });
  const { conflict } = await conflictOf(pull());
  // The fingerprints are taken from the conflict shown, the first one unless another is given. The
  // members come last, so that a test can replace any one of them and see the choice refused.
  const choose = (
    choice: LoadDevelopmentConflictResolutionRequest['choice'],
    members: Partial<LoadDevelopmentConflictResolutionRequest> = {},
    shown = conflict,
  ) =>
    repository.resolveSyncConflict({
      ...shown,
      expectedLocalFingerprint: shown.localFingerprint,
      expectedRemoteFingerprint: shown.remoteFingerprint,
      choice,
      ...members,
    });
  // In the order of queueing. The outbox calls the entity 'run', where a projection calls it
  // 'test_run'.
  const commands = () =>
    database
      .all("SELECT operation, state FROM ld_outbox WHERE entity_type = 'run' ORDER BY rowid")
      .map(({ operation, state }) => `${operation} ${state}`);
  const storedRun = async () => (await repository.loadSnapshot()).runs[0];
  return { ...store, planned, local, remote, pull, conflict, choose, commands, storedRun };
}

test('a record that was changed here and elsewhere is left to the owner', async () => {
  const { repository, local, remote, pull, conflict, storedRun } = await openConflict();
  const again = await conflictOf(pull());
  expect(again.message).toContain('2 local sync commands are still retained.');
  // Meeting the same pair again gives the same conflict, and the list below still holds just one.
  expect(again.conflict).toEqual(conflict);
  expect(conflict.differences.map(({ path }) => path)).toEqual(['label', 'status', 'updatedAt']);
  expect(await repository.listSyncConflicts()).toMatchObject([
    { conflictId: conflict.conflictId, localPayload: local, remotePayload: remote, status: 'unresolved' },
  ]);
  // Until the owner chooses, the phone goes on with its own version.
  expect(await storedRun()).toEqual(local);
});

test('an earlier version that a set-back server is told again leaves the choice open', async () => {
  const { repository, planned } = await openConflict();
  const metadata = { canonicalCommandId: createDevelopmentId('outbox'), isFirstTold: true };
  // This is the run as it was before either change. Taking it as news must neither settle the open
  // conflict nor add another.
  await repository.applyRemoteProjection('test_run', { ...planned }, metadata);
  expect(await repository.listSyncConflicts()).toMatchObject([{ status: 'unresolved' }]);
});

test("keeping the phone's version sends it once, and settles the matter", async () => {
  const { repository, local, pull, choose, commands, storedRun } = await openConflict();
  const resolved = await choose('keep_local');
  // A repeated choice, as after a double tap, gives back the stored outcome and queues nothing:
  // the commands below hold one pending entry, not two.
  expect(await choose('keep_local')).toEqual(resolved);
  expect(commands()).toEqual([
    'create_test_run superseded',
    'abandon_test_run superseded',
    'abandon_test_run pending',
  ]);
  expect((await repository.listOutbox()).at(-1)?.id).toBe(resolved.resolutionCommandId);
  // The stored run still differs from what is pulled, but this very version was already decided
  // against, so the question isn't asked again.
  expect((await pull()).outcome).toBe('identical');
  expect(await storedRun()).toEqual(local);
  // Once settled, a conflict can be confirmed but not turned round.
  await expect(choose('accept_remote')).rejects.toThrow('already resolved with a different choice.');
  expect(await repository.listSyncConflicts()).toEqual([]);
  expect(await repository.listSyncConflicts({ includeResolved: true })).toEqual([resolved]);
});

test("the server's version takes the place of the phone's, and nothing is sent", async () => {
  const { remote, pull, choose, commands, storedRun } = await openConflict();
  // The server already holds the chosen version as its newest, so there is no command to tell it
  // of the choice. Both waiting commands are withdrawn, or they would bring the rejected version
  // back.
  expect(await choose('accept_remote')).toMatchObject({ resolutionCommandId: null });
  expect(commands()).toEqual(['create_test_run superseded', 'abandon_test_run superseded']);
  expect(await storedRun()).toEqual(remote);
  expect((await pull()).outcome).toBe('identical');
});

test("the server's version of a run keeps the shots that were imported here", async () => {
  const { repository, local, pull, choose, storedRun } = await openConflict();
  const [{ testPointId }] = local.results as [DevelopmentPointResult];
  const shots = [importedVelocity(1, 2700)];
  // This save changes the local fingerprint, so the first conflict no longer fits. The pull that
  // follows finds the one to choose for.
  await repository.saveRun(updateDevelopmentPointResult(local, testPointId, { shots }));
  const { conflict } = await conflictOf(pull());
  await choose('accept_remote', {}, conflict);
  // The label is the server's and the shot is the phone's. The shots fired were never entered, yet
  // count 1 with the imported shot.
  expect(await storedRun()).toMatchObject({
    label: 'Windy',
    results: [{ actualShotsFired: 1, shots: [{ velocityFps: 2700 }] }, ...local.results.slice(1)],
  });
  // The stored run now holds a shot more than the server's version, and that alone must not raise
  // the conflict anew.
  expect((await pull()).outcome).toBe('identical');
});

test.each(['keep_local', 'accept_remote'] as const)(
  'both phones’ shots stay, and the server hears of those that it lacks (%s)',
  async (choice) => {
    const { repository, local, remote, pull, choose, commands, storedRun } = await openConflict();
    const [{ testPointId }] = local.results as [DevelopmentPointResult];
    // Both are shot number 1 but with different velocities, so they are two shots, and neither may
    // replace the other.
    const [here, there] = [typedShot(1, 2700), typedShot(1, 2650)];
    const withShot = (run: DevelopmentRun, shot: typeof here) =>
      updateDevelopmentPointResult(run, testPointId, { shots: [shot], actualShotsFired: 1 });
    await repository.saveRun(withShot(local, here));
    const { conflict } = await conflictOf(pull(withShot(remote, there)));
    await choose(choice, {}, conflict);
    const stored = await storedRun();
    const [{ shots, actualShotsFired }] = stored!.results as [DevelopmentPointResult];
    expect(shots).toHaveLength(2);
    expect(shots).toEqual(expect.arrayContaining([here, there]));
    // Each version says 1, so the 2 can come only from counting the shots of both together.
    expect(actualShotsFired).toBe(2);
    expect(stored).toMatchObject(choice === 'keep_local' ? { status: 'stopped' } : { label: 'Windy' });
    // Accepting the server's version sends a command here too, unlike when nothing was shot: the
    // server lacks this phone's shot.
    expect(commands().filter((command) => command.endsWith('pending'))).toHaveLength(1);
    const [queued] = (await repository.listOutbox()).slice(-1);
    // What is sent is the joined run as stored, not the version as it was shown.
    expect(JSON.parse(queued!.payloadJson)).toEqual(stored);
  },
);

test('two versions that take turns elsewhere can be settled each time', async () => {
  const { local, remote, pull, choose, storedRun } = await openConflict();
  await choose('accept_remote');
  // Each version arrives while the other is stored. The last round has the same pair as the very
  // first conflict, which was settled long since and has to open again.
  for (const version of [local, remote]) {
    const { conflict } = await conflictOf(pull(version));
    await choose('accept_remote', {}, conflict);
    expect(await storedRun()).toEqual(version);
  }
});

test('a choice counts only for what was shown', async () => {
  const { repository, local, choose, storedRun } = await openConflict();
  const refused: [members: Partial<LoadDevelopmentConflictResolutionRequest>, refusal: string][] = [
    [{ accountId: 'account-2' }, 'Conflict resolution cannot cross an account boundary.'],
    [{ conflictId: 'other' }, 'This sync conflict does not exist for the authenticated owner.'],
    [{ expectedRemoteFingerprint: 'older' }, 'is stale or targets a different record.'],
  ];
  // A refusal must leave the conflict open and unchanged, since the next round chooses for the
  // same one.
  for (const [members, refusal] of refused) {
    await expect(choose('accept_remote', members)).rejects.toThrow(refusal);
  }
  await repository.saveRun({ ...local, notes: 'Changed meanwhile' });
  await expect(choose('accept_remote')).rejects.toThrow('The local record changed after this conflict');
  // Accepting would have overwritten a note that the owner never saw compared, so the refusal has
  // to leave it in place.
  expect((await storedRun())?.notes).toBe('Changed meanwhile');
});

test('a run that was saved again unchanged can still be settled, once it was shown again', async () => {
  const { repository, local, pull, choose } = await openConflict();
  // The contents and so the fingerprints stay the same, but the save queues another command, which
  // the conflict as shown doesn't list.
  await repository.saveRun(local);
  await expect(choose('keep_local')).rejects.toThrow('Pending sync work changed after this conflict');
  await conflictOf(pull());
  // The first conflict serves again, as its fingerprints still fit: the pull has only brought the
  // stored list of commands up to date.
  expect(await choose('keep_local')).toMatchObject({ status: 'resolved_keep_local' });
});

test('no choice withdraws what is on its way to the server', async () => {
  const { repository, conflict, choose } = await openConflict();
  const push = { transactionId: 'push', requestBodyJson: '{}', outboxIds: conflict.pendingCommandIds };
  // From here the commands count as sent, and the server may have acted on them, so a choice can't
  // withdraw them any more.
  await repository.prepareSyncTransaction(push);
  await expect(choose('accept_remote')).rejects.toThrow('This record is on its way to the server');
  // A rejected push leaves the commands waiting on the phone again, and the same choice goes
  // through.
  await repository.rejectSyncTransaction({ ...push, receiptJson: '{}' });
  await choose('accept_remote');
});

test('a version that this phone has gone on from is no question, though another phone tells it', async () => {
  const { repository, revision, acknowledgement } = await openPlannedStore();
  const planned = createRun({ revision, acknowledgement });
  const [{ testPointId }] = planned.results as [DevelopmentPointResult];
  // Another phone was set up with this one's data in between, and has shot a round since.
  const between = { ...planned, notes: 'Gusts' };
  const there = updateDevelopmentPointResult(between, testPointId, { shots: [typedShot(1, 2700)] });
  // The phone itself has held the notes 'Gusts' and replaced them, so a version that still has
  // them is behind in its notes, not at odds.
  for (const version of [planned, between, { ...planned, notes: 'Calm' }]) await repository.saveRun(version);
  const canonicalCommandId = createDevelopmentId('outbox');
  await repository.applyRemoteProjection('test_run', { ...there }, { canonicalCommandId });
  const [run] = (await repository.loadSnapshot()).runs;
  // The newer notes stay, and the shot that only the other phone had is added to the first test
  // point.
  expect(run).toMatchObject({ notes: 'Calm', results: [{ shots: [{ velocityFps: 2700 }] }, {}, {}] });
});

test('the server hears of a choice that this phone’s earlier words stand behind', async () => {
  const { repository, planned, conflict, choose } = await openConflict();
  // The server has both after what other phones sent, of which this phone reads only now.
  const push = { transactionId: 'push', requestBodyJson: '{}', outboxIds: conflict.pendingCommandIds };
  await repository.prepareSyncTransaction(push);
  // Both commands have reached the server, so none is left to withdraw when the choices are made.
  await repository.confirmSyncTransaction({ ...push, receiptJson: '{}' });
  // Every call has a new command id, as if yet another phone had sent its own label.
  const theirs = (label: string) =>
    conflictOf(
      repository.applyRemoteProjection(
        'test_run',
        { ...planned, label },
        { canonicalCommandId: createDevelopmentId('outbox') },
      ),
    );
  // The second version is pulled only after the first was settled, so the two conflicts follow
  // each other.
  await choose('keep_local', {}, (await theirs('Windy')).conflict);
  const { resolutionCommandId } = await choose('accept_remote', {}, (await theirs('Calm')).conflict);
  // Here accepting the server's version does queue a command: the phone's confirmed commands came
  // after the version chosen, so the server doesn't hold that one as its newest.
  expect(await repository.listOutstandingOutbox()).toContainEqual(
    expect.objectContaining({ id: resolutionCommandId }),
  );
});
