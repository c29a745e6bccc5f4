import { describe, expect, test } from 'vitest';
import { getPersonalItem, type PersonalItemKind, type PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import {
  archivePersonalItem,
  type LifecycleAction,
  planLifecycleAction,
  restorePersonalItem,
  trashPersonalItem,
} from './lifecycle-plans';
import { LATER, own, TIME, trashed, workspace } from './testing/workspace';

const confirmed = (document: LocalData, target: PersonalItemRef, action: LifecycleAction) => ({
  confirmedPlanToken: planLifecycleAction(document, target, action).token,
  at: LATER,
});

test.each<[PersonalItemKind, LifecycleAction, boolean]>([
  ['dopeRecord', 'archive', false],
  ['dopeRecord', 'trash', true],
  ['equipment', 'archive', true],
  ['rifle', 'archive', true],
  ['rifle', 'restore', false],
])('%s: whether to %s it needs confirmation is %s', (kind, action, required) => {
  expect(planLifecycleAction(workspace(), own(kind), action).requiresConfirmation).toBe(required);
});

test('an archived item comes back from Trash as archived, with its first time', () => {
  const setting = own('equipmentSetting');
  const archived = archivePersonalItem(workspace(), setting, { at: TIME }).data;
  const inTrash = trashPersonalItem(archived, setting, confirmed(archived, setting, 'trash')).data;
  expect(getPersonalItem(inTrash, setting)).toMatchObject({
    archivedAt: TIME,
    trashedAt: LATER,
    updatedAt: LATER,
    lifecycle: { state: 'trashed', archivedAt: TIME, restoreTo: 'archived' },
  });
  expect(inTrash).toMatchObject({ updatedAt: LATER, pendingSync: true });

  const restored = restorePersonalItem(inTrash, setting, { at: LATER }).data;
  expect(getPersonalItem(restored, setting)).toMatchObject({
    archivedAt: TIME,
    trashedAt: null,
    lifecycle: { state: 'archived', trashedAt: null, restoredAt: LATER, changedAt: LATER },
  });
  const active = restorePersonalItem(restored, setting).data;
  expect(getPersonalItem(active, setting)).toMatchObject({
    archivedAt: null,
    lifecycle: { state: 'active', archivedAt: null },
  });
  expect(() => archivePersonalItem(inTrash, setting)).toThrow(
    'Restore this item from Trash before archiving it.',
  );
});

test('an item trashed while active comes back active, and nothing else changed', () => {
  const before = workspace();
  const after = restorePersonalItem(trashed(before, 'rifle'), own('rifle')).data;
  expect(getPersonalItem(after, own('rifle'))).toMatchObject({ archivedAt: null, trashedAt: null });
  expect(after.loads).toBe(before.loads);
});

test('the load in use is that again once it is restored', () => {
  const before = workspace();
  const [load] = before.loads;
  const restored = (loads: LocalData['loads']) =>
    restorePersonalItem(trashed({ ...before, loads }, 'load'), own('load')).data.activeLoadId;
  expect(restored(before.loads)).toBe('load');
  expect(restored([load!, { ...load!, id: 'load-2' }])).toBe('load');
});

test.each<[PersonalItemKind, string, string[]]>([
  ['rifle', 'load', ['activeRifleId', 'activeLoadId']],
  ['rifle', '', ['activeRifleId']],
  ['load', 'load', ['activeLoadId']],
  ['load', '', []],
])('putting the %s away while the load in use is %j clears %j', (kind, activeLoadId, cleared) => {
  const document = workspace({ activeLoadId });
  const plan = planLifecycleAction(document, own(kind), 'trash');
  expect(plan.activeSelectionChanges).toEqual(cleared);
  const { activeRifleId, activeLoadId: loadAfter } = trashed(document, kind);
  expect([activeRifleId, loadAfter]).toEqual([kind === 'rifle' ? '' : 'rifle', '']);
});

describe('a plan is only good for what it showed', () => {
  const rifle = own('rifle');
  const [load] = workspace().loads;

  test.each<[string, Partial<LocalData>]>([
    ['a linked record has another name', { loads: [{ ...load!, name: 'Hunting load' }] }],
    ['a linked record was added', { loads: [load!, { ...load!, id: 'load-2' }] }],
    ['a linked record was put away', { loads: trashed(workspace({ activeLoadId: '' }), 'load').loads }],
    ['another load is active', { activeLoadId: '' }],
  ])('refused when %s', (_, change) => {
    const reviewed = workspace();
    const options = confirmed(reviewed, rifle, 'trash');
    const changed = { ...reviewed, ...change };
    expect(() => trashPersonalItem(changed, rifle, options)).toThrow(
      expect.objectContaining({
        name: 'LifecycleConfirmationRequiredError',
        message: 'This change needs confirmation against the current dependency plan.',
        plan: planLifecycleAction(changed, rifle, 'trash'),
      }),
    );
    expect(() => trashPersonalItem(changed, rifle, confirmed(changed, rifle, 'trash'))).not.toThrow();
  });
});

test('trashing what is in Trash already changes nothing', () => {
  const document = trashed(workspace(), 'rifle');
  const options = confirmed(document, own('rifle'), 'trash');
  expect(trashPersonalItem(document, own('rifle'), options).data).toBe(document);
});
