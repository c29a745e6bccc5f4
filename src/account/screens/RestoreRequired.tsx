/*
 * Offers two ways on from an empty device: another try at the restore, or signing out. It keeps no
 * state of its own, but follows the phase and the detail in the account's store.
 */
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { Button, buttonStyles } from '../../ui/Button';
import { MessagePage } from '../../ui/MessagePage';
import { createAccount } from '../account';

/** On an empty device the server's record comes first, so that nobody sets up twice what they have already. */
export function RestoreRequired() {
  const { restoreStatus, restore, signOut } = useSubject(createAccount);
  const { phase, detail } = useStore(restoreStatus);
  // Only the retry waits while a restore runs, so that no second one is started from here; signing
  // out stays possible throughout.
  const restoring = phase === 'restoring';
  return (
    <MessagePage
      status={detail}
      text="This device is empty. Your server record must be checked before creating another setup."
      title="Restore your saved workspace"
    >
      <Button
        disabled={restoring}
        label={restoring ? 'RESTORING…' : 'RETRY SERVER RESTORE'}
        onPress={restore}
        onStrong
        style={buttonStyles.buttonWide}
      />
      <Button
        label="SIGN OUT"
        onPress={signOut}
        onStrong
        style={buttonStyles.buttonWide}
        variant="secondary"
      />
    </MessagePage>
  );
}
