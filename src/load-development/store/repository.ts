import { LOCAL_DATABASE_NAME } from '../../document/storage/document-storage';
import type { DatabaseConnection, Databases } from '../../platform/database';
import { nowIso } from '../../shared/times';
import { storageTrace, storageTraceAsync, storageTraceObjectId } from '../../shared/trace';
import type { EvidenceEnvelope, EvidenceProjection } from '../model/evidence-types';
import type { CanonicalScope, DevelopmentRevision, RifleProjectileProfile } from '../model/plan-types';
import type { DevelopmentRun } from '../model/run-types';
import {
  type DraftReference,
  deletePlanEditorDraftIn,
  listPlanEditorDrafts,
  savePlanEditorDraftIn,
} from './editor-drafts';
import {
  enqueue,
  type StoreConnection,
  type StoreHandle,
  storeConnection,
  type WriteOptions,
} from './handle';
import { migrateLoadDevelopmentDatabase } from './migration';
import { PlanCommits } from './plan-commits';
import type { PlanEditorDraft } from './plan-editor-draft';
import type { Collection, RecordIn } from './record-kinds';
import type { LoadDevelopmentSnapshot } from './record-types';
import { saveArtifactIn, saveEvidenceIn, saveEvidenceProjectionIn } from './save-evidence';
import {
  saveAcceptedLoadIn,
  saveBatchAllocationIn,
  saveDevelopmentBatchIn,
  saveTemplateIn,
} from './save-outcome';
import {
  type PlanBundle,
  savePlanBundle,
  savePlanBundleAndDeleteEditorDraft,
  savePlanIn,
  saveRevision,
} from './save-plan';
import { saveControlledIntakeIn, saveRunIn } from './save-run';
import { findProfile, reconcileProfileCanonicalScopeIn, saveProfileIn } from './save-workspace';
import { NOTHING_HELD, readNewRecords, snapshotOf } from './snapshots';
import { saveOnce } from './write-rules';

const LONGEST_ACCOUNT_ID = 200;

type Save<Item> = (transaction: StoreHandle, record: Item, options?: WriteOptions) => Promise<unknown>;

/** The load-development records of one account. How they are kept: see `record-kinds.ts`. */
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

  /** Runs the work in one transaction. Refused while nobody knows whether a plan commit is stored. */
  async write<Result>(work: (transaction: StoreHandle) => Promise<Result>): Promise<Result> {
    await this.ready();
    this.commits.assertNoUncertainLocalCommit();
    return this.store.exclusive(work);
  }

  private saving<Item>(save: Save<Item>) {
    return async (record: Item, options?: WriteOptions): Promise<void> => {
      await this.write((transaction) => save(transaction, record, options));
    };
  }

  /** For the kinds of which the table of kinds says all. */
  private savingOnce<Name extends Collection>(name: Name) {
    return this.saving<RecordIn<Name>>((transaction, record, options) =>
      saveOnce(transaction, name, record, options),
    );
  }

  readonly saveProfile = this.saving(saveProfileIn);
  readonly savePlan = this.saving(savePlanIn);
  readonly saveBranch = this.savingOnce('branches');
  readonly saveSafetyAcknowledgement = this.savingOnce('safetyAcknowledgements');
  readonly saveRun = this.saving(saveRunIn);
  readonly saveEvidence = this.saving(saveEvidenceIn);
  readonly saveEvidenceProjection = this.saving<EvidenceProjection>((transaction, projection, options) =>
    saveEvidenceProjectionIn(transaction, projection, nowIso(), options),
  );
  readonly saveArtifact = this.saving(saveArtifactIn);
  readonly saveDevelopmentBatch = this.saving(saveDevelopmentBatchIn);
  readonly saveBatchAllocation = this.saving(saveBatchAllocationIn);
  readonly saveDisposition = this.savingOnce('dispositions');
  readonly saveAnalysis = this.savingOnce('analyses');
  readonly saveAiAudit = this.savingOnce('audits');
  readonly saveDecision = this.savingOnce('decisions');
  readonly saveAcceptedLoad = this.saving(saveAcceptedLoadIn);
  readonly saveTemplate = this.saving(saveTemplateIn);

  saveControlledIntakeAtomic(
    run: DevelopmentRun,
    evidence: EvidenceEnvelope,
    options?: WriteOptions,
  ): Promise<void> {
    return this.write((transaction) => saveControlledIntakeIn(transaction, run, evidence, options));
  }

  reconcileProfileCanonicalScope(
    profile: RifleProjectileProfile,
    scope: CanonicalScope,
    time?: string,
  ): Promise<RifleProjectileProfile> {
    return this.write((transaction) => reconcileProfileCanonicalScopeIn(transaction, profile, scope, time));
  }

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

  async saveRevision(revision: DevelopmentRevision, options?: WriteOptions): Promise<void> {
    if (!enqueue(options)) return this.savePulledRevision(revision, options);
    await this.ready();
    await saveRevision(this.commits, revision);
  }

  private readonly savePulledRevision = this.savingOnce('revisions');

  savePlanEditorDraft(draft: PlanEditorDraft): Promise<void> {
    return this.traced('save_draft', () =>
      this.write((transaction) => savePlanEditorDraftIn(transaction, draft)),
    );
  }

  deletePlanEditorDraft(reference: DraftReference): Promise<void> {
    return this.write((transaction) => deletePlanEditorDraftIn(transaction, reference));
  }

  async listPlanEditorDrafts(planId: string): Promise<PlanEditorDraft[]> {
    await this.ready();
    return listPlanEditorDrafts(this.store, planId);
  }

  async findProfile(rifleId: string, projectileKey: string): Promise<RifleProjectileProfile | null> {
    await this.ready();
    return findProfile(this.store, rifleId, projectileKey);
  }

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
