import { useRef } from 'react';
import { Text, TextInput, View } from 'react-native';
import { pressArea } from '../press-area';
import { selectWhole } from '../select-whole';
import { outdoorColors } from '../theme';
import { widgetStyles as styles } from './styles';

interface LdInputProps {
  label: string;
  value: string;
  onChangeText: (text: string) => void;
  /** Opens the decimal keypad; what is typed stays any text. */
  numeric?: boolean;
  disabled?: boolean;
  placeholder?: string;
}

export function LdInput({
  label,
  value,
  onChangeText,
  numeric = false,
  disabled = false,
  placeholder,
}: LdInputProps) {
  const input = useRef<TextInput>(null);
  return (
    <View style={styles.field} {...pressArea(() => input.current?.focus())}>
      <Text style={styles.fieldLabel}>{label}</Text>
      <TextInput
        accessibilityLabel={label}
        autoCapitalize="sentences"
        autoCorrect={false}
        editable={!disabled}
        keyboardType={numeric ? 'decimal-pad' : 'default'}
        onChangeText={onChangeText}
        placeholder={placeholder}
        placeholderTextColor={outdoorColors.placeholderText}
        ref={input}
        style={[styles.input, disabled && styles.disabled, disabled && styles.disabledText]}
        value={value}
        {...(numeric && selectWhole(() => {}))}
      />
    </View>
  );
}
