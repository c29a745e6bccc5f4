/*
 * Styles the panel that shows a calculated solution on a dark ground: two large click cards,
 * smaller value tiles, a status badge, a foldable details part, and a dashed box for when there is
 * no solution. The plain objects ahead of the sheet hold groups of properties that its entries
 * spread or take over whole. Entries such as `solutionPanelStale` or
 * `solutionDetailsTogglePressed` carry just what differs from their base, so in a style array they
 * have to come after it.
 */
import { StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';
import { body, strong } from './type';

/**
 * The primary and the wind card both spread this and add their own background and minimum height,
 * 154 against 130. Without `as const`, 'center' would widen to string, which the style types
 * refuse.
 */
const clickCard = {
  alignItems: 'center',
  borderRadius: 14,
  justifyContent: 'center',
  paddingHorizontal: 12,
  paddingVertical: 10,
} as const;

/**
 * It has no background of its own: the Current and Previous entries supply one, and the dark text
 * is meant for those bright fills. On iOS, a text's background keeps to the rounded corners only
 * with `overflow: 'hidden'`.
 */
const statusBadge = {
  ...strong(12, 0.8),
  borderRadius: 14,
  color: colors.surfaceStrong,
  overflow: 'hidden',
  paddingHorizontal: 12,
  paddingVertical: 6,
} as const;

/**
 * `solutionPreviousText` and `warning` are this same object, so a change here alters both. The
 * line height is written out because `strong` doesn't take one.
 */
const noticeOnStrong = {
  ...strong(14, 0, '700'),
  backgroundColor: colors.surfaceStrongRaised,
  borderRadius: 10,
  color: colors.warningOnStrong,
  lineHeight: 20,
  padding: 12,
} as const;

/** The firing solution, made to be read at arm's length in the sun. */
export const solutionStyles = StyleSheet.create({
  stat: {
    backgroundColor: colors.surfaceStrongRaised,
    borderRadius: 10,
    flexBasis: '45%',
    flexGrow: 1,
    gap: 2,
    minWidth: 105,
    padding: 12,
  },
  statLabel: { ...strong(10, 1, '800'), color: colors.textOnStrongMuted },
  statValue: { ...strong(20), color: colors.textOnStrong },
  statNote: { ...body(12, 16), color: colors.textOnStrongMuted },

  solutionPanel: {
    backgroundColor: colors.surfaceStrong,
    borderColor: colors.border,
    borderRadius: 19,
    borderWidth: 1,
    gap: 12,
    padding: 16,
  },
  solutionPanelStale: { borderColor: colors.accentOnStrong, borderWidth: 2 },
  solutionStatusRow: {
    alignItems: 'center',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    justifyContent: 'space-between',
  },
  solutionStatusBadge: statusBadge,
  solutionStatusBadgeCurrent: { backgroundColor: colors.statusOnline },
  solutionStatusBadgePrevious: { backgroundColor: colors.accentOnStrong },
  solutionCalculatedAt: { ...body(13), color: colors.textOnStrongMuted },
  solutionPreviousText: noticeOnStrong,
  solutionKicker: { ...strong(12, 1.5), color: colors.accentOnStrong },
  clickGrid: { gap: 10 },
  clickCardPrimary: { ...clickCard, backgroundColor: colors.action, minHeight: 154 },
  clickCardWind: { ...clickCard, backgroundColor: colors.primary, minHeight: 130 },
  clickLabel: { ...strong(13, 1.5), color: colors.textOnStrong },
  clickNumber: { ...strong(72), color: colors.textOnStrong, lineHeight: 78 },
  clickDirection: { ...strong(19, 2), color: colors.textOnStrong },
  solutionStats: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  solutionDetailsToggle: {
    alignItems: 'center',
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderRadius: 10,
    borderWidth: 1,
    flexDirection: 'row',
    gap: 10,
    minHeight: 52,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  solutionDetailsTogglePressed: { backgroundColor: colors.surfaceStrongPressed },
  solutionDetailsCopy: { flex: 1, gap: 2 },
  solutionDetailsTitle: { ...strong(14, 0.6), color: colors.textOnStrong },
  solutionDetailsSummary: { ...strong(11, 0.45, '700'), color: colors.textOnStrongMuted },
  solutionDetailsAction: { ...strong(12, 0.6), color: colors.accentOnStrong },
  solutionDetailsBody: { gap: 10 },
  warning: noticeOnStrong,
  solutionEmpty: {
    alignItems: 'center',
    borderColor: colors.borderSubtle,
    borderRadius: 19,
    borderStyle: 'dashed',
    borderWidth: 2,
    justifyContent: 'center',
    minHeight: 150,
    padding: 20,
  },
  solutionEmptyText: { ...body(16, 23), color: colors.textMuted, textAlign: 'center' },
});
