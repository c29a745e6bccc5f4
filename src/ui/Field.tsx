import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { type KeyboardTypeOptions, StyleSheet, Text, TextInput, View } from 'react-native';
import { followPresses } from './after-press';
import { FieldLabel } from './FieldLabel';
import { focusAtEnd } from './focus-at-end';
import { useFormPage } from './form/FormPage';
import { pressArea } from './press-area';
import { selectWhole } from './select-whole';
import { fieldStyles } from './styles/field';
import { textStyles } from './styles/text';
import { LARGEST_SCALE, strong } from './styles/type';
import { outdoorColors as colors } from './theme';

export interface FieldProps {
  label: string;
  value: string;
  onChangeText: (text: string) => void;
  keyboardType?: KeyboardTypeOptions;
  /** The keyboard writes capitals. */
  inCapitals?: boolean;
  placeholder?: string;
  multiline?: boolean;
  secureTextEntry?: boolean;
  /** A unit such as "MOA", at the right of the text. */
  suffix?: string;
  /** For fields on a dark page. */
  onStrong?: boolean;
  /** What the field is for, beneath its label. */
  hint?: string;
  /** What stands there in the field beside this one, which keeps the same room for it. */
  hintBeside?: string;
  /** Ends the label with a star. */
  marked?: boolean;
  /** What screen readers say in place of the label. */
  accessibilityLabel?: string;
  /** The text is a number: typing replaces it as a whole. A number's keyboard says so by itself. */
  isNumber?: boolean;
  readOnly?: boolean;
  /** What is wrong with the entry: marks the field and stands beneath it. */
  error?: string;
  /** What else there is to know of the entry. */
  note?: string;
  onFocus?: () => void;
  /**
   * The field was left; pressing the keyboard's enter key leaves a field of one line. What then moves the page waits for
   * `afterPress`.
   */
  onBlur?: () => void;
  /** The keyboard's enter key was pressed in a field of one line. */
  onSubmit?: () => void;
  /** In place of leaving the field, the keyboard's enter key goes on to the next one. */
  onNext?: () => void;
  ref?: Ref<Focusable>;
  testID?: string;
}

export interface Focusable {
  focus(): void;
}

/** For numbers. The phone's decimal pad has no minus key, and it freezes in places where people shoot. */
export const KEYBOARDS = { decimal: 'numeric', digits: 'number-pad' } as const;

/** A typed number is replaced as a whole: nobody with gloves on puts the cursor behind its last digit. */
const NUMBER_KEYBOARDS: readonly KeyboardTypeOptions[] = ['numeric', 'decimal-pad', 'number-pad'];

const styles = StyleSheet.create({
  fieldErrorOnStrong: { color: colors.errorOnStrong },
  inputMultiline: { minHeight: 86, textAlignVertical: 'top' },
  inputSuffix: { ...strong(13, 0.45, '700'), color: colors.textMuted, paddingRight: 12 },
  room: { opacity: 0 },
  inRoom: { left: 0, position: 'absolute', right: 0, top: 0 },
  readOnly: { backgroundColor: colors.surfaceRaised, borderColor: colors.surfaceRaised },
  readOnlyOnStrong: { backgroundColor: colors.disabledSurface, borderColor: colors.border },
  readOnlyTextOnStrong: { color: colors.disabledText },
});

export function Field({
  label,
  value,
  onChangeText,
  keyboardType = 'default',
  inCapitals = false,
  placeholder,
  multiline = false,
  secureTextEntry = false,
  suffix,
  onStrong = false,
  hint = '',
  hintBeside = '',
  marked,
  accessibilityLabel = label,
  isNumber = NUMBER_KEYBOARDS.includes(keyboardType),
  readOnly = false,
  error,
  note,
  onFocus,
  onBlur,
  onSubmit,
  onNext,
  ref,
  testID,
}: FieldProps) {
  const [focused, setFocused] = useState(false);
  const page = useFormPage();
  const whole = useRef<View>(null);
  const input = useRef<TextInput>(null);
  const focus = () => focusAtEnd(input.current);
  const aside = onStrong ? textStyles.smallMutedOnDark : textStyles.smallMuted;
  useImperativeHandle(ref, () => ({ focus }));
  function enter() {
    followPresses();
    setFocused(true);
    if (whole.current) page?.holdStill(whole.current);
    onFocus?.();
  }
  return (
    <View ref={whole} style={fieldStyles.fieldWrap} {...pressArea(focus)}>
      <FieldLabel marked={marked} onStrong={onStrong} text={label} />
      {hintBeside.length > hint.length ? (
        <View>
          <Text aria-hidden style={[aside, styles.room]}>
            {hintBeside}
          </Text>
          <Text style={[aside, styles.inRoom]}>{hint}</Text>
        </View>
      ) : (
        hint !== '' && <Text style={aside}>{hint}</Text>
      )}
      <View
        style={[
          fieldStyles.inputFrame,
          readOnly && (onStrong ? styles.readOnlyOnStrong : styles.readOnly),
          focused && fieldStyles.inputFrameFocused,
          error && fieldStyles.inputFrameError,
        ]}
      >
        <TextInput
          accessibilityHint={hint || undefined}
          accessibilityLabel={accessibilityLabel}
          autoCapitalize={inCapitals ? 'characters' : keyboardType === 'default' ? 'sentences' : 'none'}
          autoCorrect={false}
          editable={!readOnly}
          keyboardType={keyboardType}
          multiline={multiline}
          onBlur={() => {
            setFocused(false);
            onBlur?.();
          }}
          onChangeText={onChangeText}
          onSubmitEditing={onNext ?? onSubmit}
          placeholder={placeholder}
          placeholderTextColor={colors.placeholderText}
          ref={input}
          returnKeyType={onNext ? 'next' : onSubmit && 'go'}
          secureTextEntry={secureTextEntry}
          style={[
            fieldStyles.input,
            multiline && styles.inputMultiline,
            readOnly && onStrong && styles.readOnlyTextOnStrong,
          ]}
          submitBehavior={onNext && 'submit'}
          testID={testID}
          value={value}
          {...(isNumber ? selectWhole(enter) : { onFocus: enter })}
        />
        {suffix !== undefined && (
          // The value needs the room more.
          <Text maxFontSizeMultiplier={LARGEST_SCALE} style={styles.inputSuffix}>
            {suffix}
          </Text>
        )}
      </View>
      {error ? (
        <Text
          accessibilityRole="alert"
          aria-live="assertive"
          style={[fieldStyles.fieldError, onStrong && styles.fieldErrorOnStrong]}
        >
          {error}
        </Text>
      ) : (
        note && <Text style={aside}>{note}</Text>
      )}
    </View>
  );
}
