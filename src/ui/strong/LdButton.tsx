import { Text } from 'react-native';
import { Pressable } from '../Pressable';
import { widgetStyles as styles } from './styles';

interface LdButtonProps {
  label: string;
  /** Read aloud instead of the label, where several buttons have the same. */
  accessibilityLabel?: string;
  onPress: () => void;
  disabled?: boolean;
  /** Of a button that opens something: whether it is open. */
  expanded?: boolean;
  primary?: boolean;
  danger?: boolean;
  compact?: boolean;
}

/** A button on a dark page; beside others it takes its share of the row, unless it is compact. */
export function LdButton({
  label,
  accessibilityLabel,
  onPress,
  disabled = false,
  expanded,
  primary = false,
  danger = false,
  compact = false,
}: LdButtonProps) {
  return (
    <Pressable
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      aria-disabled={disabled}
      aria-expanded={expanded}
      disabled={disabled}
      hitSlop={compact ? 6 : 0}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        primary && styles.buttonPrimary,
        danger && styles.buttonDanger,
        compact && styles.buttonCompact,
        compact && danger && styles.buttonApart,
        pressed && styles.buttonPressed,
        disabled && styles.disabled,
      ]}
    >
      <Text style={[styles.buttonText, disabled && styles.disabledText]}>{label}</Text>
    </Pressable>
  );
}
