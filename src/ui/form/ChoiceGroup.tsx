import { Pressable, StyleSheet, Text, View } from 'react-native';
import { FieldLabel } from '../FieldLabel';
import { fieldStyles } from '../styles/field';
import { textStyles } from '../styles/text';
import { strong } from '../styles/type';
import { outdoorColors as colors } from '../theme';
import type { FormOption } from './fields';

interface ChoiceGroupProps {
  label: string;
  value: string;
  options: readonly FormOption[];
  onChange: (value: string) => void;
  readOnly?: boolean;
  onStrong?: boolean;
  testID?: string;
}

/** One of several, all of them in view, each with room to explain itself. */
export function ChoiceGroup({
  label,
  value,
  options,
  onChange,
  readOnly = false,
  onStrong,
  testID,
}: ChoiceGroupProps) {
  return (
    <View style={fieldStyles.fieldWrap}>
      <FieldLabel onStrong={onStrong} text={label} />
      <View accessibilityLabel={label} role="radiogroup" style={styles.options} testID={testID}>
        {options.map((option) => {
          const selected = option.value === value;
          return (
            <Pressable
              accessibilityLabel={`${label}: ${option.label}`}
              accessibilityRole="radio"
              aria-checked={selected}
              aria-disabled={readOnly}
              disabled={readOnly}
              key={option.value}
              onPress={() => onChange(option.value)}
              style={({ pressed }) => [
                styles.option,
                selected && styles.optionSelected,
                pressed && styles.optionPressed,
              ]}
              testID={testID && `${testID}-${option.value}`}
            >
              <Text style={[styles.optionText, selected && styles.optionTextSelected]}>{option.label}</Text>
              {option.hint ? <Text style={textStyles.smallMuted}>{option.hint}</Text> : null}
            </Pressable>
          );
        })}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  options: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  option: {
    alignItems: 'center',
    backgroundColor: colors.surface,
    borderColor: colors.border,
    borderRadius: 10,
    borderWidth: 1,
    flexGrow: 1,
    justifyContent: 'center',
    minHeight: 50,
    minWidth: 88,
    paddingHorizontal: 12,
    paddingVertical: 8,
  },
  optionSelected: {
    backgroundColor: colors.warningSurface,
    borderColor: colors.accent,
    outlineColor: colors.accent,
    outlineStyle: 'solid',
    outlineWidth: 1,
  },
  optionPressed: { backgroundColor: colors.selectionSurface },
  optionText: { ...strong(14, 0, '700'), color: colors.text },
  optionTextSelected: { color: colors.accent },
});
