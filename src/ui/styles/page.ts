import { PixelRatio, StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';
import { LARGEST_SCALE } from './type';

const NARROWEST_COL = 130;
const LARGER_TEXT = Math.max(1, PixelRatio.getFontScale() / LARGEST_SCALE);

/** How every screen is laid out: a dark frame around the light area that holds the user's own record. */
export const pageStyles = StyleSheet.create({
  flex: { flex: 1 },
  app: { backgroundColor: colors.surfaceStrong, flex: 1 },
  content: { backgroundColor: colors.canvas, flex: 1 },
  /** The 70 keeps the last control clear of the floating working indicator. */
  contentInner: { gap: 14, padding: 14, paddingBottom: 70 },
  twoCol: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  col: { flexBasis: '47%', flexGrow: 1, minWidth: NARROWEST_COL },
  colOfText: { flexBasis: '47%', flexGrow: 1, minWidth: NARROWEST_COL * LARGER_TEXT },
});

/** Half a narrow screen holds a number in the largest text, too, but no date and no name. */
export const colOf = ({ keyboard }: { keyboard?: string }) =>
  keyboard ? pageStyles.col : pageStyles.colOfText;
