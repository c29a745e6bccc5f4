/*
 * Draws a small model of a sheet with a ringed sign in each corner, next to the words that say
 * what to mark, and puts the note on cut-off signs beneath. The drawing is hidden from screen
 * readers, which get the texts instead. It takes no props and keeps no state.
 */
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '../../../ui/styles/text';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';
import { CORNER_SIGNS, SIGN_CUT_OFF } from '../before-save';
import { MARK_COLORS } from './mark-colors';

/**
 * Top row first, each from left to right. The first sign of a row is also its key, so the rows
 * must begin differently.
 */
const ROWS = [
  ['◉', '△'],
  ['✕', '▣'],
];

/** What to mark in the corners, in words and on a small sheet. */
export const CornerSigns = () => (
  <>
    <View style={styles.row}>
      <View aria-hidden style={styles.paper}>
        {ROWS.map((signs) => (
          <View key={signs[0]} style={styles.signs}>
            {signs.map((sign) => (
              <Text allowFontScaling={false} key={sign} style={styles.sign}>
                {sign}
              </Text>
            ))}
          </View>
        ))}
      </View>
      <Text style={[textStyles.cardBody, styles.words]}>{CORNER_SIGNS}</Text>
    </View>
    <Text style={textStyles.cardBody}>{SIGN_CUT_OFF}</Text>
  </>
);

/**
 * The sizes depend on each other: a 22 high ring with a border of 2 on both sides leaves 18, which
 * is the line height that centres the sign. That is also why the signs don't grow with the
 * system's font size.
 */
const styles = StyleSheet.create({
  row: { alignItems: 'center', flexDirection: 'row', gap: 12 },
  paper: {
    backgroundColor: colors.surface,
    borderColor: colors.text,
    borderWidth: 1,
    height: 116,
    justifyContent: 'space-between',
    padding: 6,
    width: 82,
  },
  signs: { flexDirection: 'row', justifyContent: 'space-between' },
  sign: {
    ...strong(13),
    borderColor: MARK_COLORS.fiducial,
    borderRadius: 11,
    borderWidth: 2,
    color: colors.text,
    height: 22,
    lineHeight: 18,
    textAlign: 'center',
    width: 22,
  },
  words: { flex: 1 },
});
