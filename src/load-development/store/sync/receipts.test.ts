/*
 * Spoils one member of a valid receipt at a time and checks that the error names it.
 */
import { expect, test } from 'vitest';
import { type CanonicalProjectionReceipt, validateCanonicalProjectionReceipt } from './receipts';

const ID = 'a3c1f0de-1111-4222-8333-444455556666';

// The values are near misses: upper case, one character too many, 63 digits instead of 64.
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
  // Passing unchanged first proves that the refusal below comes from the changed member alone.
  expect(() => validateCanonicalProjectionReceipt(receipt, 'account-1')).not.toThrow();
  const changed = { ...receipt, ...members } as CanonicalProjectionReceipt;
  expect(() => validateCanonicalProjectionReceipt(changed, 'account-1')).toThrow(
    `Canonical projection receipt ${fault}.`,
  );
});
