import { useEffect, useRef } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { FieldLabel } from './FieldLabel';
import { Pressable } from './Pressable';
import { fieldStyles } from './styles/field';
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
  /** What is wrong with the choice: stands beneath it. */
  error?: string;
}

/** More of them, such as the loads of years, would fill the page. Of fewer, none hides beyond the screen's edge. */
const MOST_IN_VIEW = 12;

/** What can be seen of the choice before the one that is scrolled into view. */
const PEEK = 40;

export function ChoiceRow<Value extends string>({
  label,
  value,
  choices,
  onChange,
  error,
}: ChoiceRowProps<Value>) {
  const row = useRef<ScrollView>(null);
  const places = useRef(new Map<string, number>());
  const seen = useRef<string>('');
  /** What somebody else has chosen may stand far along the row. */
  function show(chosen: string) {
    const place = places.current.get(chosen);
    if (chosen === seen.current || place === undefined) return;
    seen.current = chosen;
    row.current?.scrollTo({ x: place - PEEK, animated: false });
  }
  useEffect(() => show(value));
  const chips = choices.map((choice) => {
    const checked = choice.value === value;
    return (
      <Pressable
        accessibilityLabel={`${label}: ${choice.label}`}
        accessibilityRole="radio"
        aria-checked={checked}
        key={choice.value}
        onLayout={({ nativeEvent: { layout } }) => {
          places.current.set(choice.value, layout.x);
          if (checked) show(choice.value);
        }}
        onPress={() => {
          seen.current = choice.value;
          onChange(choice.value);
        }}
        style={[styles.choice, checked && styles.choiceActive]}
      >
        <Text style={[styles.choiceText, checked && styles.choiceTextActive]}>{choice.label}</Text>
      </Pressable>
    );
  });
  return (
    <View style={styles.choiceBlock}>
      <FieldLabel text={label} />
      {choices.length <= MOST_IN_VIEW ? (
        <View style={[styles.choiceRow, styles.wrapped]}>{chips}</View>
      ) : (
        <ScrollView
          contentContainerStyle={styles.choiceRow}
          horizontal
          keyboardShouldPersistTaps="handled"
          onLayout={({ nativeEvent: { layout } }) => {
            // On a page that wasn't shown, it couldn't scroll.
            if (layout.width === 0) return;
            seen.current = '';
            show(value);
          }}
          ref={row}
          showsHorizontalScrollIndicator={false}
        >
          {chips}
        </ScrollView>
      )}
      {error && (
        <Text accessibilityRole="alert" aria-live="assertive" style={fieldStyles.fieldError}>
          {error}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  choiceBlock: { gap: 6 },
  choiceRow: { flexDirection: 'row', gap: 8 },
  wrapped: { flexWrap: 'wrap' },
  choice: {
    alignItems: 'center',
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 20,
    borderWidth: 1,
    justifyContent: 'center',
    maxWidth: '100%',
    minHeight: outdoorLayout.minimumTouchTarget,
    minWidth: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  choiceActive: { backgroundColor: colors.nav, borderColor: colors.nav },
  choiceText: { ...strong(14, 0, '700'), color: colors.text },
  choiceTextActive: { color: colors.textOnStrong },
});
