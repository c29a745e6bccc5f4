import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Title } from '../Title';
import { widgetStyles as styles } from './styles';

interface LdSectionProps {
  eyebrow?: string;
  title: string;
  children?: ReactNode;
}

/** One topic of a dark page. */
export function LdSection({ eyebrow, title, children }: LdSectionProps) {
  return (
    <View style={styles.section}>
      {eyebrow ? <Text style={styles.sectionEyebrow}>{eyebrow}</Text> : null}
      <Title accessibilityRole="header" style={styles.sectionTitle}>
        {title}
      </Title>
      {children}
    </View>
  );
}

/** One item of a list. */
export function LdCard({ selected = false, children }: { selected?: boolean; children?: ReactNode }) {
  return <View style={[styles.card, selected && styles.cardSelected]}>{children}</View>;
}

/** One paragraph of text that deserves a box. */
export function LdNotice({ warning = false, children }: { warning?: boolean; children: ReactNode }) {
  return (
    <View style={[styles.notice, warning && styles.noticeWarning]}>
      <Text style={[styles.noticeText, warning && styles.noticeTextWarning]}>{children}</Text>
    </View>
  );
}

/** Stands where a list has nothing to show yet. */
export function LdEmpty({ children }: { children: ReactNode }) {
  return (
    <View style={styles.empty}>
      <Text style={styles.emptyText}>{children}</Text>
    </View>
  );
}
