import { StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';

/** How every screen is laid out: a dark frame around the light area that holds the user's own record. */
export const pageStyles = StyleSheet.create({
  flex: { flex: 1 },
  app: { backgroundColor: colors.surfaceStrong, flex: 1 },
  content: { backgroundColor: colors.canvas, flex: 1 },
  /** The 70 keeps the last control clear of the floating working indicator. */
  contentInner: { gap: 14, padding: 14, paddingBottom: 70 },
  twoCol: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  col: { flexBasis: '47%', flexGrow: 1, minWidth: 130 },
});
