/*
 * Draws one filter as a button showing its value, or "All" in the placeholder style when the value
 * is empty. It only reports the press; the parent opens the list and passes the new value back in.
 */
import { Text, View } from 'react-native';
import { FieldLabel } from '../../ui/FieldLabel';
import { Pressable } from '../../ui/Pressable';
import { pickerStyles } from './styles';

interface FilterSelectProps {
  label: string;
  /** Empty for all. */
  value: string;
  /**
   * When true it blocks the press, changes the style and is told to screen readers; left out, the
   * filter can be pressed.
   */
  disabled?: boolean;
  onPress: () => void;
}

export function FilterSelect({ label, value, disabled = false, onPress }: FilterSelectProps) {
  return (
    <Pressable
      accessibilityHint={`Opens the ${label.toLowerCase()} list`}
      accessibilityLabel={`${label}: ${value || 'All'}`}
      accessibilityRole="button"
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        pickerStyles.filter,
        pressed && pickerStyles.filterPressed,
        disabled && pickerStyles.filterDisabled,
      ]}
    >
      <FieldLabel text={label} />
      <View style={pickerStyles.filterValueRow}>
        <Text numberOfLines={1} style={[pickerStyles.filterValue, !value && pickerStyles.filterPlaceholder]}>
          {value || 'All'}
        </Text>
        <Text aria-hidden style={pickerStyles.chevron}>
          ⌄
        </Text>
      </View>
    </Pressable>
  );
}
