/*
 * Breaks each kind of save at every one of its statements and checks that the store then holds
 * either all of it or none. A scene prepares a database and names the works to try on it; a clean
 * run of each work gives the expected contents and the number of statements. Each trial then
 * starts from a fresh copy of the prepared file, fails once, is opened again and compared as text.
 * The trials share one phone and its files, so each start must be followed by a stop before the
 * next.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWorld } from '../../account/record-sync/testing/world';
import type { DatabaseConnection } from '../../platform/database-connection';
import { createDevelopmentPortableRestorePlan } from '../archive/restore-plan';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import { setDevelopmentRunStatus, updateDevelopmentPointResult } from '../model/runs/runs';
import { createRun, createWorkspace } from '../model/testing/plan-fixture';
import { importedImpact, importedVelocity, typedShot } from '../model/testing/shot-fixture';
import { createDevelopmentId } from '../model/values/ids';
import { LoadDevelopmentCommitNotAppliedError } from './plan-commits/commit-identity';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from './repository';
import { ACCOUNT } from './testing/account';
import { createFailingPhone, type Fault } from './testing/failing-phone';
import { draftOf } from './testing/plan-draft';
import { archiveOf, createRestoreFolder } from './testing/portable-archive';
import { createReadyBundle } from './testing/ready-plan';
import { template, wholeWorkspace } from './testing/whole-workspace';

const phone = createFailingPhone();
afterAll(phone.erase);

// What is done again is the same to the millisecond.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => vi.useRealTimers());

const open = (database: DatabaseConnection) => createLoadDevelopmentRepository(database, ACCOUNT);

type Work = (repository: SQLiteLoadDevelopmentRepository, database: DatabaseConnection) => Promise<unknown>;

/** What a phone holds, and what is done on it next. */
interface Scene {
  /**
   * Makes the state that each work starts from. It runs once for a scene, and its file is copied
   * for every trial.
   */
  prepare: Work;
  works: Record<string, Work>;
}

/** Somebody who develops loads on this phone. */
function workingPhone(seed: number): Scene {
  // All records are made here, outside the works. The clean run, the failing one and the
  // repetition thus save the same ids and values, and their contents can be compared.
  const { between, pick, chance } = createWorld(seed);
  const profile = createWorkspace();
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const bundle = createReadyBundle(profile, acknowledgement);
  const { plan, branch, revision } = bundle;
  const title = `Edited ${seed}`;
  const draft = draftOf(revision, { title }, between(1, 9));
  const edited = reviseDevelopmentPlan({ plan, current: revision, patch: { title }, changeReason: 'Edited' });

  const another = createReadyBundle(profile, acknowledgement);
  const planned = createRun({ revision, acknowledgement });
  const kinds = [typedShot(1, 2700), importedVelocity(1, 2710), importedImpact(1, 3, -4)];
  // One to three shots of mixed kinds, with ids of their own, since the same kind may be picked
  // twice.
  const shots = Array.from({ length: between(1, 3) }, (_, i) => ({ ...pick(kinds)!, id: `shot-${i}` }));
  const shot = updateDevelopmentPointResult(planned, planned.results[0]!.testPointId, { shots });
  const run = chance(0.5) ? shot : setDevelopmentRunStatus(shot, 'stopped');
  const form = createDevelopmentEvidenceEnvelope({
    run,
    kind: 'controlled_form',
    payload: { sourceUri: 'file:///form.jpg' },
  });
  const works: Record<string, Work> = {
    'a new plan': (repository) => repository.savePlanBundle(another),
    'an edited plan': (repository) =>
      repository.savePlanBundleAndDeleteEditorDraft({ ...edited, branch }, draft),
    'a run': (repository) => repository.saveRun(run),
    'a form and its run': (repository) => repository.saveControlledIntakeAtomic(run, form),
  };
  return {
    works,
    // The edited plan needs its first revision and the draft that it deletes, and the run is
    // already stored as planned, so that saving it later is a change and not a first save.
    async prepare(repository) {
      await repository.saveProfile(profile);
      await repository.saveSafetyAcknowledgement(acknowledgement);
      await repository.savePlanBundle(bundle);
      await repository.savePlanEditorDraft(draft);
      await repository.saveRun(planned);
    },
  };
}

/** Somebody who has only just signed in on it. */
function newPhone(): Scene {
  const whole = wholeWorkspace();
  const archive = archiveOf(whole);
  return {
    prepare: (repository) => repository.saveTemplate(template),
    works: {
      'a whole account': (repository) => repository.restoreCanonicalOwnerSnapshotAtomic(whole),
      'an archive': async (repository) => {
        // Read within the work, because the restore plan depends on what the store holds at that
        // moment, also when the work is done again.
        const currentSnapshot = await repository.loadSnapshot();
        const plan = createDevelopmentPortableRestorePlan({ archive, currentSnapshot });
        await repository.restorePortableArchiveAtomic(archive, plan, createRestoreFolder().stage);
      },
    },
  };
}

/** Somebody who has renamed a plan on two phones, and added shots to one run. */
function pairedPhone(seed: number): Scene {
  const whole = wholeWorkspace();
  const [plan, run] = [whole.plans[0]!, whole.runs[0]!];
  const shots = [typedShot(createWorld(seed).between(3, 9), 2650)];
  const theirs = updateDevelopmentPointResult(run, run.results[0]!.testPointId, { shots });
  // Fixed for the scene, so a pull that is repeated after a failure comes as the same command and
  // not as a new one.
  const commandIds = {
    test_run: createDevelopmentId('outbox'),
    development_plan: createDevelopmentId('outbox'),
  };
  const pull = (
    repository: SQLiteLoadDevelopmentRepository,
    entityType: keyof typeof commandIds,
    record: object,
  ) =>
    repository.applyRemoteProjection(
      entityType,
      { ...record },
      { canonicalCommandId: commandIds[entityType] },
    );
  return {
    async prepare(repository) {
      await repository.restoreCanonicalOwnerSnapshotAtomic(whole);
      await repository.savePlan({ ...plan, title: 'Ours' });
      // The rejection is wanted: the title was changed here as well, and the refused pull leaves
      // the conflict that the choice between two plans settles.
      await expect(pull(repository, 'development_plan', { ...plan, title: 'Theirs' })).rejects.toThrow();
    },
    works: {
      'a run of the server': (repository) => pull(repository, 'test_run', theirs),
      'a choice between two plans': async (repository) => {
        const [conflict] = await repository.listSyncConflicts();
        // The choice is made against the two versions as they were listed, so their fingerprints
        // go back with it.
        const { localFingerprint, remoteFingerprint } = conflict!;
        await repository.resolveSyncConflict({
          ...conflict!,
          expectedLocalFingerprint: localFingerprint,
          expectedRemoteFingerprint: remoteFingerprint,
          choice: 'keep_local',
        });
      },
      'all that a server has lost': (repository) => repository.queueUnheardRecords(new Set()),
      'another account of the owner': async (_, database) => {
        // Opens the same database for a second account, which then takes over what the first one
        // holds.
        const other = await createLoadDevelopmentRepository(database, 'account-2');
        await other.takeOverAccount(ACCOUNT);
      },
    },
  };
}

/** What no two saves have in common. */
const UNIQUE: Record<string, string> = {
  ld_outbox: 'id',
  ld_evidence_projections: 'updated_at',
  ld_sync_conflicts: 'resolution_command_id',
  ld_canonical_projection_receipts: 'command_id',
};

/** All else that the store holds once the app was started again. */
async function contents(database: DatabaseConnection): Promise<string> {
  // Opening comes first, so whatever it does to the tables is part of every text that is compared.
  await open(database);
  const tables = database.all(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name LIKE 'ld_%' AND name <> 'ld_schema_meta'",
  );
  // Blanks the one column that differs from save to save, such as the id in ld_outbox, and sorts
  // the rows so that their order doesn't count. A table without such a column gets an empty key
  // instead, the same in each text.
  const rows = tables.flatMap(({ name }) =>
    database
      .all(`SELECT * FROM ${name}`)
      .map((row) => JSON.stringify({ ...row, [UNIQUE[String(name)] ?? '']: null }))
      .sort(),
  );
  return rows.join('\n');
}

async function onPhone<Result>(file: string, work: (database: DatabaseConnection) => Promise<Result>) {
  try {
    // The await matters: without it the phone would be stopped while the work is still running.
    return await work(phone.start(file));
  } finally {
    phone.stop();
  }
}

/** Fails the work at one statement, starts again, and tells what is wrong then; null when nothing is. */
async function faultOf(work: Work, fault: Fault, before: string, after: string): Promise<string | null> {
  phone.copy('before.db', 'trial.db');
  const failing = phone.start('trial.db', fault);
  // Opening is part of the chain, so a fault that strikes there is caught like one in the work
  // itself. The answer is null if the work said that it succeeded.
  const answer = await open(failing)
    .then((repository) => work(repository, failing))
    .then(() => null)
    .catch((error: Error) => error);
  phone.stop();
  // Starts the same file again without a fault. A snapshot that can't be read then throws and
  // fails the test.
  return onPhone('trial.db', async (database) => {
    const repository = await open(database);
    await repository.loadSnapshot();
    const held = await contents(database);
    // An error is allowed although everything was stored, as when the fault comes after the last
    // write. Only the error that says the commit was not applied would contradict the contents.
    if (held === after) {
      return answer instanceof LoadDevelopmentCommitNotAppliedError ? 'holds what it denied' : null;
    }
    if (held !== before) return 'holds half of it';
    if (answer === null) return 'lost what it said was stored';
    // Nothing was stored and the work said so. Doing it again must now lead to exactly what the
    // clean run gave.
    await work(repository, database);
    return (await contents(database)) === after ? null : "can't do it again";
  });
}

test.each([
  ['a phone in use', 1, workingPhone],
  ['a phone in use', 2, workingPhone],
  ['a new phone', 3, newPhone],
  ['one of two phones', 4, pairedPhone],
])('whatever fails on %s, the store holds all or nothing, and says so (seed %i)', async (_, seed, scene) => {
  phone.remove('before.db');
  const { prepare, works } = scene(seed);
  const { chance } = createWorld(seed);
  const before = await onPhone('before.db', async (database) => {
    await prepare(await open(database), database);
    return contents(database);
  });
  for (const [name, work] of Object.entries(works)) {
    phone.copy('before.db', 'after.db');
    let statements = 0;
    const after = await onPhone('after.db', async (database) => {
      await work(await open(database), database);
      // Taken before contents opens the store once more, so that those statements are not counted.
      statements = phone.statements();
      return contents(database);
    });
    // Guards the loop below: with a count near zero it would pass having tried next to nothing.
    expect(statements).toBeGreaterThan(15);
    for (let fault = 0; fault < 2 * statements; fault += 1) {
      // Two trials for each statement, one failing before it and one after. With 20 statements the
      // faults run from 0 to 39: 0 and 1 strike at statement 1, 38 and 39 at statement 20. Whether
      // it is a crash is drawn from the seed, so a failing trial comes again in the next run.
      const failure = { statement: 1 + (fault >> 1), after: fault % 2 === 1, crash: chance(0.5) };
      const wrong = await faultOf(work, failure, before, after);
      expect(wrong, `${name}, ${JSON.stringify(failure)}`).toBeNull();
    }
  }
});
