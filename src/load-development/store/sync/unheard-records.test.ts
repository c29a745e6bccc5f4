/*
 * Checks what a phone puts into its outbox again when the server's history turns out to lack
 * something. Most tests start from a store whose outbox was delivered in full, with `heard`
 * standing for that history. They take marks out of this set or change the phone's records, and
 * then compare what `queued` gives. The set is shared and not copied, so it has to be altered
 * before `queued` is called. The last test goes another way and restores a whole workspace into an
 * empty database.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../model/evidence/projection';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import type { DevelopmentRun } from '../../model/records/run-types';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createRun } from '../../model/testing/plan-fixture';
import { importedVelocity } from '../../model/testing/shot-fixture';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { emptyDatabase, openPlannedStore } from '../testing/open-store';
import { FILE_HASH, photoOf, wholeWorkspace } from '../testing/whole-workspace';

/**
 * The outbox and the server have different words for a kind: a photo is sent as `evidence` and
 * pulled as `raw_observation`. The history speaks the server's words, so names are translated
 * before they go into `heard`.
 */
const SERVER_WORDS = new Map(
  COLLECTIONS.map((name) => [RECORD_KINDS[name].command.entityType, RECORD_KINDS[name].pulledAs]),
);

/** A phone that has sent all that it holds, and what the server's history says of that. */
async function openSentStore() {
  const store = await openPlannedStore();
  const { database, repository, revision, acknowledgement } = store;
  const run = createRun({ revision, acknowledgement });
  const photo = photoOf(run);
  await repository.saveRun(run);
  await repository.saveEvidence(photo);
  const renamed = { ...run, label: 'Windy' };
  await repository.saveRun(renamed);
  // Holds three marks for a command, because kinds are looked up differently. A record joined from
  // entries needs its name with the fingerprint. Others need their name, and those with versions
  // also the id of the command last sent or shown.
  const heard = new Set<string>();
  const send = async () => {
    const outbox = await repository.listOutstandingOutbox(500);
    for (const { id, entityType, entityId, payloadJson } of outbox) {
      const name = `${SERVER_WORDS.get(entityType)}:${entityId}`;
      heard
        .add(id)
        .add(name)
        .add(`${name} ${developmentFingerprint(JSON.parse(payloadJson))}`);
      await repository.markOutboxDelivered(id);
    }
    return outbox.map(({ id }) => id);
  };
  const sent = await send();
  // The transfer now counts as done, so a file that is pending later was put back by the code
  // under test.
  await repository.markMediaTransfer('evidence', photo.id, 'uploaded');
  /** What goes to the server after it was compared with the phone. */
  const queued = async () => {
    // A repository opened anew on the same database has just what was stored to go by, as after a
    // restart.
    await (await createLoadDevelopmentRepository(database, ACCOUNT)).queueUnheardRecords(heard);
    const outbox = await repository.listOutstandingOutbox(500);
    return outbox.map(({ entityType, payloadJson }) => [entityType, JSON.parse(payloadJson)]);
  };
  return { ...store, run, renamed, photo, heard, sent, queued };
}

test('a server that knows everything is told nothing', async () => {
  const { queued } = await openSentStore();
  expect(await queued()).toEqual([]);
});

test('what a server has lost of this phone goes to it again as it is now, once', async () => {
  const { renamed, heard, sent, queued } = await openSentStore();
  // Of the run it still has the first version.
  heard.delete(sent.at(-1)!);
  // The run's name is still in `heard`. What gives the loss away is that the id of its last
  // delivered command is gone.
  expect(await queued()).toEqual([['run', renamed]]);
  // The run waits already, so asking again leaves one entry and not two.
  expect(await queued()).toEqual([['run', renamed]]);
});

test('what it has lost of other phones goes to it, too, with its files', async () => {
  const { repository, plan, photo, heard, queued } = await openSentStore();
  const canonicalCommandId = createDevelopmentId('outbox');
  const paused = { ...plan, status: 'paused' };
  await repository.noteShownCommands([...heard]);
  // This command id is not put into `heard`, so the server showed the plan's new version once and
  // no longer has it.
  await repository.applyRemoteProjection('development_plan', paused, { canonicalCommandId });
  const localUri = 'file:///here/photo.jpg';
  const { id: recordId } = photo;
  // The location is matched to the transfer by account, type, id and content hash. If one
  // differed, the transfer would keep the address that it had.
  const file = { accountId: ACCOUNT, recordType: 'evidence', recordId, contentHash: FILE_HASH } as const;
  await repository.saveMediaLocation({ ...file, localUri });
  heard.delete(`raw_observation:${recordId}`);
  expect(await queued()).toEqual([
    ['plan', paused],
    ['evidence', photo],
  ]);
  expect(await repository.listPendingMediaTransfers()).toMatchObject([{ recordId, localUri }]);
});

test('a file that was sent after the last change that the server still has goes again', async () => {
  const { repository, renamed, photo, heard, sent, queued } = await openSentStore();
  await queued();
  expect(await repository.listPendingMediaTransfers()).toEqual([]);
  // The renamed run becomes the first lost change. Files uploaded at or after the last held change
  // before it count as lost, and the photo is one.
  heard.delete(sent.at(-1)!);
  // The phone may have sent more before it knew.
  await new Promise((resolve) => setTimeout(resolve, 5));
  // The pause gives this change a later time than the lost one, so it isn't taken for the last
  // change before the loss. Otherwise the photo's upload would seem older than that and stay done.
  await repository.saveRun({ ...renamed, label: 'Calm' });
  for (const { id } of await repository.listOutstandingOutbox()) {
    heard.add(id);
    await repository.markOutboxDelivered(id);
  }
  await queued();
  expect(await repository.listPendingMediaTransfers()).toMatchObject([{ recordId: photo.id }]);
});

/** The run with one round of the file, and what a phone tells of that. */
function imported(run: DevelopmentRun, velocityFps: number, file: string) {
  const shots = [importedVelocity(1, velocityFps, file)];
  const shot = updateDevelopmentPointResult(run, run.results[0]!.testPointId, { shots });
  const projection = appendCapturedRunEvidenceProjection(createDevelopmentEvidenceProjection(run), shot);
  return { run: shot, projection: { ...projection } };
}

test('what another phone added to a record goes to it, too, though it knows the record', async () => {
  const { repository, run, queued, heard } = await openSentStore();
  await repository.noteShownCommands([...heard]);
  await repository.applyRemoteProjection('raw_observation', imported(run, 2700, 'theirs').projection);
  // The name alone is known, without a fingerprint. For a joined record that isn't enough, as the
  // name doesn't tell which entries the server holds.
  heard.add(`raw_observation:${run.id}`);
  expect(await queued()).toMatchObject([['evidence_projection', { events: [{ velocityFps: 2700 }] }]]);
});

test('and it goes once, with what this phone added and hasn’t sent yet', async () => {
  const { repository, renamed, queued } = await openSentStore();
  await repository.saveRun(imported(renamed, 2710, 'ours').run);
  await repository.applyRemoteProjection('raw_observation', imported(renamed, 2700, 'theirs').projection);
  const told = await queued();
  const projections = told.filter(([entityType]) => entityType === 'evidence_projection');
  // One event from here and one from the other phone make two. The waiting command held just the
  // first, so it is withdrawn and the whole record queued in its place.
  expect(projections.map(([, { events }]) => events.length)).toEqual([2]);
  expect(await queued()).toEqual(told);
});

test('a revision goes behind the one that it was made of, whatever the clocks said', async () => {
  const { repository, plan, branch, revision, queued, heard } = await openSentStore();
  // Sets the clock an hour before the first revision was made, so the second one bears the earlier
  // date. Its number has to decide the order.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(revision.createdAt) - 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  const given = { plan, current: revision, patch: { title: 'Again' }, changeReason: 'Again' };
  await repository.savePlanBundle({ ...reviseDevelopmentPlan(given), branch });
  // With nothing left waiting, both revisions are queued anew in the same pass.
  for (const { id } of await repository.listOutstandingOutbox()) await repository.markOutboxDelivered(id);
  heard.clear();
  const sent = (await queued()).filter(([entityType]) => entityType === 'revision');
  expect(sent.map(([, { revisionNumber }]) => revisionNumber)).toEqual([1, 2]);
});

test('what waits to be sent goes behind what it speaks of', async () => {
  const { repository, run, queued, heard } = await openSentStore();
  await repository.saveRun({ ...run, label: 'Calm' });
  heard.clear();
  const sent = await queued();
  const placeOf = (type: string) => sent.findIndex(([entityType]) => entityType === type);
  // The run waited before the revision was queued again. It has to be moved to the end of the
  // outbox, or it would arrive ahead of the revision that it names.
  expect(placeOf('revision')).toBeLessThan(placeOf('run'));
  expect(sent.filter(([entityType]) => entityType === 'run')).toMatchObject([['run', { label: 'Calm' }]]);
});

test('what other phones may have seen before it was lost goes under a new name', async () => {
  const { repository, run, queued, heard } = await openSentStore();
  await repository.saveRun({ ...run, label: 'Calm' });
  const outstanding = async () => (await repository.listOutstandingOutbox()).map(({ id }) => id);
  const outboxIds = await outstanding();
  const push = { transactionId: 'push', outboxIds };
  await repository.prepareSyncTransaction({ ...push, requestBodyJson: '{}' });
  // After a rejected push the command waits again, but it counts as tried and its id may have been
  // seen elsewhere.
  await repository.rejectSyncTransaction({ ...push, receiptJson: '{}' });
  expect(await queued()).toMatchObject([['run', { label: 'Calm' }]]);
  const renamed = await outstanding();
  expect(renamed).not.toEqual(outboxIds);
  heard.add(renamed[0]!);
  await queued();
  // The new id is in `heard` now and its count of attempts is back at zero, so it keeps its name.
  expect(await outstanding()).toEqual(renamed);
});

test('a restored phone tells the server of a workspace that it knows by its name alone', async () => {
  const whole = wholeWorkspace();
  const [profile] = whole.profiles;
  // A receipt whose command id equals the entity's own id doesn't count as having been told, hence
  // a fresh id here.
  const told = {
    accountId: ACCOUNT,
    commandId: createDevelopmentId('outbox'),
    entityType: 'rifle_projectile_profile',
    entityId: profile!.id,
    snapshotFingerprint: developmentFingerprint(profile),
  };
  for (const [receipts, queued] of [
    [[], [profile!.id]],
    [[told], []],
  ] as const) {
    const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
    await repository.restoreCanonicalOwnerSnapshotAtomic(whole, receipts);
    // Queues profiles and nothing else of the workspace. Without a receipt that is one entry, with
    // it none.
    await repository.queueUntoldWorkspaces();
    const outbox = await repository.listOutstandingOutbox();
    expect(outbox.map(({ entityId }) => entityId)).toEqual(queued);
  }
});
