import { StyleSheet, Text } from 'react-native';
import { strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface FieldLabelProps {
  text: string;
  /** Ends with a star: the form says what it stands for. */
  marked?: boolean;
  /** For fields on a dark page. */
  onStrong?: boolean;
}

export function FieldLabel({ text, marked = false, onStrong = false }: FieldLabelProps) {
  return (
    <Text style={[styles.fieldLabel, onStrong && styles.fieldLabelOnStrong]}>
      {text}
      {marked && <Text style={{ color: onStrong ? colors.accentOnStrong : colors.accent }}>{'\u00a0*'}</Text>}
    </Text>
  );
}

const styles = StyleSheet.create({
  fieldLabel: { ...strong(12, 0.45, '800'), color: colors.textMuted },
  fieldLabelOnStrong: { ...strong(11, 0.35), color: colors.textOnStrong },
});
