import { useState } from 'react';
import { Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { strong } from '../styles/type';
import { outdoorColors as colors } from '../theme';

/** A failure in plain words, with what only a technician reads behind a press. */
export function LdErrorDisclosure({ title, detail }: { title: string; detail: string }) {
  const [expanded, setExpanded] = useState(false);
  return (
    <View style={styles.box}>
      <Text style={styles.title}>{title}</Text>
      <Pressable
        accessibilityLabel={`${expanded ? 'Hide' : 'Show'} technical details`}
        accessibilityRole="button"
        aria-expanded={expanded}
        hitSlop={6}
        onPress={() => setExpanded(!expanded)}
        style={styles.toggle}
      >
        <Text style={styles.toggleText}>{`${expanded ? 'HIDE' : 'SHOW'} TECHNICAL DETAILS`}</Text>
        <Text style={styles.toggleText}>{expanded ? '\u2212' : '+'}</Text>
      </Pressable>
      {expanded && (
        <Text selectable style={styles.detail}>
          {detail}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    backgroundColor: colors.surfaceStrongRaised,
    borderLeftColor: colors.warningOnStrong,
    borderLeftWidth: 4,
    borderRadius: 8,
    gap: 6,
    padding: 12,
  },
  title: { ...strong(15), color: colors.warningOnStrong },
  toggle: { alignItems: 'center', flexDirection: 'row', justifyContent: 'space-between', minHeight: 36 },
  toggleText: { ...strong(11, 0.4), color: colors.textOnStrong },
  detail: {
    borderTopColor: colors.borderOnStrong,
    borderTopWidth: 1,
    color: colors.textOnStrongMuted,
    fontFamily: Platform.select({ default: 'monospace' }),
    fontSize: 11,
    paddingTop: 8,
  },
});
