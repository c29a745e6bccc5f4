import { ScrollView, Text } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { AppLogo } from '../../ui/AppLogo';
import { Button } from '../../ui/Button';
import { styles } from '../../ui/styles';
import { createAccount } from '../account';

/** On an empty device the server's record comes first, so that nobody sets up twice what they have already. */
export function RestoreRequired() {
  const { restoreStatus, restore, signOut } = useSubject(createAccount);
  const { phase, detail } = useStore(restoreStatus);
  const restoring = phase === 'restoring';
  return (
    <ScrollView contentContainerStyle={styles.errorPage}>
      <AppLogo compact />
      <Text accessibilityRole="header" style={styles.errorTitle}>
        Restore your saved workspace
      </Text>
      <Text style={styles.errorText}>
        This device is empty. Your server record must be checked before creating another setup.
      </Text>
      <Text aria-live="polite" style={styles.errorText}>
        {detail}
      </Text>
      <Button
        disabled={restoring}
        label={restoring ? 'RESTORING…' : 'RETRY SERVER RESTORE'}
        onPress={restore}
        style={styles.buttonWide}
      />
      <Button
        label="SIGN OUT"
        onPress={signOut}
        style={[styles.buttonWide, styles.buttonOnStrong]}
        variant="secondary"
      />
    </ScrollView>
  );
}
