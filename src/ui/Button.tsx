import { Pressable, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { styles } from './styles';

const looks = {
  primary: { fill: undefined, pressed: styles.buttonPrimaryPressed },
  secondary: { fill: styles.buttonSecondary, pressed: styles.buttonSecondaryPressed },
  danger: { fill: styles.buttonDanger, pressed: styles.buttonDangerPressed },
  ghost: { fill: styles.buttonGhost, pressed: styles.buttonGhostPressed },
};

export type ButtonVariant = keyof typeof looks;

interface ButtonProps {
  label: string;
  onPress: () => void;
  variant?: ButtonVariant;
  disabled?: boolean;
  compact?: boolean;
  /** What screen readers say in place of the label. */
  accessibilityLabel?: string;
  /** What the press will do, for screen readers. */
  accessibilityHint?: string;
  /** The button's place among its neighbours, such as `styles.buttonGrow` in a row. */
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function Button({
  label,
  onPress,
  variant = 'primary',
  disabled = false,
  compact = false,
  accessibilityLabel,
  accessibilityHint,
  style,
  testID,
}: ButtonProps) {
  const look = looks[variant];
  const ghost = variant === 'ghost';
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
        styles.button,
        compact && styles.buttonCompact,
        look.fill,
        pressed && look.pressed,
        disabled && styles.buttonDisabled,
        style,
      ]}
      testID={testID}
    >
      {({ pressed }) => (
        <>
          <View
            style={[
              styles.buttonFrame,
              ghost && styles.buttonGhostFrame,
              pressed && (ghost ? styles.buttonGhostPressedFrame : styles.buttonPressedFrame),
              disabled && styles.buttonDisabledFrame,
            ]}
          />
          <Text
            style={[
              styles.buttonText,
              ghost && styles.buttonGhostText,
              disabled && styles.buttonDisabledText,
            ]}
          >
            {label}
          </Text>
        </>
      )}
    </Pressable>
  );
}
