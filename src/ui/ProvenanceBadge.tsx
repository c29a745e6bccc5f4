/*
 * Draws a small label with a coloured left edge that tells where a value came from. The caller
 * hands in both texts; `compact` decides how much of them is shown.
 */
import { StyleSheet, Text, View } from 'react-native';
import { body, strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface ProvenanceBadgeProps {
  /** Where a value came from: a short title and one explaining sentence. */
  provenance: { badge: string; detail: string };
  /**
   * Leaves out `detail` and draws only the title, with 5 instead of 8 above and below it.
   */
  compact?: boolean;
}

export function ProvenanceBadge({ provenance, compact = false }: ProvenanceBadgeProps) {
  // The compact style has to come second: the later entry wins where both set `paddingVertical`.
  return (
    <View style={[styles.provenanceBadge, compact && styles.provenanceBadgeCompact]}>
      <Text style={styles.provenanceBadgeTitle}>{provenance.badge}</Text>
      {!compact && <Text style={styles.provenanceBadgeDetail}>{provenance.detail}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  provenanceBadge: {
    backgroundColor: colors.surfaceRaised,
    borderBottomRightRadius: 6,
    borderLeftColor: colors.action,
    borderLeftWidth: 3,
    borderTopRightRadius: 6,
    gap: 3,
    paddingHorizontal: 10,
    paddingVertical: 8,
  },
  provenanceBadgeCompact: { paddingVertical: 5 },
  provenanceBadgeTitle: { ...strong(12, 0.45), color: colors.action, lineHeight: 16 },
  provenanceBadgeDetail: { ...body(13, 18), color: colors.textMuted },
});
