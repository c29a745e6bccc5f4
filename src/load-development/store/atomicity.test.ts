import { afterAll, expect, test } from 'vitest';
import { createWorld } from '../../account/record-sync/testing/world';
import type { DatabaseConnection } from '../../platform/database-connection';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import { reviseDevelopmentPlan } from '../model/plans';
import { setDevelopmentRunStatus, updateDevelopmentPointResult } from '../model/runs';
import { createDevelopmentSafetyAcknowledgement } from '../model/safety-notice';
import { createRun, createWorkspace } from '../model/testing/plan-fixture';
import { importedImpact, importedVelocity, typedShot } from '../model/testing/shot-fixture';
import { LoadDevelopmentCommitNotAppliedError } from './commit-identity';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from './repository';
import { createFailingPhone, type Fault } from './testing/failing-phone';
import { ACCOUNT } from './testing/open-store';
import { draftOf } from './testing/plan-draft';
import { createReadyBundle } from './testing/ready-plan';

const phone = createFailingPhone();
afterAll(phone.erase);

type Work = (repository: SQLiteLoadDevelopmentRepository) => Promise<unknown>;

/** What a phone holds, and what is done on it next, as the seed decides. */
function scene(seed: number) {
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
    chance,
    async prepare(repository: SQLiteLoadDevelopmentRepository) {
      await repository.saveProfile(profile);
      await repository.saveSafetyAcknowledgement(acknowledgement);
      await repository.savePlanBundle(bundle);
      await repository.savePlanEditorDraft(draft);
      await repository.saveRun(planned);
    },
  };
}

/** All that the store holds, without what no two saves have in common. */
function contents(database: DatabaseConnection): string {
  const tables = database.all(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name LIKE 'ld_%' AND name <> 'ld_schema_meta'",
  );
  const rows = tables.flatMap(({ name }) =>
    database
      .all(`SELECT * FROM ${name}`)
      .map((row) => JSON.stringify({ ...row, ...(name === 'ld_outbox' && { id: null }) }))
      .sort(),
  );
  return rows.join('\n');
}

async function onPhone<Result>(file: string, work: (database: DatabaseConnection) => Promise<Result>) {
  try {
    return await work(phone.start(file));
  } finally {
    phone.stop();
  }
}

const open = (database: DatabaseConnection) => createLoadDevelopmentRepository(database, ACCOUNT);

/** Fails the work at one statement, starts again, and tells what is wrong then; null when nothing is. */
async function faultOf(work: Work, fault: Fault, before: string, after: string): Promise<string | null> {
  phone.copy('before.db', 'trial.db');
  const answer = await open(phone.start('trial.db', fault))
    .then(work)
    .then(() => null)
    .catch((error: Error) => error);
  phone.stop();
  return onPhone('trial.db', async (database) => {
    const repository = await open(database);
    await repository.loadSnapshot();
    const held = contents(database);
    if (held === after) {
      return answer instanceof LoadDevelopmentCommitNotAppliedError ? 'holds what it denied' : null;
    }
    if (held !== before) return 'holds half of it';
    if (answer === null) return 'lost what it said was stored';
    await work(repository);
    return contents(database) === after ? null : "can't do it again";
  });
}

test.each([1, 2])('whatever fails, the store holds all or nothing, and says so (seed %i)', async (seed) => {
  phone.remove('before.db');
  const { prepare, works, chance } = scene(seed);
  const before = await onPhone('before.db', async (database) => {
    await prepare(await open(database));
    return contents(database);
  });
  for (const [name, work] of Object.entries(works)) {
    phone.copy('before.db', 'after.db');
    const after = await onPhone('after.db', async (database) => {
      await work(await open(database));
      return contents(database);
    });
    const statements = phone.statements();
    expect(statements).toBeGreaterThan(15);
    for (let fault = 0; fault < 2 * statements; fault += 1) {
      const failure = { statement: 1 + (fault >> 1), after: fault % 2 === 1, crash: chance(0.5) };
      const wrong = await faultOf(work, failure, before, after);
      expect(wrong, `${name}, ${JSON.stringify(failure)}`).toBeNull();
    }
  }
});
