import type { createAccount } from '../../../../account/account';
import { deriveLoadDevelopmentOwnerId } from '../../../../account/development-session/owner-id';
import type { Workbench } from '../../workbench';
import type { OwnerRestore } from './owner-restore';
import type { SyncDesk } from './sync-desk';

interface FormerAccountsPorts {
  workbench: Workbench;
  accountId: string;
  restore: Pick<OwnerRestore, 'getState' | 'subscribe' | 'isRestoring'>;
  formerAccounts: Pick<
    ReturnType<typeof createAccount>['formerAccounts'],
    'settledIn' | 'strangerIds' | 'subscribe' | 'tellDevelopment' | 'tellOthersDevelopment'
  >;
  bringRecords: SyncDesk['bringRecords'];
}

/**
 * Brings what this phone holds of the owner's former accounts, once their other records are in this one. Gives the function
 * that ends it.
 */
export function followFormerAccounts(ports: FormerAccountsPorts): () => void {
  const { workbench, restore, formerAccounts } = ports;
  let lastRun = Promise.resolve();

  async function takeOver(): Promise<void> {
    const repository = workbench.repository();
    for (const ownerId of formerAccounts.settledIn(ports.accountId).map(deriveLoadDevelopmentOwnerId)) {
      if (!(await repository.holdsAccount(ownerId))) continue;
      formerAccounts.tellDevelopment(true);
      await ports.bringRecords(() => repository.takeOverAccount(ownerId));
      await workbench.refresh();
    }
    formerAccounts.tellDevelopment(false);
    const strangers = formerAccounts.strangerIds().map(deriveLoadDevelopmentOwnerId);
    formerAccounts.tellOthersDevelopment(await repository.holdsUnsent(strangers));
  }

  function consider(): void {
    const { phase, snapshot } = workbench.getState();
    // A phone without any workspace gets the server's first.
    const isFilled = snapshot.profiles.length > 0 || restore.getState().phase === 'ended';
    if (phase !== 'open' || !isFilled || restore.isRestoring()) return;
    // What fails has changed nothing, and is tried again at the next start.
    lastRun = lastRun.then(takeOver).catch(() => {});
  }

  const stops = [
    workbench.subscribe(({ phase }, before) => phase !== before.phase && consider()),
    restore.subscribe(({ phase }, before) => phase !== before.phase && consider()),
    formerAccounts.subscribe(consider),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
