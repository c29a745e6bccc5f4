import { StyleSheet } from 'react-native';
import { cardStyles } from '../../ui/styles/card';
import { body, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';

const clickCard = {
  alignItems: 'center',
  borderRadius: 14,
  flexBasis: 220,
  flexGrow: 1,
  justifyContent: 'center',
  paddingHorizontal: 12,
  paddingVertical: 8,
} as const;

const statusBadge = {
  ...strong(12, 0.8),
  borderRadius: 14,
  color: colors.surfaceStrong,
  overflow: 'hidden',
  paddingHorizontal: 12,
  paddingVertical: 6,
} as const;

/** The firing solution, made to be read at arm's length in the sun. */
export const solutionCardStyles = StyleSheet.create({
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
  solutionPreviousText: cardStyles.warning,
  /** Stands out among what else there is to know: nobody may pass it over on the way to the clicks. */
  solutionDanger: {
    ...cardStyles.warning,
    backgroundColor: colors.accentOnStrong,
    color: colors.surfaceStrong,
  },
  solutionKicker: { ...strong(15, 1.2), color: colors.accentOnStrong },
  /** Beside one another on a phone that lies on its side. */
  clickGrid: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  clickCardPrimary: { ...clickCard, backgroundColor: colors.action, minHeight: 154 },
  clickCardWind: { ...clickCard, backgroundColor: colors.primary, minHeight: 130 },
  clickLabel: { ...strong(13, 1.5), color: colors.textOnStrong },
  /** The side stands beside its number: a low screen has room for both turrets then. */
  clickLine: {
    alignItems: 'baseline',
    columnGap: 10,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
  },
  clickNumber: { ...strong(72), color: colors.textOnStrong, lineHeight: 78 },
  /** Not the one to dial: that is larger, and the brighter of the two. */
  clickNumberOfTwo: { fontSize: 34, lineHeight: 38 },
  clickDirection: { ...strong(24, 1.5), color: colors.textOnStrong },
  reticleHold: { ...strong(17, 0, '700'), color: colors.textOnStrong, lineHeight: 23 },
  clickCorrections: {
    ...strong(16, 0, '700'),
    color: colors.textOnStrong,
    lineHeight: 22,
    textAlign: 'center',
  },
  /** What is dialled in the end is read at arm's length, too. */
  results: {
    alignItems: 'center',
    alignSelf: 'stretch',
    borderColor: colors.borderOnStrong,
    borderRadius: 10,
    borderWidth: 1,
    marginTop: 4,
    paddingHorizontal: 4,
    paddingVertical: 3,
  },
  resultsCurrent: { backgroundColor: colors.surface, borderColor: colors.surface },
  resultsText: { ...strong(15, 0, '700'), color: colors.textOnStrong, lineHeight: 18, textAlign: 'center' },
  resultsClicks: { ...strong(48), color: colors.textOnStrong, lineHeight: 52, textAlign: 'center' },
  resultsTextCurrent: { color: colors.text },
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

  /** Clicks that no longer hold lose their colour, so that no glance takes them for the ones to dial. */
  previousClicks: {
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderWidth: 1,
  },
  observedDope: { backgroundColor: colors.surfaceStrongRaised, borderRadius: 10, gap: 4, padding: 12 },
  observedDopeTitle: { ...strong(12, 0.8), color: colors.successOnStrong },
});
