import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { body, LARGEST_SCALE, strong } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

interface SetupLineProps {
  label: string;
  rifleName?: string;
  loadName?: string;
  /** What a press does, such as "CHANGE". */
  action: string;
  accessibilityLabel: string;
  /** For a press that opens something beneath. */
  expanded?: boolean;
  onPress: () => void;
  /** What else there is to know of the pair. */
  children?: ReactNode;
}

/** What a press in the line does. */
export const SetupAction = ({ text }: { text: string }) => (
  <Text maxFontSizeMultiplier={LARGEST_SCALE} style={styles.activeProfileGarageAction}>
    {text}
  </Text>
);

/** The active rifle and load above other screens. Names of one plan differ at their ends: they may take further lines. */
export function SetupLine({
  label,
  rifleName,
  loadName,
  action,
  accessibilityLabel,
  expanded,
  onPress,
  children,
}: SetupLineProps) {
  const names = [rifleName ?? 'No rifle selected', loadName].filter((name) => name !== undefined);
  return (
    <View style={styles.activeProfileGarage}>
      <Pressable
        accessibilityLabel={accessibilityLabel}
        accessibilityRole="button"
        aria-expanded={expanded}
        onPress={onPress}
        style={styles.activeProfileGarageToggle}
      >
        <View style={styles.activeProfileGarageCopy}>
          <Text
            maxFontSizeMultiplier={LARGEST_SCALE}
            numberOfLines={1}
            style={styles.activeProfileGarageLabel}
          >
            {label}
          </Text>
          <Text
            maxFontSizeMultiplier={LARGEST_SCALE}
            numberOfLines={4}
            style={styles.activeProfileGarageSummary}
          >
            {names.join(' · ')}
          </Text>
        </View>
        <SetupAction text={action} />
      </Pressable>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  activeProfileGarage: {
    backgroundColor: colors.surfaceStrong,
    borderBottomColor: colors.border,
    borderBottomWidth: 1,
    minHeight: outdoorLayout.activeProfileBarHeight,
    paddingHorizontal: 12,
    paddingTop: 3,
  },
  activeProfileGarageToggle: {
    alignItems: 'center',
    flexDirection: 'row',
    gap: 10,
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingVertical: 4,
  },
  activeProfileGarageCopy: { flex: 1 },
  activeProfileGarageLabel: { ...strong(11, 1), color: colors.readySignal },
  activeProfileGarageSummary: { ...body(14), color: colors.textOnStrong },
  activeProfileGarageAction: { ...strong(12, 0.8), color: colors.readySignal },
});
