import { LOCAL_DATABASE_NAME } from '../../document/storage/stored-keys';
import type { DatabaseConnection, Databases } from '../../platform/database';
import { inTurns } from '../../shared/in-turns';
import { systemTimers, type Timers } from '../../shared/timers';
import { storageTrace, storageTraceAsync, storageTraceObjectId } from '../../shared/trace';
import type { PortableZipArchive } from '../archive/portable-archive';
import type { PortableRestorePlan } from '../archive/restore-plan';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { migrateLoadDevelopmentDatabase } from './migration';
import {
  deletePlanEditorDraftIn,
  listPlanEditorDrafts,
  savePlanEditorDraftIn,
} from './plan-commits/editor-drafts';
import {
  type PlanBundle,
  savePlanBundle,
  savePlanBundleAndDeleteEditorDraft,
  saveRevision,
} from './plan-commits/plan-bundles';
import { PlanCommits } from './plan-commits/plan-commits';
import type { PlanEditorDraft } from './plan-commits/plan-editor-draft';
import { listHeardRuns } from './queue/heard-runs';
import { findMediaLocation, saveMediaLocationIn } from './queue/media-locations';
import { listPendingMediaTransfers, markMediaTransferIn } from './queue/media-transfers';
import type { LoadDevelopmentOutboxRecord } from './queue/outbox';
import {
  endWaits,
  listOutbox,
  listOutstandingOutboxIn,
  markOutboxDelivered,
  markOutboxFailed,
  markOutboxInFlight,
} from './queue/outbox-states';
import { withdrawOvertakenIn } from './queue/overtaken';
import {
  type PortableRestoreResult,
  restorePortableArchive,
  type StageBinaries,
} from './restore/archive-restore';
import { holdsAccount, holdsUnsent, takeOverAccountIn } from './restore/former-account';
import { checkedOwnerSnapshot, restoreOwnerSnapshotIn } from './restore/owner-snapshot';
import { saveControlledIntakeIn } from './saves/save-run';
import { findProfile, reconcileProfileCanonicalScopeIn } from './saves/save-workspace';
import { saveRecordIn } from './saves/saves';
import { LoadDevelopmentSyncConflictError } from './sync/conflict-error';
import { resolveSyncConflictIn } from './sync/conflict-resolution';
import { listSyncConflicts } from './sync/conflicts';
import { findOvertaken } from './sync/overtaken-versions';
import {
  applyRemoteProjectionIn,
  type RemoteProjectionMetadata,
  type RemoteProjectionResult,
} from './sync/pulled-records';
import { type CanonicalProjectionReceipt, noteShownCommandsIn } from './sync/receipts';
import type { Payload } from './sync/server-versions';
import {
  confirmSyncTransactionIn,
  lastConfirmedCommand,
  loadPendingSyncTransaction,
  prepareSyncTransactionIn,
  rejectSyncTransactionIn,
} from './sync/sync-journal';
import { queueUnheardRecordsIn, queueUntoldWorkspacesIn } from './sync/unheard-records';
import {
  isPulled,
  type StoreConnection,
  type StoreHandle,
  storeConnection,
  type WriteOptions,
} from './tables/handle';
import { NOTHING_HELD, readNewRecords, snapshotOf } from './tables/snapshots';

const LONGEST_ACCOUNT_ID = 200;

// How the records are kept, in the app's one database file:
//
// - Each kind has a table of its own, made from its description. A row holds the whole record as its canonical JSON,
//   `payload_json`; the other columns repeat what is looked up.
// - `tables/record-rows.ts` writes the rows. A new or changed row always stands last in its table, and none is ever deleted:
//   so a snapshot finds what is new. An UPDATE of one's own would go unseen.
// - All that belongs together is one transaction (`write`), with the commands that tell the server (`queue/`). A function
//   called `…In` works in a transaction that has begun.
// - `saves/` does what the descriptions say. A save that returns false found nothing new to store.
// - A plan's revision is committed so that its outcome is known even if the phone dies meanwhile (`plan-commits/`).
// - `sync/` takes over what the server sends: other phones' records, and this one's own older versions. A record that was
//   changed here is known by its commands, so a change that queued none would give way without a question.
// - `restore/` fills a phone with a whole account, or with a workspace from an archive.
//
// `atomicity.test.ts` fails every statement of what it is given: add whatever writes in a way of its own.

/** The load-development records of one account. */
export class SQLiteLoadDevelopmentRepository {
  readonly accountId: string;
  private readonly store: StoreConnection;
  private readonly commits: PlanCommits;
  private readonly traceFields = { repositoryId: storageTraceObjectId(this, 'repo') };
  private initialized: Promise<void> | null = null;
  /** What snapshots have read so far. */
  private held = NOTHING_HELD;

  constructor(
    private readonly database: DatabaseConnection,
    accountId: string,
    private readonly ownsConnection: boolean,
  ) {
    this.accountId = accountId.trim();
    if (!this.accountId || this.accountId.length > LONGEST_ACCOUNT_ID) {
      throw new Error('A verified account ID is required for load-development storage.');
    }
    this.store = storeConnection(database, this.accountId);
    this.commits = new PlanCommits(this.store);
  }

  /** Brings the tables up to date and looks for an interrupted plan commit, once. */
  ready(): Promise<void> {
    this.initialized ??= this.initialize().catch((error) => {
      this.initialized = null;
      throw error;
    });
    return this.initialized;
  }

  private async initialize(): Promise<void> {
    await migrateLoadDevelopmentDatabase(this.database.later);
    await this.commits.resume();
    storageTrace('repo.ready', this.traceFields);
  }

  private traced<Result>(operation: string, work: () => Promise<Result>): Promise<Result> {
    const [start, complete, fail] = ['start', 'complete', 'fail'].map(
      (phase) => `repo.${operation}.${phase}`,
    );
    return storageTraceAsync(start!, complete!, fail!, this.traceFields, work);
  }

  /** Refuses while nobody knows whether a plan commit is stored. */
  private async writable(): Promise<void> {
    await this.ready();
    this.commits.assertNoUncertainLocalCommit();
  }

  /** Runs the work in one transaction. */
  async write<Result>(work: (transaction: StoreHandle) => Promise<Result>): Promise<Result> {
    await this.writable();
    return this.store.exclusive(work);
  }

  private writing<Given extends unknown[], Result>(
    work: (transaction: StoreHandle, ...given: Given) => Promise<Result>,
  ) {
    return (...given: Given): Promise<Result> => this.write((transaction) => work(transaction, ...given));
  }

  private reading<Given extends unknown[], Result>(
    read: (handle: StoreHandle, ...given: Given) => Promise<Result>,
  ) {
    return async (...given: Given): Promise<Result> => {
      await this.ready();
      return read(this.store, ...given);
    };
  }

  private saving<Name extends Collection>(name: Name) {
    return async (record: RecordIn<Name>, options?: WriteOptions): Promise<void> => {
      await this.write((transaction) => saveRecordIn(transaction, name, record, options));
    };
  }

  readonly saveProfile = this.saving('profiles');
  readonly savePlan = this.saving('plans');
  readonly saveBranch = this.saving('branches');
  readonly saveSafetyAcknowledgement = this.saving('safetyAcknowledgements');
  readonly saveRun = this.saving('runs');
  readonly saveEvidence = this.saving('evidence');
  readonly saveEvidenceProjection = this.saving('evidenceProjections');
  readonly saveArtifact = this.saving('artifacts');
  readonly saveDevelopmentBatch = this.saving('developmentBatches');
  readonly saveBatchAllocation = this.saving('batchAllocations');
  readonly saveDisposition = this.saving('dispositions');
  readonly saveAnalysis = this.saving('analyses');
  readonly saveAiAudit = this.saving('audits');
  readonly saveDecision = this.saving('decisions');
  readonly saveAcceptedLoad = this.saving('acceptedLoads');
  readonly saveTemplate = this.saving('templates');
  readonly saveControlledIntakeAtomic = this.writing(saveControlledIntakeIn);
  readonly reconcileProfileCanonicalScope = this.writing(reconcileProfileCanonicalScopeIn);
  readonly findProfile = this.reading(findProfile);

  async savePlanBundle(bundle: PlanBundle, options?: WriteOptions): Promise<void> {
    await this.ready();
    await savePlanBundle(this.commits, bundle, options);
  }

  savePlanBundleAndDeleteEditorDraft(
    bundle: PlanBundle,
    draft: PlanEditorDraft,
    options?: WriteOptions,
  ): Promise<void> {
    return this.traced('commit_draft', async () => {
      await this.ready();
      await savePlanBundleAndDeleteEditorDraft(this.commits, bundle, draft, options);
    });
  }

  /** A revision from the server is no commit of this phone, so nobody need remember it. */
  async saveRevision(revision: DevelopmentRevision, options?: WriteOptions): Promise<void> {
    if (isPulled(options)) return this.savePulledRevision(revision, options);
    await this.ready();
    await saveRevision(this.commits, revision);
  }

  private readonly savePulledRevision = this.saving('revisions');

  savePlanEditorDraft(draft: PlanEditorDraft): Promise<void> {
    return this.traced('save_draft', () =>
      this.write((transaction) => savePlanEditorDraftIn(transaction, draft)),
    );
  }

  readonly deletePlanEditorDraft = this.writing(deletePlanEditorDraftIn);
  readonly listPlanEditorDrafts = this.reading(listPlanEditorDrafts);

  /** The whole account, or one workspace. First finds out whether an interrupted plan commit is stored. */
  loadSnapshot(profileId?: string): Promise<LoadDevelopmentSnapshot> {
    return this.traced('snapshot', async () => {
      await this.ready();
      await this.commits.reconcileUncertainPlanCommit();
      this.held = await readNewRecords(this.store, this.held);
      return snapshotOf(this.held, profileId);
    });
  }

  /** What the transaction sees. It may still be undone, so the next snapshot doesn't build on it. */
  async loadSnapshotIn(handle: StoreHandle, profileId?: string): Promise<LoadDevelopmentSnapshot> {
    return snapshotOf(await readNewRecords(handle, this.held), profileId);
  }

  /**
   * All records and what the server may not have heard of them, as they stand at one moment: from the first queued change
   * on, or from behind one.
   */
  async captureSyncSnapshot(
    limit = 501,
    after: string | null = null,
  ): Promise<{ snapshot: LoadDevelopmentSnapshot; outbox: readonly LoadDevelopmentOutboxRecord[] }> {
    await this.ready();
    return this.store.exclusive(async (transaction) =>
      Object.freeze({
        snapshot: await this.loadSnapshotIn(transaction),
        outbox: await listOutstandingOutboxIn(transaction, limit, after),
      }),
    );
  }

  /** Queues what the server's whole history lacks. */
  async queueUnheardRecords(heard: ReadonlySet<string>): Promise<void> {
    // Each transaction reads on from here.
    await this.loadSnapshot();
    const done = new Set<string>();
    const queueSome = async (transaction: StoreHandle) =>
      queueUnheardRecordsIn(transaction, await this.loadSnapshotIn(transaction), heard, done);
    while (!(await this.write(queueSome)));
  }

  readonly queueUntoldWorkspaces = this.writing(queueUntoldWorkspacesIn);
  readonly listHeardRuns = this.reading(listHeardRuns);
  readonly listOutbox = this.reading(listOutbox);
  readonly listOutstandingOutbox = this.reading(listOutstandingOutboxIn);
  readonly markOutboxInFlight = this.writing(markOutboxInFlight);
  readonly markOutboxDelivered = this.writing(markOutboxDelivered);
  readonly markOutboxFailed = this.writing(markOutboxFailed);
  readonly endWaits = this.writing(endWaits);
  readonly withdrawOvertaken = this.writing(withdrawOvertakenIn);
  readonly noteShownCommands = this.writing(noteShownCommandsIn);
  readonly findOvertaken = this.reading(findOvertaken);
  readonly lastConfirmedCommand = this.reading(lastConfirmedCommand);
  readonly loadPendingSyncTransaction = this.reading(loadPendingSyncTransaction);
  readonly prepareSyncTransaction = this.writing(prepareSyncTransactionIn);
  readonly confirmSyncTransaction = this.writing(confirmSyncTransactionIn);
  readonly rejectSyncTransaction = this.writing(rejectSyncTransactionIn);
  readonly listSyncConflicts = this.reading(listSyncConflicts);
  readonly resolveSyncConflict = this.writing(resolveSyncConflictIn);
  readonly listPendingMediaTransfers = this.reading(listPendingMediaTransfers);
  readonly markMediaTransfer = this.writing(markMediaTransferIn);
  readonly saveMediaLocation = this.writing(saveMediaLocationIn);
  readonly findMediaLocation = this.reading(findMediaLocation);

  /** Takes over a record that the server sends, or fails with the conflict that the owner has to settle. */
  async applyRemoteProjection(
    entityType: string,
    record: Payload,
    metadata?: RemoteProjectionMetadata,
  ): Promise<RemoteProjectionResult> {
    const result = await this.write((transaction) =>
      applyRemoteProjectionIn(transaction, entityType, record, metadata),
    );
    if (result instanceof LoadDevelopmentSyncConflictError) throw result;
    return result;
  }

  /** Fills a phone that has no workspace yet with all that the server keeps of the account. */
  async restoreCanonicalOwnerSnapshotAtomic(
    snapshot: LoadDevelopmentSnapshot,
    receipts: readonly CanonicalProjectionReceipt[] = [],
    timers: Timers = systemTimers,
  ): Promise<{ insertedRecordCount: number }> {
    await this.writable();
    const checked = await inTurns(checkedOwnerSnapshot(this.accountId, snapshot, receipts), timers);
    return this.write((transaction) => restoreOwnerSnapshotIn(transaction, checked, receipts));
  }

  readonly holdsAccount = this.reading(holdsAccount);
  readonly holdsUnsent = this.reading(holdsUnsent);
  readonly takeOverAccount = this.writing(takeOverAccountIn);

  async restorePortableArchiveAtomic(
    archive: PortableZipArchive,
    reviewedPlan: PortableRestorePlan,
    stageBinaries: StageBinaries,
  ): Promise<PortableRestoreResult> {
    await this.writable();
    return restorePortableArchive(this, archive, reviewedPlan, stageBinaries);
  }

  /** Leaves a connection open that others use too. */
  async close(): Promise<void> {
    const fields = { ...this.traceFields, handleId: storageTraceObjectId(this.database, 'handle') };
    await storageTraceAsync(
      'repo.close.start',
      'repo.close.complete',
      'repo.close.fail',
      fields,
      async () => {
        if (this.ownsConnection) this.database.close();
      },
    );
  }
}

const opened = (handleId: string | null, open: () => Promise<SQLiteLoadDevelopmentRepository>) =>
  storageTraceAsync('repo.open.start', 'repo.open.ready', 'repo.open.fail', { handleId }, open);

/** Over the connection that the app holds open. */
export function createLoadDevelopmentRepository(
  database: DatabaseConnection,
  accountId: string,
): Promise<SQLiteLoadDevelopmentRepository> {
  return opened(storageTraceObjectId(database, 'handle'), async () => {
    const repository = new SQLiteLoadDevelopmentRepository(database, accountId, false);
    await repository.ready();
    return repository;
  });
}

/** Over a connection of its own, which ends with it. */
export function openLoadDevelopmentRepository(
  databases: Databases,
  accountId: string,
  fileName = LOCAL_DATABASE_NAME,
): Promise<SQLiteLoadDevelopmentRepository> {
  return opened(null, async () => {
    const database = databases.open(fileName);
    try {
      const repository = new SQLiteLoadDevelopmentRepository(database, accountId, true);
      await repository.ready();
      return repository;
    } catch (error) {
      database.close();
      throw error;
    }
  });
}
