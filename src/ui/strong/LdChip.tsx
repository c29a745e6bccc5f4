/*
 * Draws a pressable pill whose look follows from `selected`, `disabled` and the press under way.
 * It keeps no state of its own: `onPress` reports the press, and the look changes once the parent
 * passes a new `selected`.
 */
import { Text } from 'react-native';
import { Pressable } from '../Pressable';
import { widgetStyles as styles } from './styles';

interface LdChipProps {
  label: string;
  selected: boolean;
  onPress: () => void;
  disabled?: boolean;
}

/** One choice of several, or something that is on or off. */
export function LdChip({ label, selected, onPress, disabled = false }: LdChipProps) {
  // Later styles win, so the order counts: `disabled` repaints the border, and
  // `chipSelectedDisabled` must follow to bring the selected one back.
  return (
    <Pressable
      accessibilityRole="button"
      aria-disabled={disabled}
      aria-selected={selected}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        selected && styles.chipSelected,
        pressed && (selected ? styles.chipSelectedPressed : styles.chipPressed),
        disabled && styles.disabled,
        disabled && selected && styles.chipSelectedDisabled,
      ]}
    >
      {({ pressed }) => (
        <Text
          style={[
            styles.chipText,
            pressed && styles.chipTextPressed,
            selected && styles.chipTextSelected,
            disabled && styles.disabledText,
          ]}
        >
          {label}
        </Text>
      )}
    </Pressable>
  );
}
