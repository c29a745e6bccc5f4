/*
 * Follows one former account through a failed and a repeated takeover, with plain functions in
 * place of the workbench, the restore and the accounts. `told` and `others` collect what is
 * reported, in order.
 */
import { expect, test, vi } from 'vitest';
import { deriveLoadDevelopmentOwnerId } from '../../../../account/development-session/owner-id';
import { followFormerAccounts } from './former-accounts';

test('the record is not in step before load development of an earlier account has followed', async () => {
  const told: boolean[] = [];
  let isDiskFull = true;
  let holds = true;
  const others: boolean[] = [];
  const follow = () =>
    followFormerAccounts({
      workbench: {
        getState: () => ({ phase: 'open', snapshot: { profiles: [] } }),
        subscribe: () => () => {},
        refresh: async () => {},
        repository: () => ({
          holdsAccount: async () => holds,
          holdsUnsent: async (ids: string[]) => ids.includes(deriveLoadDevelopmentOwnerId('tandi')),
          async takeOverAccount() {
            if (isDiskFull) throw new Error('The disk is full.');
            holds = false;
          },
        }),
      },
      accountId: 'new',
      restore: { getState: () => ({ phase: 'ended' }), subscribe: () => () => {}, isRestoring: () => false },
      formerAccounts: {
        settledIn: () => ['former'],
        strangerIds: () => ['tandi'],
        tellOthersDevelopment: (doesWait: boolean) => void others.push(doesWait),
        tellDevelopment: (isLeft: boolean) => void told.push(isLeft),
        subscribe(consider: () => void) {
          // Considers at once, so calling `follow` is enough to start a takeover. The empty
          // workspace doesn't hold it up because the restore has ended.
          consider();
          return () => {};
        },
      },
      bringRecords: (bring: () => Promise<void>) => bring(),
    } as never);
  follow();
  await vi.waitFor(() => expect(told).toEqual([true]));
  // The first takeover has failed by now: it is called right after `true` is told, without a pause
  // between.
  isDiskFull = false;
  follow();
  // The failed try told `true` and stopped before `false`; the second adds `true` and `false`.
  await vi.waitFor(() => expect(told).toEqual([true, true, false]));
  // Only one entry, since the failed try never got as far as the strangers.
  await vi.waitFor(() => expect(others).toEqual([true]));
});
