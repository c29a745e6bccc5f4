/*
 * Carries out a restore that the owner has reviewed. The plan is computed again from the present
 * records and must equal the reviewed one; then the files are staged on the phone, and a single
 * write adds the records and points them at those files. Files can't take part in that write, so
 * on failure the code looks at what was stored before it decides whether to remove them.
 */
import {
  type PortableBinaryEntry,
  type PortableZipArchive,
  recordKeyOf,
} from '../../archive/portable-archive';
import { createDevelopmentPortableRestorePlan, type PortableRestorePlan } from '../../archive/restore-plan';
import { FILED, kindOf } from '../../kinds/kinds';
import { fileOf } from '../../kinds/record-files';
import { withValueAt } from '../../kinds/record-members';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { completeRun } from '../saves/save-evidence';
import { writeNewest } from '../saves/write-rules';
import type { StoreHandle } from '../tables/handle';
import { storedRecord } from '../tables/record-rows';
import { restoreRecords } from './restore-records';

/** The archive's files, written to the phone. */
export interface PortableRestoreStaging {
  /**
   * Where each file now lies, under the key that recordKeyOf gives for its entry.
   */
  uriByRecordKey: Readonly<Record<string, string>>;
  /** Removes those that were written now. */
  rollback(): Promise<void>;
}

/**
 * Called before the write begins, because the records need the addresses.
 */
export type StageBinaries = (
  archive: PortableZipArchive,
  plan: PortableRestorePlan,
) => Promise<PortableRestoreStaging>;

export interface PortableRestoreResult {
  insertedRecordCount: number;
  /**
   * Also counts files given back to records that were already there, so it can be above zero when
   * no record was inserted.
   */
  restoredBinaryCount: number;
}

/** What the restore needs of the store. */
interface Store {
  readonly accountId: string;
  loadSnapshot(): Promise<LoadDevelopmentSnapshot>;
  write<Result>(work: (transaction: StoreHandle) => Promise<Result>): Promise<Result>;
}

/** Adds the records and files of an archive exactly as the owner reviewed them: all of them, or nothing. */
export async function restorePortableArchive(
  store: Store,
  archive: PortableZipArchive,
  reviewed: PortableRestorePlan,
  stageBinaries: StageBinaries,
): Promise<PortableRestoreResult> {
  // Comes first, so nothing is loaded or staged for an archive of another account.
  if (archive.manifest.accountId !== store.accountId) {
    throw new Error('Portable archive restore cannot cross the authenticated account.');
  }
  // The hashes are carried over from the review, so a difference below comes from the records or
  // the archive, not from reading the files again.
  const plan = createDevelopmentPortableRestorePlan({
    archive,
    currentSnapshot: await store.loadSnapshot(),
    currentBinarySha256ByRecordKey: reviewed.currentBinarySha256ByRecordKey,
  });
  // Compares content, since the two plans are separate objects.
  if (canonicalDevelopmentJson(plan) !== canonicalDevelopmentJson(reviewed)) {
    throw new Error(
      'Portable archive restore plan changed after review. Validate it again before confirming.',
    );
  }
  // Leaves before staging, so a repeated restore writes no files.
  if (plan.status === 'already_present') return { insertedRecordCount: 0, restoredBinaryCount: 0 };

  const staging = await stageBinaries(archive, plan);
  try {
    // Stands inside the try so that an incomplete staging is rolled back as well.
    assertStaged(plan, staging);
    const insertedRecordCount = await store.write((transaction) =>
      writePlanIn(transaction, plan, staging.uriByRecordKey, archive.manifest.exportedAt),
    );
    return { insertedRecordCount, restoredBinaryCount: plan.binaryWrites.length };
  } catch (error) {
    // A commit can take place and be reported as failed all the same.
    const isStored = await namesFiles(store, staging).catch(() => true);
    // If the records can't be read, they are taken to name the files: a file left over does less
    // harm than a record whose file is gone.
    if (!isStored) await staging.rollback();
    // The caller gets the first error even when the records turn out to be stored.
    throw error;
  }
}

function assertStaged(
  { binaryWrites }: PortableRestorePlan,
  { uriByRecordKey }: PortableRestoreStaging,
): void {
  // The count rules out extra files and the key test rules out missing ones. With two writes a and
  // b, staging a and c has the right count but fails on b.
  const isWhole =
    Object.keys(uriByRecordKey).length === binaryWrites.length &&
    binaryWrites.every((entry) => Object.hasOwn(uriByRecordKey, recordKeyOf(entry)));
  if (!isWhole) {
    throw new Error('Portable archive binary staging did not cover every reviewed retained file.');
  }
}

async function namesFiles(store: Store, { uriByRecordKey }: PortableRestoreStaging): Promise<boolean> {
  const uris = Object.values(uriByRecordKey);
  const snapshot = await store.loadSnapshot();
  // One match is enough, because the records are written all together or not at all.
  return FILED.some((name) => snapshot[name].some((record) => uris.includes(fileOf(name, record)!.localUri)));
}

/**
 * The order matters: completing runs and placing files both read records back from the
 * transaction, so the insertions have to be there first.
 */
async function writePlanIn(
  transaction: StoreHandle,
  { insertions, binaryWrites }: PortableRestorePlan,
  uriByRecordKey: Readonly<Record<string, string>>,
  exportedAt: string,
): Promise<number> {
  const count = await restoreRecords(transaction, insertions, exportedAt);
  for (const projection of insertions.evidenceProjections ?? []) {
    const run = await storedRecord(transaction, 'runs', projection.runId);
    await completeRun(transaction, run!.record, projection);
  }
  // The address can't be missing here, since assertStaged found a key for every entry before the
  // write began.
  for (const entry of binaryWrites) await placeFile(transaction, entry, uriByRecordKey[recordKeyOf(entry)]!);
  return count;
}

/** Lets the record name its file where that lies on this phone. */
async function placeFile(
  transaction: StoreHandle,
  { recordType, recordId, sourceUriField }: PortableBinaryEntry,
  uri: string,
): Promise<void> {
  const name = FILED.find((kind) => kindOf(kind).file!.recordType === recordType)!;
  // The entry gives only the last part of the path: durableOriginalUri finds
  // payload.durableOriginalUri.
  const place = kindOf(name).file!.places.find((path) => path.split('.').at(-1) === sourceUriField)!;
  const stored = (await storedRecord(transaction, name, recordId))!;
  await writeNewest(transaction, name, withValueAt(stored.record, place, uri), stored);
  // An upload that still waits, and who looks for the file, must not go on looking where it was lost.
  for (const list of ['transfers', 'locations']) {
    // Matches no row, and so changes nothing, for a record without a waiting upload or a noted
    // location.
    await transaction.run(
      `UPDATE ld_media_${list} SET local_uri = ? WHERE account_id = ? AND record_type = ? AND record_id = ?`,
      [uri, transaction.accountId, recordType, recordId],
    );
  }
}
