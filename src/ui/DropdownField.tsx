import { useRef, useState } from 'react';
import { type LayoutChangeEvent, Pressable, ScrollView, Text, View } from 'react-native';
import type { Choice } from './ChoiceRow';
import { Sheet } from './Sheet';
import { styles } from './styles';
import { outdoorLayout } from './theme';

interface DropdownFieldProps<Value extends string> {
  label: string;
  value: Value | '';
  choices: readonly Choice<Value>[];
  placeholder?: string;
  onChange: (value: Value) => void;
}

export function DropdownField<Value extends string>({
  label,
  value,
  choices,
  placeholder = 'Select',
  onChange,
}: DropdownFieldProps<Value>) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const list = useRef<ScrollView>(null);
  /** Leaves a piece of the entry above in sight: the list goes on there. */
  const scrollIntoView = ({ nativeEvent }: LayoutChangeEvent) =>
    list.current?.scrollTo({ y: nativeEvent.layout.y - outdoorLayout.minimumTouchTarget, animated: false });
  const chosen = choices.find((choice) => choice.value === value);
  const shown = chosen?.label ?? placeholder;
  return (
    <View style={styles.fieldWrap}>
      <Text style={styles.fieldLabel}>{label}</Text>
      <Pressable
        accessibilityHint={`Opens the ${label.toLowerCase()} list`}
        accessibilityLabel={`${label}: ${shown}`}
        accessibilityRole="button"
        aria-expanded={open}
        onPress={() => setOpen(true)}
        style={({ pressed }) => [styles.inputFrame, pressed && styles.dropdownPressed]}
      >
        <Text style={[styles.dropdownValue, !chosen && styles.dropdownPlaceholder]}>{shown}</Text>
        <Text aria-hidden style={styles.dropdownChevron}>
          ⌄
        </Text>
      </Pressable>
      {open && (
        <Sheet closeLabel={`Close ${label} list`} onClose={close} title={label}>
          <ScrollView contentContainerStyle={styles.dropdownChoices} ref={list}>
            {choices.map((choice) => {
              const selected = choice.value === value;
              return (
                <Pressable
                  accessibilityRole="button"
                  aria-selected={selected}
                  key={choice.value}
                  onLayout={selected ? scrollIntoView : undefined}
                  onPress={() => {
                    onChange(choice.value);
                    close();
                  }}
                  style={({ pressed }) => [
                    styles.dropdownChoice,
                    pressed && styles.dropdownPressed,
                    selected && styles.dropdownChoiceSelected,
                    selected && pressed && styles.dropdownChoiceSelectedPressed,
                  ]}
                >
                  <Text style={[styles.dropdownChoiceText, selected && styles.dropdownChoiceTextSelected]}>
                    {choice.label}
                  </Text>
                </Pressable>
              );
            })}
          </ScrollView>
        </Sheet>
      )}
    </View>
  );
}
