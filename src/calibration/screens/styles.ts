import { StyleSheet } from 'react-native';
import { body } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/** What the DOPE page draws beside the shared widgets. */
export const calibrationStyles = StyleSheet.create({
  planner: { gap: 12 },
  rowHeading: { alignItems: 'center', flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  rowTitle: { flexGrow: 1 },
  /** One beside the other, also where larger text leaves them no room beside the title. */
  rowActions: { flexDirection: 'row', gap: 8 },
  rowAction: { minHeight: outdoorLayout.minimumTouchTarget, minWidth: 48, paddingHorizontal: 10 },
  /** Larger text leaves "CALIBRATION" no room beside a button: that wraps beneath. */
  plannedRow: { alignItems: 'center', flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  plannedRowCopy: {
    flexBasis: 210,
    flexGrow: 1,
    flexShrink: 1,
    gap: 3,
    justifyContent: 'center',
    minHeight: 49,
  },
  plannedRowEntry: { flexBasis: 110, flexGrow: 1 },
  accepted: { ...body(14, 20), color: colors.successText },
  rejected: { ...body(14, 20), color: colors.errorText },
});
