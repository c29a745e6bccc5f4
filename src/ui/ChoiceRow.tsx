import { Pressable, ScrollView, Text, View } from 'react-native';
import { styles } from './styles';

export interface Choice<Value extends string = string> {
  value: Value;
  label: string;
}

interface ChoiceRowProps<Value extends string> {
  label: string;
  /** Empty while nothing is chosen. */
  value: Value | '';
  choices: readonly Choice<Value>[];
  onChange: (value: Value) => void;
}

export function ChoiceRow<Value extends string>({ label, value, choices, onChange }: ChoiceRowProps<Value>) {
  return (
    <View style={styles.choiceBlock}>
      <Text style={styles.fieldLabel}>{label}</Text>
      <ScrollView
        contentContainerStyle={styles.choiceRow}
        horizontal
        keyboardShouldPersistTaps="handled"
        showsHorizontalScrollIndicator={false}
      >
        {choices.map((choice) => {
          const checked = choice.value === value;
          return (
            <Pressable
              accessibilityLabel={`${label}: ${choice.label}`}
              accessibilityRole="radio"
              aria-checked={checked}
              key={choice.value}
              onPress={() => onChange(choice.value)}
              style={[styles.choice, checked && styles.choiceActive]}
            >
              <Text style={[styles.choiceText, checked && styles.choiceTextActive]}>{choice.label}</Text>
            </Pressable>
          );
        })}
      </ScrollView>
    </View>
  );
}
