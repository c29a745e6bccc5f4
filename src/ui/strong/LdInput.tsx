import { Text, TextInput, View } from 'react-native';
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
  return (
    <View style={styles.field}>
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
        style={[styles.input, disabled && styles.disabled, disabled && styles.disabledText]}
        value={value}
      />
    </View>
  );
}
