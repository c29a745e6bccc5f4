import { Text, View } from 'react-native';
import { styles } from './styles';

interface ProvenanceBadgeProps {
  /** Where a value came from: a short title and one explaining sentence. */
  provenance: { badge: string; detail: string };
  compact?: boolean;
}

export function ProvenanceBadge({ provenance, compact = false }: ProvenanceBadgeProps) {
  return (
    <View style={[styles.provenanceBadge, compact && styles.provenanceBadgeCompact]}>
      <Text style={styles.provenanceBadgeTitle}>{provenance.badge}</Text>
      {!compact && <Text style={styles.provenanceBadgeDetail}>{provenance.detail}</Text>}
    </View>
  );
}
