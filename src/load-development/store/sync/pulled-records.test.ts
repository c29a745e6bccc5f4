/*
 * Runs a repository on an in-test database and hands it records as the server would, to see what
 * the phone keeps, what it queues and what it refuses. Records go in through
 * `applyRemoteProjection`, and the tests then read the outcome, `loadSnapshot` and the outbox. The
 * command id decides the path: an id from the phone's own outbox or one with a matching receipt is
 * answered from what is held, and another one is weighed against the stored record. Each test
 * opens its own store, so receipts and queued commands never carry over from one to the next.
 */
import { expect, test } from 'vitest';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../model/evidence/projection';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import { createRifleProjectileProfile, type RifleEntry } from '../../model/plans/workspace';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
} from '../../model/runs/reload-batches';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { createDevelopmentId } from '../../model/values/ids';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { damagedRevisions } from '../testing/damaged-revisions';
import { emptyDatabase, openPlannedStore, queuedCommands } from '../testing/open-store';
import { photoOf, wholeWorkspace } from '../testing/whole-workspace';
import type { CanonicalProjectionReceipt } from './receipts';

/** Hands the phone all that the server keeps, as it comes, and tells what became of it. */
async function pullAll(repository: SQLiteLoadDevelopmentRepository, whole: LoadDevelopmentSnapshot) {
  const outcomes: string[] = [];
  for (const name of COLLECTIONS) {
    const { pulledAs } = RECORD_KINDS[name];
    // A kind without `pulledAs` gives an empty list, so the `!` on the next line holds. Such
    // records are skipped without a trace in the outcomes.
    for (const record of pulledAs ? whole[name] : []) {
      const { outcome } = await repository.applyRemoteProjection(pulledAs!, { ...record });
      outcomes.push(`${name} ${outcome}`);
    }
  }
  return outcomes;
}

test("takes over another phone's records once, and sends nothing back", async () => {
  const database = emptyDatabase();
  const repository = await createLoadDevelopmentRepository(database, ACCOUNT);
  // Accepted loads can't come as projections, as the table of refusals further down shows. Left
  // in, they would be expected in the snapshot and never arrive.
  const whole = { ...wholeWorkspace(), acceptedLoads: [] };
  expect(await pullAll(repository, whole)).toContain('plans applied');
  const { evidence, ...others } = await repository.loadSnapshot();
  // Puts the expected evidence in place of the loaded one, so that equality covers all other
  // collections. Evidence itself is compared by number only.
  expect({ ...others, evidence: whole.evidence }).toEqual(whole);
  expect(evidence).toHaveLength(whole.evidence.length);
  const again = await pullAll(repository, whole);
  // No command id is given, so no receipt can answer the second pull. Kinds with `versions` then
  // say "identical", while kinds that never change say "applied" again. The comparison also fixes
  // the order, and one such record for each of these kinds.
  const mayChange = COLLECTIONS.filter((name) => RECORD_KINDS[name].versions);
  expect(again.filter((outcome) => outcome.endsWith('identical'))).toEqual(
    mayChange.map((name) => `${name} identical`),
  );
  expect(queuedCommands(database)).toEqual([]);
  expect(await repository.listPendingMediaTransfers()).toEqual([]);
});

test("the phone's own older version stops nothing and replaces nothing", async () => {
  const { repository, plan } = await openPlannedStore();
  // Saved after the plan was created, so the plain `plan` is now an older version that the phone
  // itself once had.
  const paused = { ...plan, status: 'paused' as const };
  await repository.savePlan(paused);
  const pull = (canonicalCommandId?: string) =>
    repository.applyRemoteProjection('development_plan', { ...plan }, { canonicalCommandId });
  const [created] = (await repository.listOutbox()).filter(({ entityType }) => entityType === 'plan');
  // At last another phone goes back to it from something that this one has never seen.
  for (const id of [undefined, created!.id, createDevelopmentId('outbox')]) {
    // The three rounds take different ways: without an id no receipt is written, the phone's own
    // id is found in the outbox, and a new id is weighed against the stored plan. The fingerprint
    // is of the paused plan each time, because the result tells what the phone holds and not what
    // was sent.
    expect(await pull(id)).toEqual({
      outcome: 'identical',
      entityType: 'development_plan',
      entityId: plan.id,
      fingerprint: developmentFingerprint(paused),
    });
  }
  expect((await repository.loadSnapshot()).plans).toEqual([paused]);
});

/** A phone in use, and a way to show it a version of a record under a new command of the server's. */
async function openFollower() {
  const store = await openPlannedStore();
  const { repository } = store;
  // The default is evaluated at each call, so every call without an id counts as a new command and
  // no earlier receipt can answer it.
  const show = (entityType: string, record: object, canonicalCommandId = createDevelopmentId('outbox')) =>
    repository.applyRemoteProjection(entityType, { ...record }, { canonicalCommandId });
  return { ...store, show };
}

test('a phone on which nothing was changed follows the server, and gives up no shot', async () => {
  const { database, repository, revision, acknowledgement, show } = await openFollower();
  // Both versions grow from this run: the server shows it empty first, then with one shot.
  const planned = createRun({ revision, acknowledgement });
  const [{ testPointId }] = planned.results as [DevelopmentPointResult];
  const shots = { shots: [typedShot(1, 2700)], actualShotsFired: 1 };
  const shot = updateDevelopmentPointResult(planned, testPointId, shots);
  await show('test_run', planned);
  expect((await show('test_run', shot)).outcome).toBe('applied');
  const queue = queuedCommands(database);
  // An older app has left the shot out.
  await show('test_run', { ...planned, notes: 'Gusts' });
  // The merge takes the new notes and keeps the shot. Taking the pulled version as it is would
  // have lost a measurement that can't be repeated.
  expect((await repository.loadSnapshot()).runs).toEqual([{ ...shot, notes: 'Gusts' }]);
  // The merged run now says more than the server's version, so exactly one command is queued to
  // tell it. The earlier two pulls queued nothing that would show here, as `queue` was read after
  // them.
  expect(queuedCommands(database)).toEqual([...queue, 'continue_test_run']);
  await expect(show('test_run', { ...shot, stepId: 'another' })).rejects.toThrow(
    'A run cannot be reassigned',
  );
});

test('versions that were only saved at other times are equal', async () => {
  const { repository, profile, plan, show } = await openFollower();
  // Far ahead on purpose: if time alone made a version newer, both records would be replaced.
  const later = { updatedAt: '2099-01-01T00:00:00.000Z' };
  const outcomes = [
    await show('development_plan', { ...plan, ...later }),
    await show('rifle_projectile_profile', { ...profile, ...later, createdAt: later.updatedAt }),
  ];
  expect(outcomes.map(({ outcome }) => outcome)).toEqual(['identical', 'identical']);
  const { plans, profiles } = await repository.loadSnapshot();
  // The held records keep their own times too, so an equal version isn't written over them.
  expect([plans, profiles]).toEqual([[plan], [profile]]);
});

test('a workspace that two phones opened is no question, whatever they knew of the rifle then', async () => {
  const open = (members: Partial<RifleEntry>) =>
    createRifleProjectileProfile({ accountId: ACCOUNT, rifle: { ...rifle, ...members }, projectile });
  const known = open({ barrelRoundCount: 40 });
  const unknown = open({ name: 'Old ridge rifle', calibre: null });
  // Each phone may be the one that opened the workspace first, so both directions are tried on a
  // fresh database.
  for (const [here, there] of [
    [known, unknown],
    [unknown, known],
  ] as const) {
    const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
    await repository.saveProfile(here);
    const canonicalCommandId = createDevelopmentId('outbox');
    const metadata = { canonicalCommandId, isFirstTold: true };
    // A conflict would reject this call, so awaiting it already proves that the owner isn't asked.
    await repository.applyRemoteProjection('rifle_projectile_profile', { ...there }, metadata);
    // The known calibre survives in both directions: `null` never overwrites it, and it fills the
    // gap where `null` was held. The one-element array also proves that no second profile was
    // made.
    expect((await repository.loadSnapshot()).profiles).toMatchObject([{ rifle: { calibre: rifle.calibre } }]);
  }
});

test("the phone's own command is known by its id, and needn't go again", async () => {
  const { repository, plan, show } = await openFollower();
  const [created] = (await repository.listOutbox()).filter(({ entityType }) => entityType === 'plan');
  // The changed title shows that the id alone decides: the outbox is searched before the version
  // is compared, and the stored plan is returned.
  expect((await show('development_plan', { ...plan, title: 'Unread' }, created!.id)).outcome).toBe(
    'identical',
  );
  expect((await repository.loadSnapshot()).plans).toEqual([plan]);
  // Being shown by the server settles the command as delivered, even though no reply to a sending
  // was ever noted here.
  expect((await repository.listOutbox()).map(({ id }) => id)).not.toContain(created!.id);
});

test('no earlier version goes behind a later one that a phone with the same data has sent', async () => {
  const { repository, plan } = await openPlannedStore();
  for (const status of ['paused', 'complete', 'active'] as const)
    await repository.savePlan({ ...plan, status });
  const queued = async () =>
    (await repository.listOutstandingOutbox()).filter(({ entityType }) => entityType === 'plan');
  // The last two commands for the plan: the server will show the first of them, and the other is
  // the newest change.
  const [sent, last] = (await queued()).slice(-2);
  const metadata = { canonicalCommandId: sent!.id };
  await repository.applyRemoteProjection('development_plan', JSON.parse(sent!.payloadJson), metadata);
  // The shown command is delivered and those queued before it are withdrawn. If they stayed, they
  // would be sent after it and put an older status on top; only the newest still has to go.
  expect(await queued()).toEqual([last]);
});

test('a workspace that repeats a rifle and projectile stays on the server with all its records', async () => {
  const { database, repository } = await openPlannedStore();
  const before = await repository.loadSnapshot();
  const rows = () => database.all('SELECT * FROM ld_canonical_projection_receipts');
  // Replacing the id in the JSON text changes the profile and every reference to it together. The
  // result is a consistent workspace with the same rifle and projectile under another id.
  const whole: LoadDevelopmentSnapshot = JSON.parse(
    JSON.stringify(wholeWorkspace()).replaceAll(before.profiles[0]!.id, createDevelopmentId('profile')),
  );
  const refusals = new Set<string>();
  for (const name of COLLECTIONS) {
    // Shared kinds are left out, because the refusals below concern records that belong to a
    // workspace.
    for (const record of RECORD_KINDS[name].isShared ? [] : whole[name]) {
      const canonicalCommandId = createDevelopmentId('outbox');
      const pull =
        name === 'acceptedLoads'
          ? repository.saveAcceptedLoad(record as AcceptedLoad, { enqueueOutbox: false })
          : repository.applyRemoteProjection(
              RECORD_KINDS[name].pulledAs!,
              { ...record },
              { canonicalCommandId },
            );
      // Turns each result into text, so one record that gets through adds "taken over" and breaks
      // the comparison below.
      refusals.add(
        await pull.then(
          () => 'taken over',
          ({ message }: Error) => message,
        ),
      );
    }
  }
  // A set keeps the order of insertion, so this also shows that the profile is tried before what
  // depends on it. Once it is refused, the rest find no workspace.
  expect([...refusals]).toEqual([
    `This rifle/projectile workspace already exists. “${whole.profiles[0]!.name}” of another phone stays on the server.`,
    'The target rifle/projectile workspace does not exist for this account. Its records stay on the server.',
  ]);
  expect(await repository.loadSnapshot()).toEqual(before);
  // The save throws before a receipt is written. With a receipt, the next showing would count as
  // seen and the record would never be tried again.
  expect(rows()).toEqual([]);
});

test('a damaged revision or run stays on the server, and is named', async () => {
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
  const whole = wholeWorkspace();
  const [revision] = whole.revisions;
  const [run] = whole.runs;
  const refused = async (pulledAs: string, damaged: object, name: string) =>
    expect(repository.applyRemoteProjection(pulledAs, { ...damaged })).rejects.toThrow(
      `“${name}” is damaged and can’t be shown. It stays on the server.`,
    );
  // The check for wholeness comes before the save, so an empty database will do: no profile or
  // plan has to exist for the damage to be reported.
  for (const [, damaged] of damagedRevisions(revision!)) {
    await refused('plan_revision', damaged, 'Find the charge');
  }
  await refused('test_run', { ...run, results: undefined }, run!.label);
});

test('a load that was accepted elsewhere arrives once its decision is known', async () => {
  const { database, repository } = await openPlannedStore();
  // The planned store has its profile already, so only the records that hang on it are pulled.
  const whole = { ...wholeWorkspace(), profiles: [] };
  const [load] = whole.acceptedLoads;
  const take = () => repository.saveAcceptedLoad(load!, { enqueueOutbox: false });
  await expect(take()).rejects.toThrow('does not match its retained decision');
  const queue = queuedCommands(database);
  await pullAll(repository, { ...whole, acceptedLoads: [] });
  await take();
  // Repeated on purpose: a sync that was cut short brings the load again, which must neither fail
  // nor add a second one.
  await take();
  expect((await repository.loadSnapshot()).acceptedLoads).toEqual([load]);
  expect(queuedCommands(database)).toEqual(queue);
});

test("a command that is part of what was restored isn't applied again", async () => {
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
  const whole = wholeWorkspace();
  const [run] = whole.runs;
  // An earlier state of the run. The receipt carries its fingerprint, while the restored workspace
  // holds the later state.
  const planned = { ...run!, status: 'planned', notes: 'As it began' };
  const commandId = 'a3c1f0de-1111-4222-8333-444455556666';
  const receipt: CanonicalProjectionReceipt = {
    accountId: ACCOUNT,
    commandId,
    entityType: 'test_run',
    entityId: run!.id,
    snapshotFingerprint: developmentFingerprint(planned),
  };
  await repository.restoreCanonicalOwnerSnapshotAtomic(whole, [receipt]);
  const pull = (version: object, canonicalCommandId: string) =>
    repository.applyRemoteProjection('test_run', { ...version }, { canonicalCommandId });
  // Spaces and upper case are removed before the lookup, so this is the same command. The receipt
  // matches, and the answer carries the fingerprint of the run that is held, not of the planned
  // one sent.
  expect(await pull(planned, ` ${commandId.toUpperCase()}`)).toMatchObject({
    outcome: 'identical',
    fingerprint: developmentFingerprint(run),
  });
  // Same command, other content: the fingerprint differs from the one in the receipt, so the pull
  // is refused although the phone holds exactly this run.
  await expect(pull(run!, commandId)).rejects.toThrow(
    'does not match its imported canonical command receipt.',
  );
  await expect(pull(run!, '')).rejects.toThrow('projection command ID is invalid.');
});

test('a command that the server had lost may say something newer when it is told again', async () => {
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
  const [profile] = wholeWorkspace().profiles;
  const canonicalCommandId = 'a3c1f0de-1111-4222-8333-444455556666';
  // Each day gives other notes and another time, hence another fingerprint, under one unchanged
  // command id.
  const pull = (day: number, isReadAnew: boolean) =>
    repository.applyRemoteProjection(
      'rifle_projectile_profile',
      { ...profile!, notes: `Day ${day}`, updatedAt: `2031-01-0${day}T00:00:00.000Z` },
      { canonicalCommandId, isReadAnew },
    );
  await pull(1, false);
  await expect(pull(2, false)).rejects.toThrow('canonical command receipt');
  // With `isReadAnew` the differing receipt counts as outdated: the version is weighed as new and
  // its receipt replaces the first. That is why the next call matches without the flag.
  expect((await pull(2, true)).outcome).toBe('applied');
  expect((await pull(2, false)).outcome).toBe('identical');
});

test('two phones that added shots to one run keep those of both', async () => {
  const { repository, revision, acknowledgement } = await openPlannedStore();
  const planned = createRun({ revision, acknowledgement });
  // Both phones start from the same planned run and add a shot numbered 1, each from its own file.
  const withVelocity = (fps: number, file: string) =>
    updateDevelopmentPointResult(planned, planned.results[0]!.testPointId, {
      shots: [importedVelocity(1, fps, file)],
    });
  await repository.saveRun(withVelocity(2700, 'here'));
  const there = appendCapturedRunEvidenceProjection(
    createDevelopmentEvidenceProjection(planned),
    withVelocity(2650, 'there'),
  );
  const pull = () => repository.applyRemoteProjection('raw_observation', { ...there });
  expect((await pull()).outcome).toBe('applied');
  expect((await pull()).outcome).toBe('identical');
  const { runs, evidenceProjections } = await repository.loadSnapshot();
  // The phone's own shot stays first and the other is added behind it. The second pull has added
  // neither a shot nor an event.
  expect(runs[0]?.results[0]?.shots.map(({ velocityFps }) => velocityFps)).toEqual([2700, 2650]);
  expect(evidenceProjections[0]?.events).toHaveLength(2);
});

test('two phones that loaded for one test point, or revised one plan, keep the work of both', async () => {
  const { repository, plan, revision, acknowledgement } = await openPlannedStore();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  const [batch] = createDevelopmentReloadBatches({ revision, run });
  const loaded = (actualRoundsLoaded: number, loadedAt: string) =>
    confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded, loadedAt });
  await repository.saveDevelopmentBatch(loaded(5, '2099-01-02'));
  await repository.applyRemoteProjection('development_batch', { ...loaded(3, '2099-01-01') });

  const revise = (title: string) =>
    reviseDevelopmentPlan({ plan, current: revision, patch: { title }, changeReason: title }).revision;
  await repository.saveRevision(revise('Here'));
  await repository.applyRemoteProjection('plan_revision', { ...revise('There') });
  const { developmentBatches, revisions } = await repository.loadSnapshot();
  // The later loading, 5 rounds, stands as the current number although the one of 3 arrived after
  // it. Confirmations follow the time of loading, not of arrival.
  expect(developmentBatches[0]).toMatchObject({
    actualRoundsLoaded: 5,
    confirmations: [{ actualRoundsLoaded: 3 }, { actualRoundsLoaded: 5 }],
  });
  // Sorted, because only the presence of all three matters: the first revision and the two that
  // were both made from it.
  expect(revisions.map(({ title }) => title).sort()).toEqual(['Find the charge', 'Here', 'There']);
});

test('a photo that lies elsewhere on another phone is the same evidence', async () => {
  const { repository, revision, acknowledgement } = await openPlannedStore();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  const photo = photoOf(run);
  await repository.saveEvidence(photo);
  const pull = (payload: object) =>
    repository.applyRemoteProjection('raw_observation', {
      ...photo,
      payload: { ...photo.payload, ...payload },
    });
  await pull({ durableOriginalUri: 'file:///other-phone/photo.jpg' });
  // The held photo keeps its own path, since the other phone's file can't be opened here.
  expect((await repository.loadSnapshot()).evidence).toEqual([photo]);
  // Only the place of the file may differ. A changed caption alters the evidence itself and is
  // refused.
  await expect(pull({ caption: 'Changed' })).rejects.toThrow('Immutable ld_evidence record');
});

// Each row is laid over a valid plan and stops at another check: the owner, the blank id after
// trimming, the lookup of the type, and the workspace that the save requires.
test.each([
  ['development_plan', { accountId: 'account-2' }, 'cannot be written across account boundaries.'],
  ['development_plan', { id: ' ' }, 'Remote development_plan projection omitted its entity ID.'],
  ['accepted_load', {}, 'Unsupported remote Load Development projection accepted_load.'],
  ['plan_branch', { rifleProjectileProfileId: 'other' }, 'workspace does not exist for this account.'],
])('refuses a pulled %s with %j', async (entityType, members, refusal) => {
  const { repository, plan } = await openPlannedStore();
  const pull = repository.applyRemoteProjection(entityType, { ...plan, ...members });
  await expect(pull).rejects.toThrow(refusal);
});

test('of two versions that were saved in the same millisecond all phones keep the same', async () => {
  const [template] = wholeWorkspace().templates;
  // Only the status differs, so both versions have the same times and these can't decide.
  const versions = ['withdrawn', 'pending_moderation'].map((publicationStatus) => ({
    ...template,
    publicationStatus,
  }));
  // The copy matters: `reverse` works in place, and without it both rounds would run in the same
  // order.
  for (const order of [versions, [...versions].reverse()]) {
    const repository = await createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);
    for (const version of order) {
      const canonicalCommandId = createDevelopmentId('outbox');
      await repository.applyRemoteProjection('workflow_template_version', version, { canonicalCommandId });
    }
    expect((await repository.loadSnapshot()).templates).toMatchObject([{ publicationStatus: 'withdrawn' }]);
  }
});
