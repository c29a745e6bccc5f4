/*
 * Shows one pressable line and, while it is open, the children beneath it. The open state lives
 * here alone, and both wordings are asked for anew with it at each render. Closing unmounts the
 * children, so whatever state they hold is lost.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Pressable } from '../Pressable';
import { strong } from '../styles/type';
import { outdoorColors as colors } from '../theme';

interface LdDisclosureProps {
  /** What a press does, by whether it is open. */
  text(expanded: boolean): string;
  /**
   * Read aloud in place of the visible text and its plus or minus sign.
   */
  spoken(expanded: boolean): string;
  children: ReactNode;
}

/** More to read on a dark page, beneath a line and behind a press. */
export function LdDisclosure({ text, spoken, children }: LdDisclosureProps) {
  // Starts closed, and again after each remount.
  const [expanded, setExpanded] = useState(false);
  return (
    <>
      <Pressable
        accessibilityLabel={spoken(expanded)}
        accessibilityRole="button"
        aria-expanded={expanded}
        hitSlop={5}
        onPress={() => setExpanded(!expanded)}
        style={styles.toggle}
      >
        <Text style={styles.toggleText}>{text(expanded)}</Text>
        <Text style={styles.toggleText}>{expanded ? '\u2212' : '+'}</Text>
      </Pressable>
      {expanded && <View style={styles.more}>{children}</View>}
    </>
  );
}

/**
 * A `minHeight` of 38 and the `hitSlop` of 5 above and below give a finger 48 to hit.
 */
const styles = StyleSheet.create({
  toggle: { alignItems: 'center', flexDirection: 'row', justifyContent: 'space-between', minHeight: 38 },
  toggleText: { ...strong(11, 0.4), color: colors.textOnStrong },
  more: { borderTopColor: colors.borderOnStrong, borderTopWidth: 1, gap: 8, paddingTop: 8 },
});
