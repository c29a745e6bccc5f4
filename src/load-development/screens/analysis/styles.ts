import { StyleSheet } from 'react-native';
import { chartColors } from '../../../ui/chart-colors';

export const styles = StyleSheet.create({
  page: { gap: 14 },
  ends: { alignItems: 'baseline', justifyContent: 'space-between' },
  /** A long text beside another one wraps instead of pushing it off the page. */
  wrapped: { flexShrink: 1 },
  measure: { gap: 4 },
  track: { backgroundColor: chartColors.track, borderRadius: 5, height: 10, overflow: 'hidden' },
  bar: { height: 10 },
});
