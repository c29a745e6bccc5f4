/*
 * Stands in for a tab without a working screen: `subject` picks the heading from the matching
 * `TABS` entry and the sentence from `WHAT_COMES`.
 */
import { Text, View } from 'react-native';
import { styles } from '../../ui/styles';
import { TABS, type Tab } from '../navigation';

/**
 * Every tab outside the three excluded ones needs a sentence here, or the record fails to
 * type-check.
 */
const WHAT_COMES: Record<Exclude<Tab, 'settings' | 'solution' | 'records'>, string> = {
  development: 'Load development is not part of this version yet.',
  targets: 'Printable targets are not part of this version yet.',
  import: 'Chronograph files cannot be imported in this version yet.',
  devices: 'Bluetooth devices cannot be connected in this version yet.',
};

/** A tab whose subject comes in a later version says so. */
export function LaterTab({ subject }: { subject: keyof typeof WHAT_COMES }) {
  return (
    <View style={styles.pageIntro}>
      <Text accessibilityRole="header" style={styles.pageTitle}>
        {TABS.find(([tab]) => tab === subject)?.[1]}
      </Text>
      <Text style={styles.pageBody}>{WHAT_COMES[subject]}</Text>
    </View>
  );
}
