/*
 * Checks what the snapshots promise to their readers: unchanged records keep their identity, the
 * order is stable, accounts and workspaces stay apart, and long tables come whole. The tests save
 * through a repository, or write SQL where they need a state that saving wouldn't give, and
 * compare what `loadSnapshot` returns. The last test reads source text instead, because the
 * reading by rowid works only if every change moves its row.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { developmentAnalysisIsStale } from '../../model/analysis/currency';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { exclusionOf } from '../../model/testing/shot-step';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { openPlannedStore } from '../testing/open-store';
import { createReadyBundle } from '../testing/ready-plan';

test('what nobody changed stays the same object, whoever saved something', async () => {
  const { database, repository, plan, revision, acknowledgement } = await openPlannedStore();
  // One run will change and the other won't, so that both can be told apart within the same list.
  const [first, second] = [
    createRun({ revision, acknowledgement }),
    createRun({ revision, acknowledgement }),
  ];
  await repository.saveRun(first);
  await repository.saveRun(second);
  const before = await repository.loadSnapshot();
  expect(await repository.loadSnapshot()).toEqual(before);

  // The save goes through a second repository on the same database, so the first can learn of it
  // only from the tables.
  const other = await createLoadDevelopmentRepository(database, ACCOUNT);
  await other.saveRun({ ...first, notes: 'Gusts' });
  const after = await repository.loadSnapshot();
  expect(after.runs.map(({ notes }) => notes).sort()).toEqual(['', 'Gusts']);
  // `toBe` asks for the same object, not an equal one. The list of runs is new, yet the run that
  // nobody touched is carried over; the list of plans is the old one, as no row of that table is
  // new.
  expect(after.runs.find(({ id }) => id === second.id)).toBe(before.runs.find(({ id }) => id === second.id));
  expect(after.plans).toBe(before.plans);

  // Rowid 99 puts the plan behind all that was read, so that the next read finds it. Without a
  // WHERE this works for a single plan only: two rows can't share a rowid.
  const undone = other.write(async (transaction) => {
    await transaction.run(
      "UPDATE ld_plans SET rowid = 99, payload_json = json_set(payload_json, '$.title', 'No')",
    );
    // Within the transaction the change shows, although it isn't committed.
    expect((await repository.loadSnapshotIn(transaction)).plans[0]?.title).toBe('No');
    throw new Error('undone');
  });
  await expect(undone).rejects.toThrow('undone');
  // What was read inside must not be kept after the rollback. Had the repository remembered row
  // 99, it would look behind it from then on, never meet the plan at its old rowid again, and go
  // on showing the title 'No'.
  expect((await repository.loadSnapshot()).plans).toEqual([plan]);
});

test('dispositions of one millisecond come in the order in which they were added', async () => {
  const { database, repository, revision, acknowledgement } = await openPlannedStore();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  const { createdAt } = exclusionOf(run);
  // `createdAt` stands after the spread and so replaces the time of each new exclusion. The
  // decisions alternate from exclude to include, which makes a wrong order matter for the analysis
  // too.
  const choices = Array.from({ length: 5 }, (_, i) => ({
    ...exclusionOf(run),
    createdAt,
    decision: i % 2 ? ('include' as const) : ('exclude' as const),
  }));
  // Saved one after another, so that the rowids rise in the order of the array. With equal times,
  // they alone decide.
  for (const choice of choices) await repository.saveDisposition(choice);
  const { runs, dispositions } = await repository.loadSnapshot();
  expect(dispositions).toEqual(choices);

  const question = { revision, runs, dispositions };
  const analysis = runDevelopmentAnalysis({ ...question, stepId: run.stepId });
  // A new repository has nothing in memory and reads all rows afresh. The analysis made before
  // must still count as current, which needs the same order again.
  const restarted = await createLoadDevelopmentRepository(database, ACCOUNT);
  const again = await restarted.loadSnapshot();
  expect(developmentAnalysisIsStale({ analysis, ...again, revision: again.revisions[0]! })).toBe(false);
});

test('shows one workspace alone, the one that changed last first, and nothing of another account', async () => {
  const { database, repository, profile, plan } = await openPlannedStore();
  const other = createRifleProjectileProfile(
    { accountId: ACCOUNT, rifle, projectile: { ...projectile, key: 'another' } },
    { now: '2001-01-01T00:00:00Z' },
  );
  // Saved last but dated 2001, so it has to come second: the time of change decides, not the order
  // of saving.
  await repository.saveProfile(other);
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: other });
  await repository.savePlanBundle(createReadyBundle(other, acknowledgement));
  const whole = await repository.loadSnapshot();
  expect(whole.profiles).toEqual([profile, other]);
  expect(whole.plans).toHaveLength(2);
  const one = await repository.loadSnapshot(profile.id);
  expect([one.profiles, one.plans]).toEqual([[profile], [plan]]);

  const foreign = await createLoadDevelopmentRepository(database, 'account-2');
  expect(Object.values(await foreign.loadSnapshot()).flat()).toEqual([]);
  // The rifle and projectile do have a profile, but in the first account.
  expect(await foreign.findProfile(rifle.id, projectile.key)).toBeNull();
});

test('a thousand and more records come whole', async () => {
  const { repository, revision, acknowledgement } = await openPlannedStore();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  // With at most 250 rows a read, 2,100 take eight full reads and a ninth for the last 100.
  const choices = Array.from({ length: 2100 }, () => exclusionOf(run));
  await repository.write(async (transaction) => {
    for (const choice of choices) {
      // The values go by position, with the payload last. Apart from id and payload all rows are
      // alike, so only the rowid can put them in order.
      await transaction.run('INSERT INTO ld_dispositions VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)', [
        choice.id,
        ACCOUNT,
        '',
        '',
        '',
        run.id,
        '',
        '',
        '2026',
        JSON.stringify(choice),
      ]);
    }
  });
  expect((await repository.loadSnapshot()).dispositions).toEqual(choices);
});

test('nothing changes a record where no snapshot would see it', () => {
  const tables = COLLECTIONS.map((name) => RECORD_KINDS[name].table).join('|');
  // Finds an UPDATE of a record table, named outright or through a placeholder such as `${table}`,
  // whose SET doesn't begin with `rowid = `. `UPDATE ${table} SET payload_json = ?` would be
  // caught. Only files in this folder and below are searched.
  const unseen = new RegExp(`UPDATE (${tables}|\\$\\{\\S+\\})\\s+SET (?!rowid = )`);
  const files = readdirSync(__dirname, { recursive: true, encoding: 'utf8' }).filter(
    (name) => !name.endsWith('.test.ts') && name.endsWith('.ts'),
  );
  expect(files.filter((name) => unseen.test(readFileSync(join(__dirname, name), 'utf8')))).toEqual([]);
});
