/*
 * Keeps unfinished plan edits as JSON rows until they are committed or replaced. A row is looked
 * up by account, plan and base revision, while its sequence number decides which of two saves is
 * the later. Saving parses the draft, checks that its base revision exists, compares sequences and
 * then writes. The functions whose names end in "In" work on the caller's transaction, so that
 * their reads and writes form one unit with the caller's own.
 */
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { StoreHandle } from '../tables/handle';
import { type PlanEditorDraft, parseDevelopmentPlanEditorDraft } from './plan-editor-draft';

export type DraftReference = Pick<
  PlanEditorDraft,
  'accountId' | 'rifleProjectileProfileId' | 'planId' | 'baseRevisionId' | 'sequence'
>;

/** The drafts of one plan or of all, one for each revision that was being changed, the newest first. */
export async function listPlanEditorDrafts(handle: StoreHandle, planId?: string): Promise<PlanEditorDraft[]> {
  // A missing ID becomes null in the query and lists the drafts of the whole account. A blank one
  // such as "  " is refused, since it would otherwise look for a plan without a name.
  const id = planId?.trim();
  if (id === '') throw new Error('A plan ID is required to load its retained editor draft.');
  const { accountId } = handle;
  const rows = await handle.all(
    'SELECT payload_json FROM ld_plan_editor_drafts WHERE account_id = ? AND (? IS NULL OR plan_id = ?) ORDER BY updated_at DESC',
    [accountId, id ?? null, id ?? null],
  );
  return rows.map((row) =>
    parseDevelopmentPlanEditorDraft(JSON.parse(String(row.payload_json)), { accountId, planId: id }),
  );
}

export async function assertPlanEditorDraftScopeIn(
  handle: StoreHandle,
  draft: PlanEditorDraft,
): Promise<void> {
  // One row proves everything at once: the plan belongs to this account and profile, and the base
  // revision to that same plan. A revision of another plan yields no row.
  const base = await handle.first(
    `SELECT 1 FROM ld_plans AS plan JOIN ld_revisions AS revision
        ON revision.plan_id = plan.id AND revision.account_id = plan.account_id
      WHERE plan.account_id = ? AND plan.id = ? AND plan.profile_id = ? AND revision.id = ?`,
    [handle.accountId, draft.planId, draft.rifleProjectileProfileId, draft.baseRevisionId],
  );
  if (!base) {
    throw new Error('The plan editor draft does not match its retained base revision and workspace.');
  }
}

/** The stored draft of the same revision; null when there is none. */
export async function retainedDraft(handle: StoreHandle, { planId, baseRevisionId }: DraftReference) {
  const row = await handle.first(
    `SELECT sequence, payload_json FROM ld_plan_editor_drafts
      WHERE account_id = ? AND plan_id = ? AND base_revision_id = ?`,
    [handle.accountId, planId, baseRevisionId],
  );
  return row && { sequence: Number(row.sequence), payload: String(row.payload_json) };
}

/** Keeps the draft unless a later one is kept already: saves may arrive in any order. */
export async function savePlanEditorDraftIn(transaction: StoreHandle, given: PlanEditorDraft): Promise<void> {
  const { accountId } = transaction;
  const draft = parseDevelopmentPlanEditorDraft(given, { accountId });
  const payload = canonicalDevelopmentJson(draft);
  await assertPlanEditorDraftScopeIn(transaction, draft);
  const retained = await retainedDraft(transaction, draft);
  // The same sequence with the same payload is a repeated save and passes on to the return below.
  // With other content it is an error, because the sequence could not tell which one is newer.
  if (retained?.sequence === draft.sequence && retained.payload !== payload) {
    throw new Error('A plan editor draft sequence cannot identify two different payloads.');
  }
  // With 5 stored, a late 4 or a repeated 5 leaves the row as it is, and 6 goes on to be written.
  if (retained && retained.sequence >= draft.sequence) return;
  await transaction.run(
    `INSERT OR REPLACE INTO ld_plan_editor_drafts (
      account_id, profile_id, plan_id, base_revision_id, sequence, payload_json, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [
      accountId,
      draft.rifleProjectileProfileId,
      draft.planId,
      draft.baseRevisionId,
      draft.sequence,
      payload,
      draft.updatedAt,
    ],
  );
}

/** Removes exactly this draft; a later one stays. */
export async function deletePlanEditorDraftIn(
  transaction: StoreHandle,
  reference: DraftReference,
): Promise<void> {
  if (reference.accountId !== transaction.accountId) {
    throw new Error('A plan editor draft cannot be deleted across accounts.');
  }
  if (!Number.isSafeInteger(reference.sequence) || reference.sequence < 1) {
    throw new Error('An exact plan editor draft sequence is required.');
  }
  // The sequence is matched in the statement itself: with 6 stored, a reference to 5 deletes
  // nothing and raises no error here.
  await transaction.run(
    `DELETE FROM ld_plan_editor_drafts
      WHERE account_id = ? AND profile_id = ? AND plan_id = ? AND base_revision_id = ? AND sequence = ?`,
    [
      reference.accountId,
      reference.rifleProjectileProfileId,
      reference.planId,
      reference.baseRevisionId,
      reference.sequence,
    ],
  );
}
