import { expect, test } from 'vitest';
import { createWorkspace } from '../../model/testing/plan-fixture';
import {
  assertMutableConflictIdentity,
  type CanonicalProjectionReceipt,
  isCanonicalScopeEnrichmentEcho,
  validateCanonicalProjectionReceipt,
} from './server-versions';

const ID = 'a3c1f0de-1111-4222-8333-444455556666';

test.each([
  [{ accountId: 'account-2' }, 'crossed the authenticated account boundary'],
  [{ commandId: ID.toUpperCase() }, 'command ID is invalid'],
  [{ entityType: 'plan_branch' }, 'entity type is invalid'],
  [{ entityId: `${ID}0` }, 'entity ID is invalid'],
  [{ snapshotFingerprint: 'a'.repeat(63) }, 'snapshot fingerprint is invalid'],
])('refuses a receipt with %j', (members, fault) => {
  const receipt: CanonicalProjectionReceipt = {
    accountId: 'account-1',
    commandId: ID,
    entityType: 'test_run',
    entityId: ID,
    snapshotFingerprint: 'a'.repeat(64),
  };
  expect(() => validateCanonicalProjectionReceipt(receipt, 'account-1')).not.toThrow();
  const changed = { ...receipt, ...members } as CanonicalProjectionReceipt;
  expect(() => validateCanonicalProjectionReceipt(changed, 'account-1')).toThrow(
    `Canonical projection receipt ${fault}.`,
  );
});

test('knows a workspace that only lacks its scope', () => {
  const remote = { ...createWorkspace() };
  const local = { ...remote, canonicalScope: { ownerUserId: 'account-1' }, updatedAt: 'later' };
  const isEcho = (changes: object) =>
    isCanonicalScopeEnrichmentEcho('rifle_projectile_profile', local, { ...remote, ...changes });
  expect(isEcho({})).toBe(true);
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
