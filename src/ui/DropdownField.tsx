/*
 * Shows the chosen label in a frame and opens a sheet with all the choices when pressed. The value
 * belongs to the caller; the field itself holds only whether the list is open. Pressing an entry
 * reports it through `onChange` and closes the list, while leaving the sheet closes it without a
 * report. The sheet is mounted only while open, so each opening lays the entries out anew, and the
 * layout of the chosen one scrolls it into view.
 */
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { Keyboard, type LayoutChangeEvent, ScrollView, StyleSheet, Text, View } from 'react-native';
import type { Choice } from './ChoiceRow';
import type { Focusable } from './Field';
import { FieldLabel } from './FieldLabel';
import { Pressable } from './Pressable';
import { Sheet } from './Sheet';
import { fieldStyles } from './styles/field';
import { body, strong } from './styles/type';
import { outdoorColors as colors, outdoorLayout } from './theme';

interface DropdownFieldProps<Value extends string> {
  label: string;
  /**
   * Empty while nothing is chosen. A value that is not among the choices shows the placeholder as
   * well.
   */
  value: Value | '';
  choices: readonly Choice<Value>[];
  placeholder?: string;
  /**
   * Called for a press on the entry already chosen, too.
   */
  onChange: (value: Value) => void;
  /** Ends the label with a star. */
  marked?: boolean;
  /** On a dark page. */
  onStrong?: boolean;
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
  onStrong,
  error,
  ref,
}: DropdownFieldProps<Value>) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const frame = useRef<View>(null);
  // Lets a form move to this field as it does to a text field. The frame takes no typing, so the
  // keyboard that an earlier field may have left open is put away first.
  useImperativeHandle(ref, () => ({
    focus() {
      Keyboard.dismiss();
      frame.current?.focus();
    },
  }));
  // Null while the list is closed, hence the optional call below.
  const list = useRef<ScrollView>(null);
  /** Leaves a piece of the entry above in sight: the list goes on there. */
  const scrollIntoView = ({ nativeEvent }: LayoutChangeEvent) =>
    list.current?.scrollTo({ y: nativeEvent.layout.y - outdoorLayout.minimumTouchTarget, animated: false });
  // Undefined for an empty or unknown value; that decides both the placeholder text and its
  // colour.
  const chosen = choices.find((choice) => choice.value === value);
  const shown = chosen?.label ?? placeholder;
  return (
    <View style={fieldStyles.fieldWrap}>
      <FieldLabel marked={marked} onStrong={onStrong} text={label} />
      <Pressable
        accessibilityHint={`Opens the ${label.toLowerCase()} list`}
        accessibilityLabel={`${label}: ${shown}`}
        accessibilityRole="button"
        aria-expanded={open}
        onPress={() => setOpen(true)}
        ref={frame}
        style={({ pressed }) => [
          fieldStyles.inputFrame,
          error && fieldStyles.inputFrameError,
          pressed && fieldStyles.dropdownPressed,
        ]}
      >
        <Text style={[styles.dropdownValue, !chosen && styles.dropdownPlaceholder]}>{shown}</Text>
        <Text aria-hidden style={styles.dropdownChevron}>
          ⌄
        </Text>
      </Pressable>
      {error ? (
        <Text accessibilityRole="alert" aria-live="assertive" style={fieldStyles.fieldError}>
          {error}
        </Text>
      ) : null}
      {open && (
        <Sheet closeLabel={`Close ${label} list`} onClose={close} title={label}>
          <ScrollView contentContainerStyle={styles.dropdownChoices} ref={list}>
            {choices.map((choice) => {
              // With duplicate values several entries would be marked and share a key, so values
              // have to be unique.
              const selected = choice.value === value;
              // The selected styles come after the pressed one and would hide it, so an entry that
              // is both needs a style of its own at the end. Only the selected entry listens for
              // its layout, which keeps the others from scrolling the list.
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
                    pressed && fieldStyles.dropdownPressed,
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

/**
 * An entry's border is 2 wide even when unselected, in the colour of its fill. Selecting it
 * therefore changes colours only, and nothing in the list shifts.
 */
const styles = StyleSheet.create({
  dropdownValue: { ...body(16), color: colors.text, flex: 1, paddingHorizontal: 12, paddingVertical: 10 },
  dropdownPlaceholder: { color: colors.placeholderText },
  /** The sign hangs below the middle of its line. */
  dropdownChevron: { ...strong(20), color: colors.textMuted, marginTop: -9, paddingRight: 14 },
  dropdownChoices: { gap: 8 },
  dropdownChoice: {
    backgroundColor: colors.surfaceRaised,
    borderColor: colors.surfaceRaised,
    borderRadius: 10,
    borderWidth: 2,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  dropdownChoiceSelected: { backgroundColor: colors.nav, borderColor: colors.primary },
  dropdownChoiceSelectedPressed: {
    backgroundColor: colors.surfaceStrongPressed,
    borderColor: colors.readySignal,
  },
  dropdownChoiceText: { ...strong(16, 0, '600'), color: colors.text },
  dropdownChoiceTextSelected: { color: colors.textOnStrong },
});
