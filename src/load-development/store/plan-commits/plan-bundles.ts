/*
 * Commits a revision, alone or with its plan and branch, and can end the draft that it came from
 * in the same step. The entry points check what they can in memory, build an identity that lists
 * the records to be written, and hand it with a callback to commitPlanExactly, which decides
 * whether the callback still has to run. The callback receives the transaction, so whatever
 * depends on the stored draft is checked in there, next to the writes.
 */
import { normalizedStep } from '../../model/plans/steps';
import type { DevelopmentBranch, DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import { requiredText } from '../../model/values/field-rules';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { saveBranchIn, savePlanIn, saveRevisionIn } from '../saves/saves';
import { assertOwner } from '../saves/write-rules';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { storedPayload } from '../tables/record-rows';
import { type LoadDevelopmentCommitIdentity, planCommitIdentity } from './commit-identity';
import { assertPlanEditorDraftScopeIn, deletePlanEditorDraftIn, retainedDraft } from './editor-drafts';
import type { PlanCommits } from './plan-commits';
import { type PlanEditorDraft, parseDevelopmentPlanEditorDraft } from './plan-editor-draft';

/** A new revision with the plan that points to it and the branch that it stands on. */
export interface PlanBundle {
  plan: DevelopmentPlan;
  branch: DevelopmentBranch;
  revision: DevelopmentRevision;
}

/**
 * Another phone hears of the records in this order and may be cut off in between: a plan that it has must not point to a
 * revision that it hasn't.
 */
async function saveBundleIn(
  transaction: StoreHandle,
  { plan, branch, revision }: PlanBundle,
  options?: WriteOptions,
): Promise<void> {
  // Asked before the first write, because saving the plan would change the answer. Both conditions
  // below use this one result, so the plan is written once, either first or last.
  const isNew = (await storedPayload(transaction, 'plans', plan.id)) === null;
  // A new one has to come first, since the others belong to it.
  if (isNew) await savePlanIn(transaction, plan, options);
  await saveBranchIn(transaction, branch, options);
  await saveRevisionIn(transaction, revision, options);
  if (!isNew) await savePlanIn(transaction, plan, options);
}

/**
 * Compares plan and profile but not the accounts, which bundleIdentity checks.
 */
const isOnePlan = ({ plan, branch, revision }: PlanBundle): boolean =>
  [branch, revision].every(
    ({ planId, rifleProjectileProfileId }) =>
      planId === plan.id && rifleProjectileProfileId === plan.rifleProjectileProfileId,
  );

function bundleIdentity(
  commits: PlanCommits,
  { plan, branch, revision }: PlanBundle,
  options?: WriteOptions,
  deletedDraft?: LoadDevelopmentCommitIdentity['deletedDraft'],
): LoadDevelopmentCommitIdentity {
  const { accountId } = commits;
  assertOwner(accountId, plan, 'Plan');
  assertOwner(accountId, branch, 'Plan branch');
  assertOwner(accountId, revision, 'Plan revision');
  // The revision stands first: its ID also names the operation, and an identity whose records
  // start with the plan is refused when it is read back. A pulled bundle expects no outbox entry
  // for its revision.
  return planCommitIdentity(
    accountId,
    revision.id,
    [
      { table: 'ld_revisions', id: revision.id, value: revision },
      { table: 'ld_plans', id: plan.id, value: plan },
      { table: 'ld_branches', id: branch.id, value: branch },
    ],
    { expectRevisionOutbox: !isPulled(options), deletedDraft },
  );
}

export async function savePlanBundle(
  commits: PlanCommits,
  bundle: PlanBundle,
  options?: WriteOptions,
): Promise<void> {
  if (!isOnePlan(bundle)) throw new Error('Plan bundle contains crossed scope records.');
  await commits.commitPlanExactly(bundleIdentity(commits, bundle, options), (transaction) =>
    saveBundleIn(transaction, bundle, options),
  );
}

/** Makes a revision of what the owner edited, and ends the draft: what is committed is exactly what was kept last. */
export async function savePlanBundleAndDeleteEditorDraft(
  commits: PlanCommits,
  bundle: PlanBundle,
  given: PlanEditorDraft,
  options?: WriteOptions,
): Promise<void> {
  const { plan, revision } = bundle;
  const draft = parseDevelopmentPlanEditorDraft(given, {
    accountId: commits.accountId,
    rifleProjectileProfileId: plan.rifleProjectileProfileId,
    planId: plan.id,
  });
  const { canonicalDirty, unappliedInputKeys } = draft.state;
  if (!canonicalDirty) throw new Error('An unchanged plan draft cannot create an immutable revision.');
  if (unappliedInputKeys.length > 0) {
    throw new Error('Apply or correct every retained plan input before committing an immutable revision.');
  }
  // Canonical text compares by content, not by object. A revision titled "B" against a draft
  // titled "A" stops here, before the commit is written down.
  if (canonicalDevelopmentJson(contentOf(revision)) !== canonicalDevelopmentJson(draftedContent(draft))) {
    throw new Error('The immutable revision does not exactly match the latest retained plan draft.');
  }
  // The parent has to be the very revision that the draft was based on, or the edits would be
  // attached to a revision that the owner wasn't changing.
  if (!isOnePlan(bundle) || revision.parentRevisionId !== draft.baseRevisionId) {
    throw new Error('Plan commit does not descend from the exact retained editor draft.');
  }
  const { planId, baseRevisionId, sequence } = draft;
  // The draft's key becomes part of the identity, so that it describes the deletion as well as the
  // three records.
  const identity = bundleIdentity(commits, bundle, options, { planId, baseRevisionId, sequence });
  await commits.commitPlanExactly(identity, async (transaction) => {
    await assertPlanEditorDraftScopeIn(transaction, draft);
    // Read within the transaction, since another save may have come after the checks above. If 7
    // was given and 8 is stored, the commit fails and 8 stays. A missing row fails too, as its
    // sequence is undefined.
    const retained = await retainedDraft(transaction, draft);
    if (retained?.sequence !== sequence || retained.payload !== canonicalDevelopmentJson(draft)) {
      throw new Error(
        'The latest plan draft was not durably retained; press RETRY SAVE DRAFT before committing.',
      );
    }
    await saveBundleIn(transaction, bundle, options);
    // Shares the transaction with the bundle, so that a failed commit doesn't cost the owner the
    // draft.
    await deletePlanEditorDraftIn(transaction, draft);
  });
}

type RevisionContent = Pick<DevelopmentRevision, 'title' | 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

/**
 * Picks four fields by name, so that a revision's IDs and a draft's editing flags stay out of the
 * comparison.
 */
const contentOf = ({ title, fixedRecipe, safetyEnvelope, steps }: RevisionContent): RevisionContent => ({
  title,
  fixedRecipe,
  safetyEnvelope,
  steps,
});

/**
 * Steps are numbered by their position from 0: when the first of three is removed, the other two
 * become 0 and 1, whatever order they carried before.
 */
const draftedContent = ({ state }: PlanEditorDraft): RevisionContent =>
  contentOf({
    ...state,
    title: requiredText(state.title, 'Plan title'),
    steps: state.steps.map((step, order) => normalizedStep({ ...step, order })),
  });

export async function saveRevision(commits: PlanCommits, revision: DevelopmentRevision): Promise<void> {
  assertOwner(commits.accountId, revision, 'Plan revision');
  // Names a single record, as no plan or branch is written here. No options are passed on either,
  // so the outbox entry is expected in every case.
  const identity = planCommitIdentity(
    commits.accountId,
    revision.id,
    [{ table: 'ld_revisions', id: revision.id, value: revision }],
    { expectRevisionOutbox: true },
  );
  await commits.commitPlanExactly(identity, async (transaction) => {
    await saveRevisionIn(transaction, revision);
  });
}
