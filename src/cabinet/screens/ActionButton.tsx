/*
 * Draws the button for actions on records, in one of a few tones. The tone picks both the
 * background style and the text colour, and a disabled button is dimmed and also announced as busy
 * to assistive technology.
 */
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { cabinetStyles as styles } from './styles';

/**
 * `ActionTone` is derived from these keys, so a tone added here is at once allowed as a prop.
 */
const tones = {
  primary: styles.actionPrimary,
  neutral: styles.actionNeutral,
  warning: styles.actionWarning,
  danger: styles.actionDanger,
  success: styles.actionSuccess,
};

export type ActionTone = keyof typeof tones;

/**
 * `style` is applied after the button's own styles, so where both set the same property, the
 * caller's wins.
 */
interface ActionButtonProps {
  label: string;
  tone: ActionTone;
  onPress: () => void;
  disabled?: boolean;
  accessibilityLabel?: string;
  accessibilityHint?: string;
  testID?: string;
  /** The button's place among its neighbours. */
  style?: StyleProp<ViewStyle>;
}

/** A button that does something to records; while one action runs, the others rest. */
export function ActionButton({
  label,
  tone,
  onPress,
  disabled = false,
  accessibilityLabel = label,
  accessibilityHint,
  testID,
  style,
}: ActionButtonProps) {
  // These two tones get the dark text style. A new tone keeps the default text colour unless it is
  // added here.
  const darkText = tone === 'neutral' || tone === 'warning';
  return (
    <Pressable
      accessibilityHint={accessibilityHint}
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      aria-busy={disabled}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.action,
        tones[tone],
        disabled && styles.actionDisabled,
        pressed && styles.pressed,
        style,
      ]}
      testID={testID}
    >
      <Text
        style={[styles.actionText, darkText && styles.actionTextDark, disabled && styles.actionTextDisabled]}
      >
        {label}
      </Text>
    </Pressable>
  );
}
