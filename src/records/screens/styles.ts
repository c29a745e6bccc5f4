import { StyleSheet } from 'react-native';
import { body, strong } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/** What the record screens draw beside the shared widgets. */
export const recordStyles = StyleSheet.create({
  page: { gap: 14 },
  stack: { gap: 12 },
  fieldStack: { gap: 6 },
  wide: { flexBasis: '100%' },
  bold: { fontWeight: '700' },
  headingRow: {
    alignItems: 'baseline',
    columnGap: 8,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
  },
  warning: {
    ...body(14, 20),
    backgroundColor: colors.warningSurface,
    borderRadius: 10,
    color: colors.warningText,
    padding: 12,
  },
  sectionDivider: { backgroundColor: colors.surfaceRaised, height: 1 },
  provenanceStack: { gap: 6 },
  provenRow: { alignItems: 'center', flexDirection: 'row', gap: 10 },
  provenValue: { ...strong(13, 0, '700'), color: colors.text, minWidth: 96 },
  provenBadge: { flex: 1 },
  componentValueRow: { alignItems: 'baseline', flexDirection: 'row', gap: 8 },
  componentValue: { flex: 1 },
  componentValueOrigin: { ...strong(12, 0.3), color: colors.textMuted, maxWidth: '45%', textAlign: 'right' },
  partSummary: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 4, padding: 12 },
  partRow: { alignItems: 'center', columnGap: 8, flexDirection: 'row', flexWrap: 'wrap' },
  partName: { flexBasis: 160, flexGrow: 1, flexShrink: 1 },

  choice: { borderRadius: 10, borderWidth: 2, gap: 2, justifyContent: 'center', minHeight: 52, padding: 12 },
  choicePrimary: { backgroundColor: colors.action, borderColor: colors.action },
  choicePrimaryPressed: { backgroundColor: colors.actionPressed, borderColor: colors.readySignal },
  choiceSecondary: { backgroundColor: colors.surfaceStrong, borderColor: colors.readySignal },
  choiceSecondaryPressed: { backgroundColor: colors.surfaceStrongPressed },
  choiceQuiet: {
    backgroundColor: colors.surfaceRaised,
    borderColor: colors.borderSubtle,
    borderWidth: 1,
    minHeight: outdoorLayout.minimumTouchTarget,
  },
  choiceQuietPressed: { backgroundColor: colors.selectionSurface, borderColor: colors.primary },
  choiceLabel: { ...strong(14, 0.5), color: colors.textOnStrong },
  choiceLabelQuiet: { color: colors.text },
  choiceHint: { ...body(13, 17), color: colors.textOnStrong },
  choiceHintQuiet: { color: colors.textMuted },
});
