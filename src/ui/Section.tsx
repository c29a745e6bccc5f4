import type { ReactNode, Ref } from 'react';
import { Text, View } from 'react-native';
import { styles } from './styles';

const stripes = { cyan: undefined, blue: styles.stripeBlue, orange: styles.stripeOrange };

interface SectionProps {
  eyebrow: string;
  title: string;
  accent?: keyof typeof stripes;
  /** Lets the caller measure the card and scroll it into view. */
  anchorRef?: Ref<View>;
  children?: ReactNode;
}

export function Section({ eyebrow, title, accent = 'cyan', anchorRef, children }: SectionProps) {
  return (
    <View ref={anchorRef} style={styles.section}>
      <View style={[styles.sectionStripe, stripes[accent]]} />
      <View style={styles.sectionHeading}>
        <Text style={[styles.eyebrow, styles.eyebrowOnLight]}>{eyebrow}</Text>
        <Text accessibilityRole="header" style={styles.sectionTitle}>
          {title}
        </Text>
      </View>
      {children}
    </View>
  );
}
