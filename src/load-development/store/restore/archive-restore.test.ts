/*
 * Runs restores of one archive against a real repository and a folder that keeps count of its
 * files. The tests follow the path an owner takes: review a plan, then confirm it with a function
 * that stages the files. They check that records and files arrive together, that a second restore
 * adds nothing, that anything other than the reviewed plan is refused, and that a failing commit
 * leaves files and records in agreement.
 */
import { afterAll, expect, test } from 'vitest';
import { createDevelopmentPortableRestorePlan } from '../../archive/restore-plan';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { createFailingPhone } from '../testing/failing-phone';
import { emptyDatabase } from '../testing/open-store';
import { archiveOf, createRestoreFolder } from '../testing/portable-archive';
import { template, wholeWorkspace } from '../testing/whole-workspace';

/**
 * The tests share this workspace, so they spread it into new objects instead of changing it.
 */
const whole = wholeWorkspace();
const archive = archiveOf(whole);
const photo = whole.evidence.find(({ kind }) => kind === 'target_photo')!;
const [printed] = whole.artifacts;
/**
 * Only the place of the durable original moves to this phone; the source keeps the address it had.
 */
const restoredPhoto = {
  ...photo,
  payload: { durableOriginalUri: `file:///restored/${photo.id}`, sourceUri: 'file:///camera.jpg' },
};

/** What the owner reviews before confirming. */
const review = async (repository: SQLiteLoadDevelopmentRepository, hashes?: Record<string, string>) =>
  createDevelopmentPortableRestorePlan({
    archive,
    currentSnapshot: await repository.loadSnapshot(),
    currentBinarySha256ByRecordKey: hashes,
  });

const openEmpty = () => createLoadDevelopmentRepository(emptyDatabase(), ACCOUNT);

test('brings a workspace with its files to another phone, once', async () => {
  const repository = await openEmpty();
  const { stage, files } = createRestoreFolder();
  // Counts the records of all collections together, as the result of a restore does.
  const count = Object.values(whole).flat().length;
  // The two files are the photo and the printed artifact.
  expect(await repository.restorePortableArchiveAtomic(archive, await review(repository), stage)).toEqual({
    insertedRecordCount: count,
    restoredBinaryCount: 2,
  });
  const restored = await repository.loadSnapshot();
  // Apart from the two file addresses, the records must come back as they were archived.
  expect(restored).toEqual({
    ...whole,
    evidence: expect.arrayContaining([restoredPhoto]),
    artifacts: [{ ...printed, uri: `file:///restored/${printed!.id}` }],
  });
  expect(files.size).toBe(2);
  // Restored records are not queued for sending, nor are their files queued for upload.
  expect([await repository.listOutbox(), await repository.listPendingMediaTransfers()]).toEqual([[], []]);

  // The plan must be made again, because the first one was for an empty store and would now be
  // refused as changed.
  const again = await review(repository);
  expect(again).toMatchObject({ status: 'already_present', duplicateRecordCount: count });
  expect(await repository.restorePortableArchiveAtomic(archive, again, stage)).toEqual({
    insertedRecordCount: 0,
    restoredBinaryCount: 0,
  });
});

test('gives a record its lost file back, and lets the upload look there', async () => {
  const repository = await openEmpty();
  const { stage } = createRestoreFolder();
  // The photo is left out here and saved on its own in the next step, so that an upload of it is
  // waiting when its file is restored.
  await repository.restoreCanonicalOwnerSnapshotAtomic({ ...whole, evidence: [] });
  await repository.saveEvidence(photo);
  const archived = { ...archive, snapshot: { ...whole, evidence: [photo] } };
  const plan = createDevelopmentPortableRestorePlan({
    archive: archived,
    currentSnapshot: await repository.loadSnapshot(),
    currentBinarySha256ByRecordKey: { [`evidence:${photo.id}`]: '' },
  });
  // All records are there already, so the plan consists of one file alone.
  expect(await repository.restorePortableArchiveAtomic(archived, plan, stage)).toEqual({
    insertedRecordCount: 0,
    restoredBinaryCount: 1,
  });
  expect((await repository.loadSnapshot()).evidence).toEqual([restoredPhoto]);
  // The waiting upload must follow the record to the new address, or it would go on looking for
  // the lost file.
  expect(await repository.listPendingMediaTransfers()).toMatchObject([
    { recordId: photo.id, localUri: restoredPhoto.payload.durableOriginalUri },
  ]);
});

test('restores only what was reviewed', async () => {
  const repository = await openEmpty();
  const { stage, files } = createRestoreFolder();
  // Made for the empty store and used for all three refusals below.
  const plan = await review(repository);
  const foreign = { ...archive, manifest: { ...archive.manifest, accountId: 'account-2' } };
  await expect(repository.restorePortableArchiveAtomic(foreign, plan, stage)).rejects.toThrow(
    'Portable archive restore cannot cross the authenticated account.',
  );
  // Writes the files for real but reports none of them, so the check on staging fails and the
  // genuine rollback has something to remove.
  const stageNothing = async () => ({ ...(await stage(null, plan)), uriByRecordKey: {} });
  await expect(repository.restorePortableArchiveAtomic(archive, plan, stageNothing)).rejects.toThrow(
    'Portable archive binary staging did not cover every reviewed retained file.',
  );
  // Any change to the store after the review makes the plan computed at confirmation differ from
  // this one.
  await repository.saveTemplate(template);
  await expect(repository.restorePortableArchiveAtomic(archive, plan, stage)).rejects.toThrow(
    'Portable archive restore plan changed after review. Validate it again before confirming.',
  );
  // Covers both ways to leave no files: those of the incomplete staging were removed, and the
  // other two attempts were refused before staging.
  expect(files.size).toBe(0);
  expect((await repository.loadSnapshot()).profiles).toEqual([]);
});

const phone = createFailingPhone();
afterAll(phone.erase);

// The second value says whether the fault strikes after the statement has taken effect, the third
// how many files must remain.
test.each([
  ['goes wrong', false, 0],
  ['is done but reported as failed', true, 2],
])('a commit that %s leaves the files that the records name', async (_, after, fileCount) => {
  const restore = async (file: string, fault?: Parameters<typeof phone.start>[1]) => {
    const { stage, files } = createRestoreFolder();
    const repository = await createLoadDevelopmentRepository(phone.start(file, fault), ACCOUNT);
    const plan = await review(repository);
    // Becomes null on success and the error's text on failure, so that both runs can share this
    // function.
    const failure = await repository
      .restorePortableArchiveAtomic(archive, plan, stage)
      .then(() => null, String);
    // Read before the snapshot is loaded, whose own statements would otherwise be counted too.
    const statements = phone.statements();
    const { artifacts } = await repository.loadSnapshot();
    phone.stop();
    return { statements, failure, files, artifacts };
  };
  // A run without a fault finds out how many statements the restore takes; the second run then
  // fails at the last of them, the commit.
  const { statements } = await restore(`${after} whole.db`);
  const { failure, files, artifacts } = await restore(`${after} failing.db`, {
    statement: statements,
    after,
    crash: false,
  });
  expect(failure).toContain('disk I/O error');
  // One of the two files belongs to an artifact, so 2 files go with 1 artifact, and 0 files with
  // none.
  expect([files.size, artifacts.length]).toEqual([fileCount, fileCount / 2]);
});
