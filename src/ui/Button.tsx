/*
 * Draws a pressable button from one variant name and a few flags. The variant picks a pair of
 * fills from a table, one at rest and one while pressed; the flags then add further entries to the
 * style lists. In React Native a later entry of such a list wins, so the order of the entries
 * decides which state shows when several hold at once. The border is drawn by a separate view on
 * top of the fill, and the label's colour follows the same flags. The style sheet is exported too,
 * so that callers can lay out buttons in rows and columns.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Pressable } from './Pressable';
import { strong } from './styles/type';
import { outdoorColors as colors } from './theme';

/**
 * `button` is the base that the other fills, frames and sizes override piece by piece, so it has
 * to come first in a style list. Heights are minimums, which lets a label that wraps make the
 * button taller. Two `buttonGrow` buttons in a `buttonRow` need 140 + 10 + 140 = 290 points: in a
 * row of 280 the second wraps, and each then grows to fill its own line.
 */
export const buttonStyles = StyleSheet.create({
  button: {
    alignItems: 'center',
    backgroundColor: colors.action,
    borderRadius: 10,
    justifyContent: 'center',
    maxWidth: '100%',
    minHeight: 49,
    paddingHorizontal: 16,
    paddingVertical: 11,
  },
  buttonCompact: { minHeight: 38, paddingVertical: 7 },
  buttonSecondary: { backgroundColor: colors.nav },
  buttonSuccess: { backgroundColor: colors.successAction },
  buttonDanger: { backgroundColor: colors.dangerAction },
  buttonGhost: { backgroundColor: colors.surface },
  buttonPrimaryPressed: { backgroundColor: colors.actionPressed },
  buttonSecondaryPressed: { backgroundColor: colors.surfaceStrongPressed },
  buttonSuccessPressed: { backgroundColor: colors.successActionPressed },
  buttonDangerPressed: { backgroundColor: colors.dangerActionPressed },
  buttonGhostPressed: { backgroundColor: colors.selectionSurface },
  buttonDisabled: { backgroundColor: colors.disabledSurface },
  /** Frames lie over the button: pressing it never moves its label or its neighbours. */
  buttonFrame: { ...StyleSheet.absoluteFill, borderRadius: 10 },
  buttonGhostFrame: { borderColor: colors.borderSubtle, borderWidth: 1 },
  buttonPressedFrame: { borderColor: colors.readySignal, borderWidth: 3 },
  buttonGhostPressedFrame: { borderColor: colors.primary, borderWidth: 3 },
  buttonDisabledFrame: { borderColor: colors.border, borderWidth: 1 },
  /** On a dark page a secondary button needs an edge to be seen. */
  buttonSecondaryFrameOnStrong: { borderColor: colors.borderOnStrong, borderWidth: 1 },
  /** The light fill would be the brightest of the page. */
  buttonDisabledOnStrong: { backgroundColor: colors.disabledSurfaceOnStrong },
  buttonText: { ...strong(13, 0.6), color: colors.textOnStrong, textAlign: 'center' },
  buttonGhostText: { color: colors.nav },
  buttonDisabledText: { color: colors.disabledText },
  buttonDisabledTextOnStrong: { color: colors.disabledTextOnStrong },
  buttonRow: { alignItems: 'stretch', flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  buttonGrow: { flexBasis: 140, flexGrow: 1, minWidth: 140 },
  buttonSmall: { minWidth: 90 },
  /** In a column that centres its content. */
  buttonWide: { alignSelf: 'stretch' },
});

/**
 * Fill at rest and fill while pressed for each variant. Primary has no fill of its own because the
 * base style already carries `colors.action`.
 */
const looks = {
  primary: { fill: undefined, pressed: buttonStyles.buttonPrimaryPressed },
  secondary: { fill: buttonStyles.buttonSecondary, pressed: buttonStyles.buttonSecondaryPressed },
  success: { fill: buttonStyles.buttonSuccess, pressed: buttonStyles.buttonSuccessPressed },
  danger: { fill: buttonStyles.buttonDanger, pressed: buttonStyles.buttonDangerPressed },
  ghost: { fill: buttonStyles.buttonGhost, pressed: buttonStyles.buttonGhostPressed },
};

/**
 * Taken from the keys of the table, so a new entry there is at once a valid variant.
 */
export type ButtonVariant = keyof typeof looks;

interface ButtonProps {
  label: string;
  onPress: () => void;
  variant?: ButtonVariant;
  disabled?: boolean;
  compact?: boolean;
  /** For a dark page or card. */
  onStrong?: boolean;
  /** What screen readers say in place of the label. */
  accessibilityLabel?: string;
  /** What the press will do, for screen readers. */
  accessibilityHint?: string;
  /** The button's place among its neighbours, such as `buttonStyles.buttonGrow` in a row. */
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function Button({
  label,
  onPress,
  variant = 'primary',
  disabled = false,
  compact = false,
  onStrong = false,
  accessibilityLabel,
  accessibilityHint,
  style,
  testID,
}: ButtonProps) {
  // The pressed fill comes after the resting one and the disabled fill after both, so a disabled
  // button looks the same in every variant. The caller's `style` stands last and can override any
  // of them.
  const look = looks[variant];
  const ghost = variant === 'ghost';
  // A compact button is at least 38 points high, and its `hitSlop` of 5 on each side makes that 48
  // to the finger, close to the 49 of a full one. In the frame, too, the disabled border comes
  // last and replaces the variant's and the pressed one.
  return (
    <Pressable
      accessibilityHint={accessibilityHint}
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={compact ? 5 : 0}
      onPress={onPress}
      style={({ pressed }) => [
        buttonStyles.button,
        compact && buttonStyles.buttonCompact,
        look.fill,
        pressed && look.pressed,
        disabled && (onStrong ? buttonStyles.buttonDisabledOnStrong : buttonStyles.buttonDisabled),
        style,
      ]}
      testID={testID}
    >
      {({ pressed }) => (
        <>
          <View
            style={[
              buttonStyles.buttonFrame,
              ghost && buttonStyles.buttonGhostFrame,
              onStrong && variant === 'secondary' && buttonStyles.buttonSecondaryFrameOnStrong,
              pressed && (ghost ? buttonStyles.buttonGhostPressedFrame : buttonStyles.buttonPressedFrame),
              disabled && buttonStyles.buttonDisabledFrame,
            ]}
          />
          <Text
            style={[
              buttonStyles.buttonText,
              ghost && buttonStyles.buttonGhostText,
              disabled && buttonStyles.buttonDisabledText,
              disabled && onStrong && buttonStyles.buttonDisabledTextOnStrong,
            ]}
          >
            {label}
          </Text>
        </>
      )}
    </Pressable>
  );
}
