import { StyleSheet } from 'react-native';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

const { minimumTouchTarget } = outdoorLayout;

/** The frame of the record screens: the ribbon above them and the way they are stacked. */
export const workspaceStyles = StyleSheet.create({
  /** Lies over the records that scroll under it. */
  ribbon: {
    backgroundColor: colors.surface,
    boxShadow: '0 2px 6px rgba(16, 18, 20, 0.3)',
    gap: 4,
    paddingBottom: 8,
    paddingTop: 6,
    zIndex: 1,
  },
  after: { gap: 14, marginTop: 22 },
  ribbonLabel: { ...strong(11, 1, '800'), color: colors.textMuted, paddingHorizontal: 14 },
  ribbonTabs: { gap: 8, paddingHorizontal: 14 },
  ribbonTab: {
    alignItems: 'center',
    backgroundColor: colors.surfaceRaised,
    borderRadius: 24,
    justifyContent: 'center',
    minHeight: minimumTouchTarget,
    paddingHorizontal: 16,
  },
  ribbonTabPressed: { backgroundColor: colors.selectionSurface },
  ribbonTabSelected: { backgroundColor: colors.surfaceStrong },
  ribbonTabText: { ...strong(14, 0, '700'), color: colors.text },
  ribbonTabTextSelected: { color: colors.textOnStrong },
});
