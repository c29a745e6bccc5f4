import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { withOwnerAddress } from '../document/owner-addresses';
import { takenOver } from './former-document';
import { applyRestoredCabinetState } from './record-sync/merge';
import { withOwnerAccount } from './record-sync/state-owner';

test('what came from an earlier account’s server can go to that of the new one', () => {
  const empty = createDefaultData();
  const own = { ...empty, settings: withOwnerAddress(empty.settings, 'me@example.com') };
  const former = withOwnerAccount({ ...own, dopeRecords: [{ id: 'd' }] }, 'account-1');
  const document = { ...takenOver(former, own), pendingSync: true };
  const context = { accountId: 'account-2', accountAliases: ['me@example.com'] };
  expect(applyRestoredCabinetState(document, empty, context).dopeRecords).toEqual([{ id: 'd' }]);
});
