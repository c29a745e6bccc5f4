/*
 * Builds the React Native style sheet of a card that opens and closes: a title row to press, the
 * content below it, sections with their own toggle, and bar graphs. Colours, text shapes and the
 * least touch height come from the shared UI modules, so what is set here is mostly spacing and
 * layout. Some entries hold only what differs and need another one beneath them: `barBelow` is
 * just a colour, and takes its width from `bar`.
 */
import { StyleSheet } from 'react-native';
import { chartColors } from '../../../ui/chart-colors';
import { body, code, strong, title } from '../../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../../ui/theme';

/**
 * The colour stands after the spread, so it wins over any that the text style may bring.
 */
const legend = { ...strong(12, 0.45, '800'), color: colors.text } as const;
/**
 * Used twice in the sheet, as `muted` and as `barLabel`: a change here also alters the labels of
 * the graphs.
 */
const mutedText = { ...body(13, 18), color: colors.textMuted } as const;

/** The evidence panel: a card that opens to tables and graphs. */
export const evidenceStyles = StyleSheet.create({
  panel: {
    backgroundColor: colors.surface,
    borderColor: colors.border,
    borderRadius: 14,
    borderWidth: 1,
    overflow: 'hidden',
  },
  title: { gap: 10, minHeight: 64, padding: 14 },
  titleCopy: { gap: 3 },
  kicker: { ...strong(11, 1), color: colors.accent },
  titleText: { ...title(18, 23), color: colors.text },
  titleAction: { ...strong(13, 0.6), color: colors.action },
  pressed: { backgroundColor: colors.surfaceRaised },
  content: { borderTopColor: colors.borderSubtle, borderTopWidth: 1, gap: 12, padding: 12 },
  card: { backgroundColor: colors.canvas, borderRadius: 10, gap: 8, padding: 12 },
  legend,
  muted: mutedText,
  code: { ...code(11), color: colors.textMuted },

  section: { gap: 10 },
  toggle: {
    alignItems: 'center',
    borderTopColor: colors.borderSubtle,
    borderTopWidth: 1,
    flexDirection: 'row',
    gap: 10,
    minHeight: outdoorLayout.minimumTouchTarget,
  },
  toggleText: { ...strong(13, 0.4), color: colors.action, flex: 1 },
  toggleSign: { ...strong(22, 0, '700'), color: colors.action },
  pages: {
    alignItems: 'center',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 10,
    justifyContent: 'space-between',
  },

  graph: { gap: 8 },
  bars: { alignItems: 'flex-end', flexDirection: 'row', gap: 4, paddingBottom: 6 },
  barSlot: { alignItems: 'center', minWidth: 48 },
  bar: { backgroundColor: colors.primary, width: 24 },
  barBelow: { backgroundColor: chartColors.seriesCopper },
  barValue: { ...strong(12, 0, '700'), color: colors.text, textAlign: 'center' },
  barLabel: mutedText,
  axis: { alignItems: 'center', alignSelf: 'stretch' },
  half: { justifyContent: 'flex-end' },
  middleLine: { alignSelf: 'stretch', backgroundColor: colors.border, height: 2 },
});
