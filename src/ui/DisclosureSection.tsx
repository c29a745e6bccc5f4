import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { styles } from './styles';

interface DisclosureSectionProps {
  eyebrow: string;
  title: string;
  summary: string;
  expanded: boolean;
  onToggle: () => void;
  children?: ReactNode;
}

/** A section that is one line until opened; closing it discards what its content held. */
export function DisclosureSection({
  eyebrow,
  title,
  summary,
  expanded,
  onToggle,
  children,
}: DisclosureSectionProps) {
  return (
    <View style={[styles.section, styles.disclosureCard]}>
      <Pressable
        accessibilityLabel={`${expanded ? 'Hide' : 'Show'} ${title}. ${summary}`}
        accessibilityRole="button"
        aria-expanded={expanded}
        onPress={onToggle}
        style={({ pressed }) => [styles.disclosureHeader, pressed && styles.disclosureHeaderPressed]}
      >
        <View style={styles.disclosureCopy}>
          <Text style={[styles.eyebrow, styles.eyebrowOnLight]}>{eyebrow}</Text>
          <Text style={styles.disclosureTitle}>{title}</Text>
          <Text numberOfLines={2} style={styles.disclosureSummary}>
            {summary}
          </Text>
        </View>
        <Text style={styles.disclosureAction}>{expanded ? 'HIDE ▲' : 'OPEN ▼'}</Text>
      </Pressable>
      {expanded && <View style={styles.disclosureBody}>{children}</View>}
      <View style={styles.sectionStripe} />
    </View>
  );
}
