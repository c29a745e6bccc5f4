/*
 * Shows a message in a filled box and marks it as an assertive alert; its `lineHeight` follows the
 * spread type style, so it wins over one set there.
 */
import { StyleSheet, Text } from 'react-native';
import { strong } from './styles/type';
import { outdoorColors as colors } from './theme';

/** What went wrong, read out at once. */
export function ErrorBox({ text }: { text: string }) {
  return (
    <Text accessibilityRole="alert" aria-live="assertive" style={styles.box}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  box: {
    ...strong(14, 0, '700'),
    backgroundColor: colors.dangerAction,
    borderRadius: 10,
    color: colors.textOnStrong,
    lineHeight: 20,
    padding: 12,
  },
});
