/*
 * Draws one filter button with an optional count. It keeps no state: the caller says whether it is
 * selected and changes that on a press.
 */
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { cabinetStyles as styles } from './styles';

interface FilterChipProps {
  label: string;
  /**
   * Left out, the chip shows its label alone; 0 is a count like any other and is shown, as in
   * "Rifles  0".
   */
  count?: number;
  selected: boolean;
  onPress: () => void;
  accessibilityLabel: string;
  testID: string;
  /**
   * Applied last, so it wins over the chip's own styles, the selected and pressed ones included.
   */
  style?: StyleProp<ViewStyle>;
}

export function FilterChip({
  label,
  count,
  selected,
  onPress,
  accessibilityLabel,
  testID,
  style,
}: FilterChipProps) {
  return (
    <Pressable
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      aria-selected={selected}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        selected && styles.chipSelected,
        pressed && styles.pressed,
        style,
      ]}
      testID={testID}
    >
      <Text numberOfLines={1} style={[styles.chipText, selected && styles.chipTextSelected]}>
        {count === undefined ? label : `${label}  ${count}`}
      </Text>
    </Pressable>
  );
}
