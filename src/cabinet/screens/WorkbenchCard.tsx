import { Text, View } from 'react-native';
import type { WorkbenchLink } from '../../account/account-settings';
import { Button } from '../../ui/Button';
import { styles } from '../../ui/styles';

interface WorkbenchCardProps {
  link: WorkbenchLink;
  onOpen: (address: string) => void;
}

/** The way to the same records on a larger screen. */
export function WorkbenchCard({ link, onOpen }: WorkbenchCardProps) {
  return (
    <View style={styles.workbenchCard}>
      <Text style={[styles.eyebrow, styles.eyebrowOnLight]}>WEB-BASED WORKFLOWS</Text>
      <Text accessibilityRole="header" style={styles.cardTitle}>
        Use the desktop workbench for detailed setup
      </Text>
      <Text style={styles.cardBody}>
        Sign in with the same TallowVane account to work faster with detailed rifle, equipment and reloading
        forms. No login token or invitation code is placed in this link.
      </Text>
      <Button
        disabled={!link.available}
        label="OPEN TALLOWVANE WEB WORKBENCH"
        onPress={() => link.available && onOpen(link.url)}
        variant="secondary"
      />
      {!link.available && (
        <Text style={styles.smallMuted}>
          {link.reason === 'offline'
            ? 'Connect to the internet before opening the web workbench.'
            : 'A valid TallowVane web address is not configured.'}
        </Text>
      )}
    </View>
  );
}
