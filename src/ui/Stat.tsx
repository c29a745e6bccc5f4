/*
 * Draws figures as tiles, each with a label, a large value and perhaps a note. `Stats` lays out
 * the row and `Stat` fills one place in it; the tile's colours are those for a dark ground.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { body, LARGEST_SCALE, strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface StatProps {
  label: string;
  value: string;
  /**
   * Without a text, no line is drawn and the tile has no gap for it.
   */
  note?: string;
}

/** Tiles beside one another. */
export const Stats = ({ children }: { children: ReactNode }) => (
  <View style={styles.solutionStats}>{children}</View>
);

export function Stat({ label, value, note }: StatProps) {
  return (
    <View style={styles.stat}>
      <Text style={styles.statLabel}>{label}</Text>
      {/* Beyond it, numbers break in two. */}
      <Text maxFontSizeMultiplier={LARGEST_SCALE} style={styles.statValue}>
        {value}
      </Text>
      {note ? <Text style={styles.statNote}>{note}</Text> : null}
    </View>
  );
}

/**
 * Two tiles of 45% and the gap of 8 fill a row; a third wraps and grows to the full width. Below
 * 218, which is 2 × 105 + 8, each tile gets a row of its own.
 */
const styles = StyleSheet.create({
  solutionStats: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  stat: {
    backgroundColor: colors.surfaceStrongRaised,
    borderRadius: 10,
    flexBasis: '45%',
    flexGrow: 1,
    gap: 2,
    minWidth: 105,
    padding: 12,
  },
  statLabel: { ...strong(11, 0.8, '800'), color: colors.textOnStrongMuted },
  statValue: { ...strong(20), color: colors.textOnStrong },
  statNote: { ...body(12, 16), color: colors.textOnStrongMuted },
});
