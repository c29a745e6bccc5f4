/*
 * Checks what opening does to databases in different states: empty, newer than the app, from an
 * earlier release, or just filled by a restore. Most older states are made by opening a current
 * store and then changing its rows or its version number with plain SQL, after which the migration
 * runs again. The checks read the tables directly where the stored text or state matters, and go
 * through the repository where it matters what the app gets to see.
 */
import { expect, test } from 'vitest';
import type { DatabaseConnection } from '../../platform/database-connection';
import { COLLECTIONS, RECORD_KINDS } from '../kinds/kinds';
import { referencesOf } from '../kinds/record-members';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import { createRun } from '../model/testing/plan-fixture';
import { migrateLoadDevelopmentDatabase } from './migration';
import { createLoadDevelopmentRepository } from './repository';
import { restoreRecords } from './restore/restore-records';
import { storeConnection } from './tables/handle';
import { LOAD_DEVELOPMENT_SCHEMA_SQL, recordTable } from './tables/schema';
import { ACCOUNT } from './testing/account';
import { emptyDatabase, openPlannedStore } from './testing/open-store';
import { artifactOf, FILE_HASH, photoOf, wholeWorkspace } from './testing/whole-workspace';

/**
 * Gives undefined when the row is absent, but the table itself has to exist.
 */
const versionOf = (database: DatabaseConnection) =>
  database.first("SELECT version FROM ld_schema_meta WHERE name = 'load_development'")?.version;

/**
 * Changes the noted number only. The tables keep their present form, so a test sees just the steps
 * that depend on the version.
 */
const setVersion = (database: DatabaseConnection, version: number) =>
  database.run("UPDATE ld_schema_meta SET version = ? WHERE name = 'load_development'", [version]);

test('makes all tables, each with the columns that its records fill', async () => {
  const database = emptyDatabase();
  await migrateLoadDevelopmentDatabase(database.later);
  const made = database.all("SELECT name FROM sqlite_schema WHERE type = 'table'").map(({ name }) => name);
  // Written out, not imported: a new database version has to be changed here, in the upsert test,
  // and in the next test, whose 14 must stay above it.
  expect(versionOf(database)).toBe(13);
  for (const name of COLLECTIONS) {
    const { table, columns, versions } = RECORD_KINDS[name];
    expect(made).toContain(table);
    // A column by which versions of a record are told apart is of use only if the table has it.
    for (const column of versions?.columns ?? []) expect(columns, table).toHaveProperty(column);
    const parents = referencesOf(name).filter(({ askedBy }) => askedBy === 'row');
    // The values of columns are paths into the record. A parent that is asked for by row needs its
    // path among them, or the table would hold nothing to look it up by.
    for (const { path } of parents) expect(Object.values(columns), table).toContain(path);
  }
});

test("leaves a newer app's database untouched", async () => {
  const database = emptyDatabase();
  database.exec(
    "CREATE TABLE ld_schema_meta (name, version); INSERT INTO ld_schema_meta VALUES ('load_development', 14)",
  );
  await expect(migrateLoadDevelopmentDatabase(database.later)).rejects.toThrow(
    'Load-development database version 14 is newer than this app supports.',
  );
  // The schema would have added more tables, so a single name shows that the refusal came before
  // any change.
  expect(database.all('SELECT name FROM sqlite_schema')).toEqual([{ name: 'ld_schema_meta' }]);
});

test("an earlier release's table also takes another phone's revision of the same number", async () => {
  const database = emptyDatabase();
  const unique = ', UNIQUE (plan_id, branch_id, revision_number))';
  // Puts the old rule in place of the table's last bracket. The migration knows an earlier table
  // by the word UNIQUE in its stored SQL.
  database.exec(recordTable('revisions').replace(/\)$/, unique));
  database.exec(LOAD_DEVELOPMENT_SCHEMA_SQL);
  const whole = wholeWorkspace();
  // Filled before the repository opens, so that the rebuilt table has rows to carry over and other
  // tables already refer to them.
  await storeConnection(database, ACCOUNT).exclusive((transaction) => restoreRecords(transaction, whole, ''));
  const repository = await createLoadDevelopmentRepository(database, ACCOUNT);
  const [revision] = whole.revisions;
  // Plan, branch and number stay equal to the stored revision's, which is just what the old rule
  // refused.
  const theirs = { ...revision!, id: 'theirs', createdAt: '2099-01-01T00:00:00.000Z' };
  await repository.saveRevision(theirs, { enqueueOutbox: false });
  expect((await repository.loadSnapshot()).revisions).toEqual([revision, theirs]);
  // The rebuild drops the table while others refer to it. This shows that those references hold
  // again afterwards.
  expect(() => database.exec('DELETE FROM ld_revisions')).toThrow('FOREIGN KEY');
});

// Commands count as nameless below version 2, so 1 ends them and 5 leaves them waiting.
test.each([
  [1, 'superseded'],
  [5, 'pending'],
])('commands that only said "upsert" at version %i are %s afterwards', async (version, state) => {
  const { database } = await openPlannedStore();
  database.exec("UPDATE ld_outbox SET operation = 'upsert' WHERE operation = 'create_plan'");
  setVersion(database, version);
  await migrateLoadDevelopmentDatabase(database.later);
  expect(versionOf(database)).toBe(13);
  expect(database.all("SELECT state FROM ld_outbox WHERE operation = 'upsert'")).toEqual([{ state }]);
  // Counts over the whole outbox, so that ending a command with a proper name would show as well.
  expect(database.first("SELECT count(*) AS n FROM ld_outbox WHERE state = 'superseded'")?.n).toBe(
    state === 'superseded' ? 1 : 0,
  );
});

test('completes older runs, and one that nobody can read keeps no other from opening', async () => {
  const { database, repository, revision, acknowledgement } = await openPlannedStore();
  const [older, broken] = [
    createRun({ revision, acknowledgement }),
    createRun({ revision, acknowledgement }),
  ];
  await repository.saveRun(older);
  await repository.saveRun(broken);
  const stored = () =>
    database.first('SELECT payload_json FROM ld_runs WHERE id = ?', [older.id])?.payload_json;
  // Taken before the list is removed. The migration has to bring back exactly this text, which
  // works because the missing list was an empty one.
  const complete = stored();
  database.run(
    "UPDATE ld_runs SET payload_json = json_remove(payload_json, '$.results[0].captures') WHERE id = ?",
    [older.id],
  );
  // This text doesn't parse, so the migration hands it back unchanged and goes on to the next run.
  database.run("UPDATE ld_runs SET payload_json = '{half' WHERE id = ?", [broken.id]);
  await migrateLoadDevelopmentDatabase(database.later);
  expect(stored()).toBe(complete);
  expect((await repository.loadSnapshot()).runs).toEqual([older]);
  // Saving over the unreadable run is refused, so its stored text isn't lost.
  await expect(repository.saveRun(broken)).rejects.toThrow('Development run cannot be read: what this phone');
});

test('queues the files of restored records, but none that came from the server', async () => {
  const { database, repository, revision, acknowledgement } = await openPlannedStore();
  const run = createRun({ revision, acknowledgement });
  await repository.saveRun(run);
  const artifact = (id: string, members: Partial<DevelopmentArtifact> = {}) =>
    artifactOf(run, { id, ...members });
  const photo = photoOf(run);
  // Only 'file' should be queued. The others each fail on one point: a blank address, a hash of 63
  // digits, a mark that only the server has the file, or, for 'fetched', the location saved below.
  const artifacts = [
    artifact('file', {
      createdAt: '2001-01-01T00:00:00.000Z',
      metadata: { canonicalMimeType: 'application/pdf' },
    }),
    artifact('no file', { uri: ' ' }),
    artifact('no hash', { sha256: FILE_HASH.slice(1) }),
    artifact("server's", { metadata: { canonicalMetadataOnly: true } }),
    artifact('fetched'),
  ];
  await repository.write((transaction) =>
    restoreRecords(transaction, { artifacts, evidence: [photo] }, run.createdAt),
  );
  await repository.saveArtifact(artifact('made on another phone'), { enqueueOutbox: false });
  await repository.saveMediaLocation({
    accountId: ACCOUNT,
    recordType: 'artifact',
    recordId: 'fetched',
    contentHash: FILE_HASH,
    localUri: 'file:///fetched.pdf',
  });

  // As if thousands stood between them.
  database.run("UPDATE ld_artifacts SET rowid = rowid + 9000 WHERE id = 'file'");
  // With its row number raised by 9000 and at most 2000 rows to a transaction, 'file' is reached
  // only after several rounds. The second opening shows that nothing is queued twice.
  for (let opening = 0; opening < 2; opening += 1) await migrateLoadDevelopmentDatabase(database.later);
  const contentHash = FILE_HASH.toLowerCase();
  // The list has to match in length too, so an extra file fails. 'file' comes first because of its
  // date in 2001.
  expect(await repository.listPendingMediaTransfers()).toMatchObject([
    { recordId: 'file', contentHash, mimeType: 'application/pdf', localUri: 'file:///plan.pdf' },
    { recordId: photo.id, contentHash, mimeType: 'application/octet-stream', localUri: 'file:///photo.jpg' },
  ]);
});
