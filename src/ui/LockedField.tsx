import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { FieldLabel } from './FieldLabel';
import { textStyles } from './styles/text';
import { strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface LockedFieldProps {
  label: string;
  value: string;
  /** Where the value comes from, and what could change it. */
  note?: string;
  /** The field's place among its neighbours. */
  style?: StyleProp<ViewStyle>;
}

/** A value that is decided elsewhere, among the fields that the user fills in. */
export function LockedField({ label, value, note, style }: LockedFieldProps) {
  return (
    <View style={[styles.lockedField, style]}>
      <FieldLabel text={label} />
      <Text style={styles.lockedFieldValue}>{value}</Text>
      {note && <Text style={textStyles.smallMuted}>{note}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  lockedField: {
    backgroundColor: colors.surfaceRaised,
    borderRadius: 10,
    gap: 5,
    justifyContent: 'center',
    minHeight: 70,
    padding: 12,
  },
  lockedFieldValue: { ...strong(16, 0, '700'), color: colors.text },
});
