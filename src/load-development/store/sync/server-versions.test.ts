/*
 * Pins down two checks on a workspace held in two versions: when a missing scope counts as no
 * difference, and when the two can't be resolved at all.
 */
import { expect, test } from 'vitest';
import { createWorkspace } from '../../model/testing/plan-fixture';
import { assertMutableConflictIdentity, isCanonicalScopeEnrichmentEcho } from './server-versions';

test('knows a workspace that only lacks its scope', () => {
  const remote = { ...createWorkspace() };
  // `updatedAt` differs as well, so the first expectation also shows that this time isn't
  // compared.
  const local = { ...remote, canonicalScope: { ownerUserId: 'account-1' }, updatedAt: 'later' };
  const isEcho = (changes: object) =>
    isCanonicalScopeEnrichmentEcho('rifle_projectile_profile', local, { ...remote, ...changes });
  expect(isEcho({})).toBe(true);
  // An empty scope is still a truthy object, so the remote no longer counts as lacking one.
  expect(isEcho({ canonicalScope: {} })).toBe(false);
  expect(isEcho({ notes: 'Changed' })).toBe(false);
});

test('neither version of a record in conflict may move it', () => {
  const workspace = { ...createWorkspace() };
  const assert = (changes: object) => () =>
    assertMutableConflictIdentity('rifle_projectile_profile', 'account-1', workspace.id, workspace, {
      ...workspace,
      ...changes,
    });
  expect(assert({ name: 'Renamed' })).not.toThrow();
  expect(assert({ id: 'other' })).toThrow('cannot cross an owner or record identity boundary');
  expect(assert({ rifle: undefined })).toThrow('workspace cannot be reassigned during resolution');
});
