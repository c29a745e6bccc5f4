/*
 * Draws the two tabs that switch a run between its ammunition and its results. It keeps no state:
 * the caller says which section is chosen and is told of each press, also of one on the tab that
 * is already chosen.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Pressable } from '../../../ui/Pressable';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../../ui/theme';
import type { RunSection } from '../../workbench/desks/stages';

/**
 * The order here is the order on the screen. The third text is what a screen reader says in place
 * of the label.
 */
const TABS: readonly [section: RunSection, label: string, spoken: string][] = [
  ['ammunition', 'AMMUNITION', 'Show ammunition'],
  ['results', 'RESULTS & EVIDENCE', 'Show results and evidence'],
];

interface SectionTabsProps {
  section: RunSection;
  onChoose: (section: RunSection) => void;
}

/** The loading bench and the range: two views of one run. */
export const SectionTabs = ({ section, onChoose }: SectionTabsProps) => (
  <View role="tablist" style={styles.tabs}>
    {TABS.map(([name, label, spoken]) => (
      <Pressable
        accessibilityLabel={spoken}
        accessibilityRole="tab"
        aria-selected={name === section}
        key={name}
        onPress={() => onChoose(name)}
        style={[styles.tab, name === section && styles.chosen]}
      >
        <Text style={styles.text}>{label}</Text>
      </Pressable>
    ))}
  </View>
);

/**
 * The chosen style is laid over the tab style, so its background, border colour and width of 2
 * replace the plain ones, while size and padding stay as they were.
 */
const styles = StyleSheet.create({
  tabs: { flexDirection: 'row', gap: 8 },
  tab: {
    alignItems: 'center',
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderRadius: 10,
    borderWidth: 1,
    flex: 1,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 8,
  },
  chosen: { backgroundColor: colors.primary, borderColor: colors.readySignal, borderWidth: 2 },
  text: { ...strong(12, 0.3), color: colors.textOnStrong, textAlign: 'center' },
});
