/*
 * Pins down how plans are created, revised and branched: ids drawn in a fixed order, fingerprints
 * that depend on the parent, recipes replaced as a whole, and the refusals with their messages.
 * Most tests start from createReadyPlan, whose revision is the one in force and already has number
 * 2, so its successors are expected to have number 3. The refusals matter as much as the results,
 * for they keep earlier revisions from being changed and plans from being mixed.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, createWorkspace, ladder } from '../testing/plan-fixture';
import {
  branchDevelopmentPlan,
  createDevelopmentPlan,
  EMPTY_FIXED_RECIPE,
  reviseDevelopmentPlan,
} from './plans';

const profile = createWorkspace();

/** Every id in the order it was drawn: the first is all 00, the next all 01 and so on, but for the fixed digits. */
function countingSource() {
  // Sixteen draws give one id its bytes: draws 0 to 15 return 0, draws 16 to 31 return 1/256, and
  // so on. Below 256 ids the result stays under 1, as a random source must.
  let draws = 0;
  return () => Math.floor(draws++ / 16) / 256;
}

// Two steps with two points and one make 3 + 5 + 4 = 12 ids, so the first bytes have to run from 0
// to 11. An id drawn earlier, later or twice breaks the row.
test('draws the ids of a plan in one order, so that it can be made again', () => {
  const options = { now: '2026-08-20T10:00:00Z', randomSource: countingSource() };
  const template = { objective: 'hunting' as const, steps: [ladder(['41', '42']), ladder(['43'])] };
  const { plan, branch, revision } = createDevelopmentPlan({ profile, title: 'Plan', template }, options);
  const ids = [
    plan.id,
    branch.id,
    revision.id,
    ...revision.steps.flatMap((step) => [
      step.id,
      step.testDefinitionVersionId,
      step.factorDefinitionId,
      ...step.testPoints.map((point) => point.id),
    ]),
  ];
  expect(ids.map((id) => Number.parseInt(id.slice(0, 2), 16))).toEqual(ids.map((_, position) => position));
  expect(plan).toMatchObject({
    objective: 'hunting',
    status: 'draft',
    activeBranchId: branch.id,
    activeRevisionId: revision.id,
    createdAt: '2026-08-20T10:00:00.000Z',
  });
  // The first source has moved on by now, so the same plan needs a fresh one that starts at 0
  // again.
  const again = createDevelopmentPlan(
    { profile, title: 'Plan', template },
    { ...options, randomSource: countingSource() },
  );
  expect(again.revision).toEqual(revision);
});

// Blank words count as none, and words for an objective other than "custom" are dropped.
test.each([
  ['custom', 'Wind tunnel', 'Wind tunnel'],
  ['custom', ' ', null],
  ['hunting', 'Wind tunnel', null],
] as const)('keeps the own objective of a %s plan: %j', (objective, customObjective, kept) => {
  const { plan } = createDevelopmentPlan({ profile, title: 'Plan', objective, customObjective });
  expect(plan.customObjective).toBe(kept);
});

test('a revision changes what the patch names and vouches for all before it', () => {
  const { plan, revision: current } = createReadyPlan();
  const changeReason = 'Better name';
  const renamed = reviseDevelopmentPlan({ plan, current, patch: { title: 'New' }, changeReason });
  expect(renamed.plan).toMatchObject({ title: 'New', activeRevisionId: renamed.revision.id });
  expect(renamed.revision).toMatchObject({
    revisionNumber: 3,
    parentRevisionId: current.id,
    fixedRecipe: current.fixedRecipe,
    safetyEnvelope: current.safetyEnvelope,
    steps: current.steps,
  });
  // Only the parent's fingerprint differs here. The child's own id and time don't enter its
  // fingerprint, so any difference must come from the parent.
  const another = { ...current, contentFingerprint: 'another history' };
  const child = reviseDevelopmentPlan({ plan, current: another, patch: { title: 'New' }, changeReason });
  expect(child.revision.contentFingerprint).not.toBe(renamed.revision.contentFingerprint);
});

test('a patched recipe is taken whole', () => {
  const { plan, revision: current } = createReadyPlan();
  const patch = { fixedRecipe: { powderName: 'N 160' }, steps: [] };
  const { revision } = reviseDevelopmentPlan({ plan, current, patch, changeReason: 'Other powder' });
  expect(revision.fixedRecipe).toEqual({ ...EMPTY_FIXED_RECIPE, powderName: 'N 160' });
  expect(revision.steps).toEqual([]);
});

test('a branch goes on from the revision in force', () => {
  const { plan, revision } = createReadyPlan();
  const fork = { plan, from: revision, label: 'Other primer', reason: 'Primers ran out' };
  const branched = branchDevelopmentPlan(fork);
  expect(branched.branch).toMatchObject({
    parentBranchId: revision.branchId,
    forkedFromRevisionId: revision.id,
  });
  expect(branched.revision).toMatchObject({
    branchId: branched.branch.id,
    revisionNumber: 3,
    parentRevisionId: revision.id,
  });
  expect(branched.plan).toMatchObject({
    activeBranchId: branched.branch.id,
    activeRevisionId: branched.revision.id,
  });
  // The plan now points to the new branch and its revision, so the old revision is no longer in
  // force. The refusal comes from reviseDevelopmentPlan, which the branching calls.
  expect(() => branchDevelopmentPlan({ ...fork, plan: branched.plan })).toThrow(/^Historical revisions/);
  expect(() => branchDevelopmentPlan({ ...fork, from: createReadyPlan().revision })).toThrow(
    'Cannot branch a revision from another plan or workspace.',
  );
});

test('refuses what would rewrite history or cross plans', () => {
  const { plan, revision: current } = createReadyPlan();
  const change = { plan, current, patch: {}, changeReason: 'Again' };
  const { plan: newerPlan } = reviseDevelopmentPlan(change);
  // Returns a function, since toThrow has to make the call itself.
  const refused = (members: Partial<typeof change>) => () => reviseDevelopmentPlan({ ...change, ...members });
  expect(refused({ plan: newerPlan })).toThrow(
    'Historical revisions are read-only. Restore the selected revision as a new child of the current revision instead.',
  );
  // Another plan's active revision differs as well, but the scopes are compared first, so their
  // message is the one expected.
  expect(refused({ plan: createReadyPlan().plan })).toThrow('Plan and revision scopes do not match.');
  // One character over the limit.
  expect(refused({ changeReason: 'x'.repeat(1001) })).toThrow(
    'Revision reason must be 1000 characters or fewer.',
  );
  expect(() => createDevelopmentPlan({ profile, title: ' ' })).toThrow('Plan title is required.');
  expect(() => createDevelopmentPlan({ profile, title: 'Plan' }, { now: 'soon' })).toThrow(
    'A valid creation time is required.',
  );
});
