/*
 * Finds out, after an interruption, whether a plan commit reached the tables, by reading back its
 * records, its command and its draft, and stopping at the first that doesn't fit. Only a full
 * match is 'committed'.
 */
import type { StoreHandle } from '../tables/handle';
import type { LoadDevelopmentCommitIdentity } from './commit-identity';

export type CommitOutcome = 'committed' | 'not_applied' | 'unknown';

/** Compares a plan commit with what the tables hold. */
export async function reconcilePlanCommit(
  handle: StoreHandle,
  { accountId, records, outbox, deletedDraft }: LoadDevelopmentCommitIdentity,
): Promise<CommitOutcome> {
  if (accountId !== handle.accountId) {
    throw new Error('Commit reconciliation cannot cross the authenticated account boundary.');
  }
  for (const { table, id, payloadJson } of records) {
    const sql = `SELECT payload_json FROM ${table} WHERE id = ? AND account_id = ?`;
    // A missing row and a different text count alike. A plan or branch that was changed since then
    // gives 'unknown', not 'not_applied'.
    const row = await handle.first(sql, [id, accountId]);
    // A revision never changes: if another one stands under this id, this one was refused.
    if (row?.payload_json !== payloadJson) return table === 'ld_revisions' ? 'not_applied' : 'unknown';
  }
  if (outbox) {
    const row = await handle.first(
      `SELECT count(*) AS commands FROM ld_outbox
        WHERE account_id = ? AND entity_type = ? AND entity_id = ? AND operation = ? AND payload_json = ?`,
      [accountId, outbox.entityType, outbox.entityId, outbox.operation, outbox.payloadJson],
    );
    // Exactly one command must match: none and two both leave the outcome open.
    if (row?.commands !== 1) return 'unknown';
  }
  if (deletedDraft) {
    const { planId, baseRevisionId, sequence } = deletedDraft;
    const draft = await handle.first(
      `SELECT 1 FROM ld_plan_editor_drafts
        WHERE account_id = ? AND plan_id = ? AND base_revision_id = ? AND sequence = ?`,
      [accountId, planId, baseRevisionId, sequence],
    );
    // The commit would have deleted this draft. One with another sequence doesn't count against
    // it.
    if (draft) return 'unknown';
  }
  return 'committed';
}
