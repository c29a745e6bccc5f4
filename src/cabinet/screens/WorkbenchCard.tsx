/*
 * Draws a card that leads to the web workbench, or says why it can't be opened now. The link
 * decides both: when available it carries the address for onOpen, otherwise a reason that picks
 * the line under the button.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { outdoorColors as colors } from '../../ui/theme';
import type { WorkbenchLink } from '../workbench-link';

interface WorkbenchCardProps {
  link: WorkbenchLink;
  onOpen: (address: string) => void;
}

/** The way to the same records on a larger screen. */
export function WorkbenchCard({ link, onOpen }: WorkbenchCardProps) {
  // The press tests link.available again before it reads the address, so onOpen isn't called
  // without one. Only the reason 'offline' asks for a connection; any other counts as a missing
  // address.
  return (
    <View style={[cardStyles.recordCard, styles.workbenchCard]}>
      <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>WEB-BASED WORKFLOWS</Text>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Use the desktop workbench for detailed setup
      </Text>
      <Text style={textStyles.cardBody}>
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
        <Text style={textStyles.smallMuted}>
          {link.reason === 'offline'
            ? 'Connect to the internet before opening the web workbench.'
            : 'A valid TallowVane web address is not configured.'}
        </Text>
      )}
    </View>
  );
}

/**
 * Comes after recordCard in the style array, so its border colour wins.
 */
const styles = StyleSheet.create({
  workbenchCard: { borderColor: colors.primary },
});
