import { useRef } from 'react';
import { type LayoutChangeEvent, ScrollView, StyleSheet, Text, View } from 'react-native';
import { FieldLabel } from './FieldLabel';
import { Pressable } from './Pressable';
import { strong } from './styles/type';
import { outdoorColors as colors, outdoorLayout } from './theme';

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

/** What can be seen of the choice before the one that is scrolled into view. */
const PEEK = 40;

export function ChoiceRow<Value extends string>({ label, value, choices, onChange }: ChoiceRowProps<Value>) {
  const row = useRef<ScrollView>(null);
  const isPlaced = useRef(value === '');
  /** What is chosen from the start may stand far along the row. */
  function show({ nativeEvent: { layout } }: LayoutChangeEvent) {
    if (!isPlaced.current) row.current?.scrollTo({ x: layout.x - PEEK, animated: false });
    isPlaced.current = true;
  }
  return (
    <View style={styles.choiceBlock}>
      <FieldLabel text={label} />
      <ScrollView
        contentContainerStyle={styles.choiceRow}
        horizontal
        keyboardShouldPersistTaps="handled"
        ref={row}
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
              onLayout={checked ? show : undefined}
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

const styles = StyleSheet.create({
  choiceBlock: { gap: 6 },
  choiceRow: { flexDirection: 'row', gap: 8 },
  choice: {
    alignItems: 'center',
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 20,
    borderWidth: 1,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    minWidth: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  choiceActive: { backgroundColor: colors.nav, borderColor: colors.nav },
  choiceText: { ...strong(14, 0, '700'), color: colors.text },
  choiceTextActive: { color: colors.textOnStrong },
});
