import type { ReactNode } from 'react';
import { StyleSheet, Text } from 'react-native';
import { DisclosureCard, disclosureStyles } from './DisclosureCard';
import { textStyles } from './styles/text';
import { title as titleType } from './styles/type';
import { Title } from './Title';
import { outdoorColors as colors } from './theme';

interface DisclosureSectionProps {
  eyebrow: string;
  title: string;
  summary: string;
  expanded: boolean;
  onToggle: () => void;
  /** Stays in sight, open or not. */
  notice?: ReactNode;
  children?: ReactNode;
}

/** A section that is one line until opened. */
export function DisclosureSection({ eyebrow, title, summary, ...card }: DisclosureSectionProps) {
  return (
    <DisclosureCard
      head={
        <>
          <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>{eyebrow}</Text>
          <Title style={styles.disclosureTitle}>{title}</Title>
          <Text numberOfLines={3} style={disclosureStyles.disclosureSummary}>
            {summary}
          </Text>
        </>
      }
      // What holds a value and its unit together is for the eye only.
      label={`${title}. ${summary}`.replaceAll('\u00a0', ' ')}
      {...card}
    />
  );
}

const styles = StyleSheet.create({
  disclosureTitle: { ...titleType(21, 25), color: colors.surfaceStrong },
});
