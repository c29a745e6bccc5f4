/*
 * Shows a fixed, centred reminder in small muted type that firing figures are estimates and
 * firearm safety rules still apply; it takes no props.
 */
import { StyleSheet, Text } from 'react-native';
import { body } from '../ui/styles/type';
import { outdoorColors as colors } from '../ui/theme';

export const SafetyNote = () => (
  <Text style={styles.disclaimer}>
    TallowVane provides a deterministic firing estimate. Confirm new distances against observed impacts and
    follow all firearm safety rules.
  </Text>
);

const styles = StyleSheet.create({
  disclaimer: { ...body(12, 17), color: colors.textMuted, textAlign: 'center' },
});
