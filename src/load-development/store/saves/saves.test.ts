/*
 * Runs saves against a planned store that openShotStore fills with a run, a confirmed batch and a
 * template. The table of refusals hands a damaged or misplaced record to the repository, then
 * compares the snapshot and the queued commands with those taken before. The later tests cover
 * saves that succeed or are ignored: repeats, versions marked as pulled, a shot known from the
 * projection, and the queue of files. Whether a save counts as the owner's or the server's depends
 * on the PULLED options, and the same record can be refused one way and ignored the other.
 */
import { expect, test } from 'vitest';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../model/evidence/projection';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import type { DevelopmentRun, DevelopmentShot } from '../../model/records/run-types';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from '../../model/runs/reload-batches';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { createRun, createWorkspace, projectile, rifle } from '../../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { fingerprinted } from '../../model/values/fingerprint';
import { queueMediaTransfer } from '../queue/media-transfers';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { openPlannedStore, queuedCommands } from '../testing/open-store';
import { template } from '../testing/whole-workspace';

/**
 * Marks a save as coming from the server: nothing goes back to the outbox, and an older version is
 * passed over instead of raising an error.
 */
const PULLED = { enqueueOutbox: false };

/**
 * Replaces the shots of the first result, so earlier shots have to be passed again to survive.
 * Without them, the run would look as if observations had been removed.
 */
const withShots = (run: DevelopmentRun, ...shots: DevelopmentShot[]) =>
  updateDevelopmentPointResult(run, run.results[0]!.testPointId, { shots });

/** A store with a run, one shot and one batch that was loaded. */
async function openShotStore() {
  const store = await openPlannedStore();
  const { repository, revision, acknowledgement } = store;
  // The run before it had shots is returned too, since saving it over the stored one is how a test
  // tries to remove observations.
  const planned = createRun({ revision, acknowledgement });
  const run = withShots(planned, typedShot(1, 2700), importedVelocity(2, 2710));
  await repository.saveRun(run);
  // The first batch is stored only in its confirmed form. Its planned form serves as an outdated
  // version, and the second batch is never saved, so a test can point to a batch that the store
  // doesn't hold.
  const [planned1, planned2] = createDevelopmentReloadBatches({ revision, run });
  const batch = confirmDevelopmentReloadBatch({ batch: planned1!, actualRoundsLoaded: 5 });
  await repository.saveDevelopmentBatch(batch);
  await repository.saveTemplate(template);
  return { ...store, planned, run, plannedBatch: planned1!, otherBatch: planned2!, batch };
}

type Store = Awaited<ReturnType<typeof openShotStore>>;
/**
 * Gets the repository separately from the store, so that a row needing nothing else can ignore the
 * first argument.
 */
type Attempt = (store: Store, repository: SQLiteLoadDevelopmentRepository) => Promise<void>;

test.each<[string, Attempt]>([
  [
    'This rifle/projectile workspace already exists.',
    (_, repository) => repository.saveProfile({ ...createWorkspace(), id: 'made-elsewhere' }),
  ],
  [
    'A rifle/projectile workspace owner cannot be reassigned.',
    ({ profile }, repository) => {
      // Same profile id, different projectile key: the id is found, and what it stands for no
      // longer agrees.
      const other = { accountId: ACCOUNT, rifle, projectile: { ...projectile, key: 'another' } };
      return repository.saveProfile({ ...createRifleProjectileProfile(other), id: profile.id });
    },
  ],
  [
    'Rifle/projectile profile scope fingerprint is invalid.',
    ({ profile }, repository) => repository.saveProfile({ ...profile, scopeFingerprint: 'other' }),
  ],
  [
    'The target rifle/projectile workspace does not exist for this account.',
    (_, repository) =>
      repository.saveSafetyAcknowledgement(
        createDevelopmentSafetyAcknowledgement({ profile: { id: 'missing', accountId: ACCOUNT } }),
      ),
  ],
  [
    'Plan cannot be written across account boundaries.',
    ({ plan }, repository) => repository.savePlan({ ...plan, accountId: 'account-2' }),
  ],
  [
    'Run revision scope is invalid.',
    ({ run }, repository) => repository.saveRun({ ...run, planId: 'another' }),
  ],
  [
    'A run cannot be reassigned to another revision, step, or workspace.',
    ({ run }, repository) => repository.saveRun({ ...run, stepId: 'another' }),
  ],
  [
    'Raw shot observations are append-only and cannot be removed.',
    ({ planned }, repository) => repository.saveRun(planned),
  ],
  [
    'Development evidence run scope is invalid.',
    ({ revision, acknowledgement }, repository) => {
      const run = createRun({ revision, acknowledgement });
      const form = createDevelopmentEvidenceEnvelope({ run, kind: 'controlled_form', payload: {} });
      return repository.saveControlledIntakeAtomic(run, form);
    },
  ],
  [
    'Evidence projection event referenced a point outside its frozen run.',
    ({ run }, repository) => {
      // The old fingerprint is taken off and a new one made after the events change. Otherwise the
      // projection could be refused for its fingerprint before anyone looked at the test point.
      const { fingerprint, ...projection } = appendCapturedRunEvidenceProjection(
        createDevelopmentEvidenceProjection(run),
        run,
      );
      const events = projection.events.map((event) => ({ ...event, testPointId: 'another' }));
      return repository.saveEvidenceProjection(fingerprinted({ ...projection, events }));
    },
  ],
  [
    'Decision analysis scope is invalid.',
    ({ revision }, repository) => {
      // This analysis is built but never saved, so the decision refers to something that the store
      // can't find.
      const analysis = analysisWithCandidate(revision, 'point-1');
      return repository.saveDecision(
        createDevelopmentDecision({ analysis, decision: 'no_candidate_selected' }),
      );
    },
  ],
  [
    'Development batch fingerprint is invalid.',
    ({ batch }, repository) => repository.saveDevelopmentBatch({ ...batch, notes: 'Changed' }),
  ],
  [
    'Development batch confirmations are append-only and immutable.',
    ({ plannedBatch }, repository) => repository.saveDevelopmentBatch(plannedBatch),
  ],
  [
    'Development batch allocation scope is invalid.',
    ({ run, otherBatch }, repository) => {
      // The allocation itself is built in the regular way; what fails is its batch, which was
      // never stored.
      const [allocation] = createDevelopmentRunBatchAllocations({ run, batches: [otherBatch] });
      return repository.saveBatchAllocation(allocation!);
    },
  ],
  [
    'Personal templates cannot cross account boundaries.',
    (_, repository) => repository.saveTemplate({ ...template, accountId: null }),
  ],
])('refuses with "%s", and keeps what it held', async (refusal, attempt) => {
  // A new store for each row keeps one attempt from influencing the next.
  const store = await openShotStore();
  const { database, repository } = store;
  // Records and commands are compared together, because a refused save that still left a command
  // behind would send the server something that this store never accepted.
  const before = [await repository.loadSnapshot(), queuedCommands(database)];
  await expect(attempt(store, repository)).rejects.toThrow(refusal);
  expect([await repository.loadSnapshot(), queuedCommands(database)]).toEqual(before);
});

test('saving a finished record again is harmless, changing it is refused', async () => {
  const { database, repository, run } = await openShotStore();
  const exclusion = exclusionOf(run);
  await repository.saveDisposition(exclusion);
  // Taken after the first save, so the comparison below shows that the repeats queued nothing. The
  // template was already saved by openShotStore.
  const commands = queuedCommands(database);
  await repository.saveDisposition(exclusion);
  await repository.saveTemplate(template);
  expect(queuedCommands(database)).toEqual(commands);
  // Same id, different payload. This save isn't marked as pulled, so immutableInsert goes straight
  // to its refusal without comparing the portable content.
  await expect(repository.saveDisposition({ ...exclusion, note: 'Later' })).rejects.toThrow(
    `Immutable ld_dispositions record ${exclusion.id} cannot be changed.`,
  );
});

test("the server's older versions replace nothing and stop nothing", async () => {
  const { database, repository, run, plannedBatch, batch } = await openShotStore();
  // Started anew from the run, with no captured run appended to it, which makes it older than what
  // the store has.
  const older = createDevelopmentEvidenceProjection(run);
  const before = [await repository.loadSnapshot(), queuedCommands(database)];
  await repository.saveEvidenceProjection(older, PULLED);
  await repository.saveDevelopmentBatch(plannedBatch, PULLED);
  await repository.saveTemplate({ ...template, revision: 1, name: 'Old' }, PULLED);
  expect([await repository.loadSnapshot(), queuedCommands(database)]).toEqual(before);

  // The fingerprint covers the content, so it's left out here and computed again once the status
  // and time have changed. A batch that kept the old one would be refused as invalid.
  const { fingerprint, ...content } = batch;
  // Far enough ahead that the voided batch is later than the confirmed one, whatever the clock
  // says during the test.
  const updatedAt = '2099-01-01T00:00:00.000Z';
  const voided = fingerprinted({ ...content, status: 'voided' as const, updatedAt });
  await repository.saveDevelopmentBatch(voided, PULLED);
  await repository.saveTemplate({ ...template, revision: 3 }, PULLED);
  const { developmentBatches, templates } = await repository.loadSnapshot();
  expect([developmentBatches[0]?.status, templates[0]?.revision]).toEqual(['voided', 3]);
  // The projection that was quietly passed over as pulled is an error when it's saved as the
  // owner's own work.
  await expect(repository.saveEvidenceProjection(older)).rejects.toThrow('immutable and append-only');
});

test("another account's template of the same id is left alone", async () => {
  const { database } = await openShotStore();
  // Both repositories share one database. The template names the account that writes it, so the
  // refusal comes from the id already being held for the first account.
  const other = await createLoadDevelopmentRepository(database, 'account-2');
  await expect(other.saveTemplate({ ...template, accountId: 'account-2' })).rejects.toThrow(
    'Personal templates cannot cross account boundaries.',
  );
});

test('a shot that only the projection knows joins the run', async () => {
  const { repository, run } = await openShotStore();
  // This longer run is never saved. Its third shot reaches the store through the projection alone.
  const elsewhere = withShots(run, ...run.results[0]!.shots, importedVelocity(3, 2720));
  const projection = appendCapturedRunEvidenceProjection(createDevelopmentEvidenceProjection(run), elsewhere);
  await repository.saveEvidenceProjection(projection, PULLED);
  const { runs } = await repository.loadSnapshot();
  expect(runs[0]?.results[0]?.shots.map(({ velocityFps }) => velocityFps)).toEqual([2700, 2710, 2720]);
  // Taking in a shot from elsewhere isn't an edit made here, so the time of the last change stays.
  expect(runs[0]?.updatedAt).toBe(run.updatedAt);
});

test('queues a file once, follows it when it moves, and never takes another one for it', async () => {
  const { database, repository, run } = await openShotStore();
  const file = {
    profileId: run.rifleProjectileProfileId,
    recordType: 'evidence' as const,
    recordId: 'photo',
    contentHash: 'A'.repeat(64),
    mimeType: 'image/jpeg',
    localUri: 'file:///1.jpg',
  };
  // Reads the first row of the table without a filter, so null means that nothing was queued at
  // all.
  const queue = async (change: Partial<typeof file>) => {
    await repository.write((transaction) => queueMediaTransfer(transaction, { ...file, ...change }, ''));
    return database.first('SELECT local_uri, state, last_error FROM ld_media_transfers');
  };
  // An unusable place or hash is skipped without an error.
  expect(await queue({ localUri: ' ' })).toBeNull();
  expect(await queue({ contentHash: 'short' })).toBeNull();
  await queue({});
  // Sets up a transfer that has failed, to show that a new place for the same content makes it
  // pending again and clears the error.
  database.exec("UPDATE ld_media_transfers SET state = 'too_large', last_error = 'Too large'");
  const moved = { local_uri: 'file:///2.jpg', state: 'pending', last_error: null };
  expect(await queue({ localUri: 'file:///2.jpg' })).toEqual(moved);
  // Other content under the same record doesn't take over the row: it still shows the second
  // place.
  expect(await queue({ localUri: 'file:///3.jpg', contentHash: 'B'.repeat(64) })).toEqual(moved);
  database.exec("UPDATE ld_media_transfers SET state = 'uploaded'");
  // After the upload the place is still followed, from 2.jpg back to 1.jpg, but the state stays
  // uploaded, so the file isn't sent again.
  expect(await queue({})).toEqual({ ...moved, local_uri: 'file:///1.jpg', state: 'uploaded' });
});
