/*
 * Checks that a selection of records goes to Trash, or comes back from it, as one step that is
 * planned first and carried out with the plan's token. The cases plan on a workspace document and
 * then either look at the data that comes out or expect a refusal. They share only the fixed
 * options and a helper that confirms a plan with its own token.
 */
import { expect, test } from 'vitest';
import type { PersonalItemRef } from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { applyBulkLifecycleAction, type BulkLifecyclePlan, planBulkLifecycleAction } from './bulk';
import { archivePersonalItem } from './lifecycle-plans';
import { ANNA, LATER, own, TIME, trashed, workspace } from './testing/workspace';

/**
 * A fixed time keeps plans comparable: with the clock instead, two plans of one selection could
 * differ in changedAt and so in their tokens.
 */
const OPTIONS = { ...ANNA, changedAt: LATER };

const carriedOut = (document: LocalData, plan: BulkLifecyclePlan) =>
  applyBulkLifecycleAction(document, plan, { ...ANNA, confirmedPlanToken: plan.token }).data;

test('moves a selection to Trash together, each record once and at one time', () => {
  const document = workspace();
  const refs = [own('rifle'), own('load'), own('rifle')];
  const plan = planBulkLifecycleAction(document, refs, 'trash', OPTIONS);
  // Three references give two items, since the rifle was named twice, and the load comes first
  // although the rifle was selected first.
  expect(plan.items.map(({ label }) => label)).toEqual(['Match load', 'Match rifle']);
  expect(plan.items.map(({ lifecyclePlan }) => lifecyclePlan.activeSelectionChanges)).toEqual([
    ['activeLoadId'],
    ['activeRifleId'],
  ]);
  // The order of selecting leaves no trace in the plan, so the token is the same too.
  expect(planBulkLifecycleAction(document, refs.reverse(), 'trash', OPTIONS)).toEqual(plan);

  const data = carriedOut(document, plan);
  expect(data).toMatchObject({ activeRifleId: '', activeLoadId: '', pendingSync: true });
  expect([data.rifles[0], data.loads[0]].map((item) => item?.trashedAt)).toEqual([LATER, LATER]);
  // The very same array, not just an equal one: a list without a selected record is passed on
  // untouched.
  expect(data.dopeRecords).toBe(document.dopeRecords);
});

test('restores each record to where it was', () => {
  const archived = archivePersonalItem(workspace(), own('equipmentSetting'), { at: TIME }).data;
  // The setting is archived before it goes to Trash and the DOPE record is not, so restoring has
  // two different states to bring back.
  const document = trashed(archived, 'equipmentSetting', 'dopeRecord');
  const refs = [own('equipmentSetting'), own('dopeRecord')];
  const data = carriedOut(document, planBulkLifecycleAction(document, refs, 'restore', OPTIONS));
  expect([data.equipmentSettings[0]!, data.dopeRecords[0]!].map((item) => lifecycleOf(item).state)).toEqual([
    'archived',
    'active',
  ]);
});

test.each<[PersonalItemRef[], 'trash' | 'restore', string]>([
  [[], 'trash', 'Select at least one visible record.'],
  [[own('reloadPhotoDraft')], 'trash', 'Bulk cabinet actions do not support reloadPhotoDraft.'],
  [[{ kind: 'load', id: ' ' }], 'trash', 'A selected record is missing its id.'],
  [[{ kind: 'load', id: 'x' }], 'trash', 'Selected record is no longer available: load:x.'],
  [[own('load'), own('rifle')], 'trash', 'Selected record is already in Trash: rifle:rifle.'],
  [
    [own('load'), own('rifle')],
    'restore',
    'Only records currently in Trash can be restored in this selection: load:load.',
  ],
])('refuses %j to %s', (refs, action, message) => {
  // With only the rifle in Trash, each mixed selection holds one record that fits the action and
  // one that doesn't. That one is enough to refuse the whole selection.
  const document = trashed(workspace(), 'rifle');
  expect(() => planBulkLifecycleAction(document, refs, action, OPTIONS)).toThrow(message);
});

test('a selection that changed since the review is reviewed again', () => {
  const document = workspace();
  const plan = planBulkLifecycleAction(document, [own('dopeRecord')], 'trash', OPTIONS);
  const [dope] = document.dopeRecords;
  // The token matches the plan here, so the first check passes. The changed notes give another
  // fingerprint and thus another token when the selection is planned again.
  expect(() => carriedOut({ ...document, dopeRecords: [{ ...dope!, notes: 'Gusty' }] }, plan)).toThrow(
    'A selected record or its linked-record scope changed. Review the selection again.',
  );
  expect(() => applyBulkLifecycleAction(document, plan, { ...ANNA, confirmedPlanToken: '' })).toThrow(
    'The exact reviewed selection must be confirmed.',
  );
});
