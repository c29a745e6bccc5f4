import type { ReactNode, Ref } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '../../../ui/styles/text';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';

interface StepProps {
  /** For whoever leads there. */
  place?: Ref<View>;
  title: string;
  text?: string;
  /** What counts by now. */
  confirmed?: string;
  children: ReactNode;
}

/** One thing to confirm on the way from a photo to evidence. */
export const Step = ({ place, title, text, confirmed, children }: StepProps) => (
  <View ref={place} style={styles.step}>
    <Text accessibilityRole="header" style={styles.title}>
      {title}
    </Text>
    {text && <Text style={textStyles.smallMuted}>{text}</Text>}
    {children}
    {confirmed && (
      <Text aria-live="polite" style={styles.confirmed}>
        ✓ {confirmed}
      </Text>
    )}
  </View>
);

const styles = StyleSheet.create({
  step: { borderTopColor: colors.borderSubtle, borderTopWidth: 1, gap: 12, paddingTop: 14 },
  title: { ...strong(14, 0.6), color: colors.accent },
  confirmed: { ...strong(14, 0, '700'), color: colors.successText },
});
