import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { Keyboard, type LayoutChangeEvent, Pressable, ScrollView, Text, View } from 'react-native';
import type { Choice } from './ChoiceRow';
import type { Focusable } from './Field';
import { FieldLabel } from './FieldLabel';
import { Sheet } from './Sheet';
import { styles } from './styles';
import { outdoorLayout } from './theme';

interface DropdownFieldProps<Value extends string> {
  label: string;
  value: Value | '';
  choices: readonly Choice<Value>[];
  placeholder?: string;
  onChange: (value: Value) => void;
  /** Ends the label with a star. */
  marked?: boolean;
  /** What is wrong with the choice: marks the field and stands beneath it. */
  error?: string;
  /** The frame that opens the list. */
  ref?: Ref<Focusable>;
}

export function DropdownField<Value extends string>({
  label,
  value,
  choices,
  placeholder = 'Select',
  onChange,
  marked,
  error,
  ref,
}: DropdownFieldProps<Value>) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const frame = useRef<View>(null);
  useImperativeHandle(ref, () => ({
    focus() {
      Keyboard.dismiss();
      frame.current?.focus();
    },
  }));
  const list = useRef<ScrollView>(null);
  /** Leaves a piece of the entry above in sight: the list goes on there. */
  const scrollIntoView = ({ nativeEvent }: LayoutChangeEvent) =>
    list.current?.scrollTo({ y: nativeEvent.layout.y - outdoorLayout.minimumTouchTarget, animated: false });
  const chosen = choices.find((choice) => choice.value === value);
  const shown = chosen?.label ?? placeholder;
  return (
    <View style={styles.fieldWrap}>
      <FieldLabel marked={marked} text={label} />
      <Pressable
        accessibilityHint={`Opens the ${label.toLowerCase()} list`}
        accessibilityLabel={`${label}: ${shown}`}
        accessibilityRole="button"
        aria-expanded={open}
        onPress={() => setOpen(true)}
        ref={frame}
        style={({ pressed }) => [
          styles.inputFrame,
          error && styles.inputFrameError,
          pressed && styles.dropdownPressed,
        ]}
      >
        <Text style={[styles.dropdownValue, !chosen && styles.dropdownPlaceholder]}>{shown}</Text>
        <Text aria-hidden style={styles.dropdownChevron}>
          ⌄
        </Text>
      </Pressable>
      {error ? (
        <Text accessibilityRole="alert" aria-live="assertive" style={styles.fieldError}>
          {error}
        </Text>
      ) : null}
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
