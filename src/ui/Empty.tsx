/*
 * Shows one centred, muted line of text in the serif font, with space above and below, for a place
 * without content.
 */
import { StyleSheet, Text } from 'react-native';
import { fonts } from './fonts';
import { outdoorColors as colors } from './theme';

export function Empty({ text }: { text: string }) {
  return <Text style={styles.empty}>{text}</Text>;
}

const styles = StyleSheet.create({
  empty: {
    color: colors.textMuted,
    fontFamily: fonts.serif,
    fontSize: 17,
    lineHeight: 24,
    paddingVertical: 18,
    textAlign: 'center',
  },
});
