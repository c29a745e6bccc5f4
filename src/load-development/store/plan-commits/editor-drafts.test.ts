/*
 * Checks the life of a plan editor's draft: saved under a rising sequence, turned into a revision,
 * and deleted by that same commit. The first two tests go through the repository of an opened
 * store, so they cover what is kept there as well as what is refused. The last one calls the
 * parser alone, with one fault at a time put into a draft that it otherwise accepts.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import { openPlannedStore, queuedCommands } from '../testing/open-store';
import { draftOf } from '../testing/plan-draft';
import { type PlanEditorState, parseDevelopmentPlanEditorDraft } from './plan-editor-draft';

test('the draft changed last is kept, in whatever order the saves arrive', async () => {
  const { repository, revision } = await openPlannedStore();
  // The sequence, 5 against 7, says which draft is newer; the order of the calls below doesn't.
  const [older, newer] = [draftOf(revision, { title: 'O' }, 5), draftOf(revision, { title: 'Ol' }, 7)];
  await repository.savePlanEditorDraft(newer);
  await repository.savePlanEditorDraft(older);
  // Saving the same draft again under the same sequence does no harm. Only other content under 7
  // is refused, as the next check but one shows.
  await repository.savePlanEditorDraft(newer);
  expect(await repository.listPlanEditorDrafts(revision.planId)).toEqual([newer]);
  await expect(repository.savePlanEditorDraft(draftOf(revision, { title: 'Other' }, 7))).rejects.toThrow(
    'A plan editor draft sequence cannot identify two different payloads.',
  );
  // Deleting 5 must not remove 7, or a late clean-up would lose what was typed since.
  await repository.deletePlanEditorDraft(older);
  expect(await repository.listPlanEditorDrafts(revision.planId)).toHaveLength(1);
  await repository.deletePlanEditorDraft(newer);
  expect(await repository.listPlanEditorDrafts(revision.planId)).toEqual([]);
  await expect(repository.savePlanEditorDraft({ ...newer, baseRevisionId: 'unknown' })).rejects.toThrow(
    'The plan editor draft does not match its retained base revision and workspace.',
  );
});

test('a revision is made of exactly the draft that was kept last', async () => {
  const { database, repository, plan, branch, revision } = await openPlannedStore();
  // Draft and revision get the same title, so they agree unless a test mixes two attempts or edits
  // the draft's state.
  const commitOf = (title: string, sequence: number, edited: Partial<PlanEditorState> = {}) => {
    const draft = draftOf(revision, { title, ...edited }, sequence);
    const change = { plan, current: revision, patch: { title }, changeReason: 'Edited' };
    return { draft, bundle: { ...reviseDevelopmentPlan(change), branch } };
  };
  const commit = ({ draft, bundle }: ReturnType<typeof commitOf>) =>
    repository.savePlanBundleAndDeleteEditorDraft(bundle, draft);
  const { bundle, draft } = commitOf('Edited ', 1);
  await repository.savePlanEditorDraft(draft);

  // Each attempt breaks one condition: a draft without changes, input not yet applied, a title
  // unlike the revision's, and a base revision that isn't the plan's.
  const refused: [attempt: ReturnType<typeof commitOf>, refusal: string][] = [
    [commitOf('Edited', 1, { canonicalDirty: false }), 'An unchanged plan draft cannot create'],
    [commitOf('Edited', 1, { unappliedInputKeys: ['recipe.coal'] }), 'Apply or correct every retained'],
    [{ bundle, draft: draftOf(revision, { title: 'Other' }) }, 'does not exactly match the latest'],
    [{ bundle, draft: { ...draft, baseRevisionId: 'unknown' } }, 'does not descend from the exact'],
  ];
  for (const [attempt, refusal] of refused) await expect(commit(attempt)).rejects.toThrow(refusal);

  // Sequence 2 replaces 1 in the store, so the first bundle, which still fits its own draft, no
  // longer comes from the latest one.
  const later = commitOf('Edited again', 2);
  await repository.savePlanEditorDraft(later.draft);
  // Here the commit itself fails, so the reason is the cause of an error that names the operation
  // by the new revision's id.
  await expect(commit({ bundle, draft })).rejects.toMatchObject({
    message: `Load Development operation ${bundle.revision.id} was not stored.`,
    cause: {
      message: 'The latest plan draft was not durably retained; press RETRY SAVE DRAFT before committing.',
    },
  });
  // This succeeds from the same base revision, which shows that the refused attempts left nothing
  // behind.
  await commit(later);
  expect(await repository.listPlanEditorDrafts(plan.id)).toEqual([]);
  expect((await repository.loadSnapshot()).plans).toEqual([later.bundle.plan]);
  // The revision's command goes before the one for the plan.
  expect(queuedCommands(database).slice(-2)).toEqual(['create_plan_revision', 'transition_plan']);
});

test('refuses a draft that it can’t trust', async () => {
  const { revision } = await openPlannedStore();
  const draft = draftOf(revision);
  // Faults of the draft itself, with their whole messages. Those in the next list are only the
  // middle of a message, completed in the loop below.
  const cases: [change: object, fault: string][] = [
    [{ schemaVersion: 2 }, 'The retained plan draft uses an unsupported schema version.'],
    [{ planId: ' ' }, 'Draft plan ID is invalid in the retained plan draft.'],
    [{ accountId: 'account-2' }, 'The retained plan draft crossed its indexed scope.'],
    [{ sequence: 1.5 }, 'The retained plan draft sequence is invalid.'],
    [{ state: {} }, 'The retained plan draft state is incomplete.'],
    [{ updatedAt: undefined }, 'The retained plan draft timestamp is invalid.'],
  ];
  const stateCases: [change: object, fault: string][] = [
    [{ canonicalDirty: 1 }, 'canonical state is invalid'],
    [{ unappliedInputKeys: [' '] }, 'input state is invalid'],
    [{ unappliedInputKeys: ['a', 'a'] }, 'input state contains duplicate keys'],
    [{ pointInputByPointId: [] }, 'point state is invalid'],
    [{ progressionByStepId: { step: { deriveFrom: 'start' } } }, 'progression controls are invalid'],
    [{ rawInputByKey: { 'recipe.coal': 71 } }, 'raw input controls are invalid'],
    [{ branchLabel: null }, 'branch label is invalid'],
    [{ fixedRecipe: null }, 'recipe or safety state is invalid'],
  ];
  const parse = (value: unknown) =>
    parseDevelopmentPlanEditorDraft(value, { accountId: draft.accountId, planId: '' });
  // 08:07:08 at +02:00 is the moment 06:07:08 in UTC, and the parser gives the time back in the
  // draft's own form. A member that it doesn't know is kept.
  expect(parse({ ...draft, updatedAt: '2026-05-01T08:07:08+02:00', extra: 1 })).toEqual({
    ...draft,
    extra: 1,
  });
  for (const [change, fault] of cases) expect(() => parse({ ...draft, ...change })).toThrow(fault);
  for (const [change, fault] of stateCases) {
    // The change is laid over a complete state, so the refusal can come only from the member under
    // test.
    const edited = { ...draft, state: { ...draft.state, ...change } };
    expect(() => parse(edited)).toThrow(`The retained plan draft ${fault}.`);
  }
});
