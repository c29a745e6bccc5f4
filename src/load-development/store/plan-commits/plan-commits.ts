import { nowIso } from '../../../shared/times';
import { storageTrace } from '../../../shared/trace';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { StoreConnection, StoreHandle } from '../tables/handle';
import {
  type LoadDevelopmentCommitIdentity,
  LoadDevelopmentCommitNotAppliedError,
  LoadDevelopmentCommitOutcomeUnknownError,
  parseLoadDevelopmentCommitIdentity,
  samePlanCommit,
} from './commit-identity';
import { type CommitOutcome, reconcilePlanCommit } from './commit-outcome';

/**
 * Commits plan revisions so that their outcome is always known. What a commit is about to do is written down first; if
 * the phone dies meanwhile, the next start compares that with the tables. Until then nothing else is written.
 */
export class PlanCommits {
  /** The commit under way, or the one of which nobody knows yet whether it is stored. */
  uncertainPlanCommit: LoadDevelopmentCommitIdentity | null = null;
  private isCommitting = false;

  constructor(private readonly store: StoreConnection) {}

  get accountId(): string {
    return this.store.accountId;
  }

  /** Begins where an interrupted commit left off. */
  async resume(): Promise<void> {
    const row = await this.storedIntent();
    if (!row) return;
    try {
      this.uncertainPlanCommit = this.identityIn(row);
    } catch (error) {
      // It names no commit that could be looked for, and must not keep the owner from all other records.
      storageTrace('repo.intent.unreadable', {}, error);
      await this.store.run('DELETE FROM ld_local_commit_intents WHERE account_id = ?', [
        this.store.accountId,
      ]);
    }
  }

  assertNoUncertainLocalCommit(): void {
    if (this.uncertainPlanCommit)
      throw new LoadDevelopmentCommitOutcomeUnknownError(this.uncertainPlanCommit);
  }

  /** Runs the work of a commit in one transaction. Fails with what is known of its outcome. */
  async commitPlanExactly(
    identity: LoadDevelopmentCommitIdentity,
    work: (transaction: StoreHandle) => Promise<void>,
  ): Promise<void> {
    if (this.uncertainPlanCommit && (await this.wasCommitted(this.uncertainPlanCommit, identity))) return;
    const before = await reconcilePlanCommit(this.store, identity);
    if (before === 'committed') return;
    if (before === 'unknown') {
      // The revision itself is stored already, so its being there would prove nothing after an interruption.
      await this.store.exclusive(work);
      return;
    }
    this.isCommitting = true;
    try {
      await this.commitRetained(identity, work);
    } finally {
      this.isCommitting = false;
    }
  }

  private async commitRetained(
    identity: LoadDevelopmentCommitIdentity,
    work: (transaction: StoreHandle) => Promise<void>,
  ): Promise<void> {
    if ((await this.retainDurableCommitIntent(identity)) === 'existing') {
      if ((await reconcilePlanCommit(this.store, identity)) !== 'committed') {
        throw new LoadDevelopmentCommitOutcomeUnknownError(identity);
      }
    } else {
      try {
        await this.store.exclusive(work);
      } catch (failure) {
        await this.judgeFailure(identity, failure);
      }
    }
    await this.clearDurableCommitIntent(identity);
  }

  /** Returns only if the commit is stored in spite of the failure. */
  private async judgeFailure(identity: LoadDevelopmentCommitIdentity, failure: unknown): Promise<void> {
    let outcome: CommitOutcome;
    try {
      outcome = await reconcilePlanCommit(this.store, identity);
    } catch (readFailure) {
      throw new LoadDevelopmentCommitOutcomeUnknownError(
        identity,
        undefined,
        new Error('Transaction and exact commit readback both failed.', { cause: [failure, readFailure] }),
      );
    }
    if (outcome === 'committed') return;
    if (outcome === 'not_applied' && (await this.clearDurableCommitIntent(identity))) {
      throw new LoadDevelopmentCommitNotAppliedError(identity, failure);
    }
    throw new LoadDevelopmentCommitOutcomeUnknownError(identity, undefined, failure);
  }

  /** Whether the commit in doubt is stored, when it is tried again. Any other one has to wait until that is known. */
  private async wasCommitted(
    held: LoadDevelopmentCommitIdentity,
    identity: LoadDevelopmentCommitIdentity,
  ): Promise<boolean> {
    if (!samePlanCommit(held, identity)) {
      throw new LoadDevelopmentCommitOutcomeUnknownError(
        held,
        `Load Development operation ${held.operationId} is still unresolved. Reconcile that exact ID and content before starting ${identity.operationId}.`,
      );
    }
    return (await this.settle(held)) === 'committed';
  }

  /** Finds out whether an interrupted commit is stored, and lets writing go on. */
  async reconcileUncertainPlanCommit(): Promise<void> {
    if (!this.uncertainPlanCommit || this.isCommitting) return;
    const held = this.uncertainPlanCommit;
    await this.settle(held);
    if (this.uncertainPlanCommit) throw new LoadDevelopmentCommitOutcomeUnknownError(held);
  }

  private async settle(identity: LoadDevelopmentCommitIdentity): Promise<'committed' | 'not_applied'> {
    let outcome: CommitOutcome;
    try {
      outcome = await reconcilePlanCommit(this.store, identity);
      // Another connection has struck it out, and its plan may have changed since.
      if (outcome === 'unknown' && !(await this.isWrittenDown(identity))) outcome = 'committed';
    } catch (failure) {
      throw new LoadDevelopmentCommitOutcomeUnknownError(identity, undefined, failure);
    }
    if (outcome === 'unknown') {
      const cause = new Error('Exact retained commit content is not readable.');
      throw new LoadDevelopmentCommitOutcomeUnknownError(identity, undefined, cause);
    }
    const isCleared = await this.clearDurableCommitIntent(identity);
    if (outcome === 'not_applied' && !isCleared) throw new LoadDevelopmentCommitOutcomeUnknownError(identity);
    return outcome;
  }

  /** The commit that was written down and not yet struck out. */
  async loadDurableCommitIntent(): Promise<LoadDevelopmentCommitIdentity | null> {
    const row = await this.storedIntent();
    return row && this.identityIn(row);
  }

  private async isWrittenDown(identity: LoadDevelopmentCommitIdentity): Promise<boolean> {
    const written = await this.loadDurableCommitIntent();
    return written !== null && samePlanCommit(written, identity);
  }

  private storedIntent() {
    const { accountId } = this.store;
    return this.store.first('SELECT * FROM ld_local_commit_intents WHERE account_id = ?', [accountId]);
  }

  private identityIn(row: Record<string, unknown>): LoadDevelopmentCommitIdentity {
    const identity = parseLoadDevelopmentCommitIdentity(
      JSON.parse(String(row.identity_json)),
      this.store.accountId,
    );
    if (
      row.operation_id !== identity.operationId ||
      row.identity_json !== canonicalDevelopmentJson(identity)
    ) {
      throw new Error('Stored local commit intent does not match its account-scoped identity bytes.');
    }
    return identity;
  }

  /** Writes the commit down before it begins. "existing" when it stood there already. */
  async retainDurableCommitIntent(identity: LoadDevelopmentCommitIdentity): Promise<'created' | 'existing'> {
    const { accountId } = this.store;
    if (identity.accountId !== accountId) {
      throw new Error('Local commit intent cannot cross account boundaries.');
    }
    const stored = await this.loadDurableCommitIntent();
    if (stored) {
      this.uncertainPlanCommit = stored;
      if (samePlanCommit(stored, identity)) return 'existing';
      throw new LoadDevelopmentCommitOutcomeUnknownError(
        stored,
        `Load Development operation ${stored.operationId} is still unresolved. Its durable intent cannot be overwritten by ${identity.operationId}.`,
      );
    }
    const [writeFailure] = await failureOf(() =>
      this.store.run(
        'INSERT INTO ld_local_commit_intents (account_id, operation_id, identity_json, created_at) VALUES (?, ?, ?, ?)',
        [accountId, identity.operationId, canonicalDevelopmentJson(identity), nowIso()],
      ),
    );
    const [readFailure, written] = await failureOf(() => this.loadDurableCommitIntent());
    if (writeFailure && written === null) {
      throw new LoadDevelopmentCommitNotAppliedError(identity, writeFailure);
    }
    this.uncertainPlanCommit = written ?? identity;
    if (written && samePlanCommit(written, identity)) return writeFailure ? 'existing' : 'created';
    const cause =
      writeFailure && readFailure
        ? new Error('Commit-intent write and readback both failed.', { cause: [writeFailure, readFailure] })
        : (readFailure ?? writeFailure ?? new Error('Local commit intent was not readable after insertion.'));
    throw new LoadDevelopmentCommitOutcomeUnknownError(this.uncertainPlanCommit, undefined, cause);
  }

  /** Strikes the commit out. False when one still stands there, or when nobody can tell. */
  async clearDurableCommitIntent(identity: LoadDevelopmentCommitIdentity): Promise<boolean> {
    const values = [identity.accountId, identity.operationId, canonicalDevelopmentJson(identity)];
    const sql =
      'DELETE FROM ld_local_commit_intents WHERE account_id = ? AND operation_id = ? AND identity_json = ?';
    // Whether it is gone is what the next look tells.
    await failureOf(() => this.store.run(sql, values));
    const [readFailure, left] = await failureOf(() => this.loadDurableCommitIntent());
    if (readFailure) this.uncertainPlanCommit = identity;
    else if (left || (this.uncertainPlanCommit && samePlanCommit(this.uncertainPlanCommit, identity)))
      this.uncertainPlanCommit = left ?? null;
    return left === null;
  }
}

/** What went wrong, or null and the result. */
async function failureOf<Result>(
  work: () => Promise<Result>,
): Promise<[failure: null, result: Result] | [failure: unknown, result?: undefined]> {
  try {
    return [null, await work()];
  } catch (failure) {
    return [failure];
  }
}
