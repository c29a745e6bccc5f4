import { useState } from 'react';
import { type KeyboardTypeOptions, Text, TextInput, View } from 'react-native';
import { styles } from './styles';
import { outdoorColors } from './theme';

export interface FieldProps {
  label: string;
  value: string;
  onChangeText: (text: string) => void;
  keyboardType?: KeyboardTypeOptions;
  placeholder?: string;
  multiline?: boolean;
  secureTextEntry?: boolean;
  /** A unit such as "MOA", at the right of the text. */
  suffix?: string;
  /** For fields on a dark page. */
  onStrong?: boolean;
  /** What is wrong with the entry: marks the field and stands beneath it. */
  error?: string;
  onFocus?: () => void;
  /** The field was left; pressing the keyboard's enter key leaves a field of one line. */
  onBlur?: () => void;
  /** The keyboard's enter key was pressed in a field of one line. */
  onSubmit?: () => void;
}

export function Field({
  label,
  value,
  onChangeText,
  keyboardType = 'default',
  placeholder,
  multiline = false,
  secureTextEntry = false,
  suffix,
  onStrong = false,
  error,
  onFocus,
  onBlur,
  onSubmit,
}: FieldProps) {
  const [focused, setFocused] = useState(false);
  return (
    <View style={styles.fieldWrap}>
      <Text style={[styles.fieldLabel, onStrong && styles.fieldLabelOnStrong]}>{label}</Text>
      <View style={[styles.inputFrame, focused && styles.inputFrameFocused, error && styles.inputFrameError]}>
        <TextInput
          accessibilityLabel={label}
          autoCapitalize={keyboardType === 'email-address' ? 'none' : 'sentences'}
          autoCorrect={false}
          keyboardType={keyboardType}
          multiline={multiline}
          onBlur={() => {
            setFocused(false);
            onBlur?.();
          }}
          onChangeText={onChangeText}
          onFocus={() => {
            setFocused(true);
            onFocus?.();
          }}
          onSubmitEditing={onSubmit}
          placeholder={placeholder}
          placeholderTextColor={outdoorColors.placeholderText}
          secureTextEntry={secureTextEntry}
          style={[styles.input, multiline && styles.inputMultiline]}
          value={value}
        />
        {suffix !== undefined && <Text style={styles.inputSuffix}>{suffix}</Text>}
      </View>
      {error ? (
        <Text
          accessibilityRole="alert"
          aria-live="assertive"
          style={[styles.fieldError, onStrong && styles.fieldErrorOnStrong]}
        >
          {error}
        </Text>
      ) : null}
    </View>
  );
}
